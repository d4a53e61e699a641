/*
 * Drives the whole preview in a browser page through the selects and buttons that a reviewer uses,
 * and reads the outcome from the document. Each test calls startPreview itself, which replaces the
 * whole body, and passes a fake clock, so that delays run out only when the test lets time pass.
 */
import { expect, test } from "vitest"
import { userEvent } from "vitest/browser"
import { FakeScheduler } from "../../../test/support/FakeScheduler"
import { sessions } from "./samples"
import { startPreview } from "./startPreview"

const DATA = { fields: [], checks: [], identityLabels: {}, sessions }
/**
 * The cast also hides a missing element: a selector that matches nothing gives null, and the test
 * then fails on reading from it.
 */
const find = (selector: string) => document.querySelector(selector) as HTMLSelectElement
const text = (selector: string) => find(selector).textContent

test.each([
  ["armed", "#arming-status", "已解锁"],
  ["plane", "#vehicle-status", "ArduPlane · 固定翼"],
  ["stale", "#notice", "数据已过期"],
  ["empty", "#notice", "等待飞控数据"],
  ["lost", "#notice", "连接意外断开"],
])("the preview shows the state %s", async (scenario, selector, expected) => {
  startPreview(DATA, new FakeScheduler())
  await userEvent.selectOptions(find("#scenario"), scenario)
  expect(text(selector)).toContain(expected)
})

test("a pretended connect takes its time, and brings back the vehicle that was shown last", async () => {
  const clock = new FakeScheduler()
  startPreview(DATA, clock)
  await userEvent.selectOptions(find("#scenario"), "plane")
  await userEvent.selectOptions(find("#scenario"), "failed")
  clock.pass(3000)
  expect(find("#scenario").value).toBe("offline")
  // Chosen while offline, because the bar disables this select as long as the link is connected or
  // connecting.
  await userEvent.selectOptions(find("#client"), "windows")
  expect(find("#transport").selectedOptions[0]?.text).toBe("USB 串口")
  find("#replay-connect").click()
  expect(text("#connect")).toContain("取消连接")
  clock.pass(1100)
  expect(find("#scenario").value).toBe("plane")
  expect(text("#link-status")).toBe("已连接 · 演示会话")
})

test("without its data the preview says so, and shows no sample", async () => {
  startPreview(undefined, new FakeScheduler())
  await userEvent.selectOptions(find("#scenario"), "connected")
  expect(text("#notice")).toContain("数据服务读取失败")
  expect(text("#voltage")).toBe("— V")
})

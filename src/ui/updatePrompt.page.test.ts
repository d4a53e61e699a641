import { beforeEach, expect, test } from "vitest"
import { userEvent } from "vitest/browser"
import type { UpdatePromptMessage } from "../contracts/desktop"
import { installUpdateDialog } from "./updatePrompt"

const replies: [string, number, boolean][] = []
let send: (message: UpdatePromptMessage) => void

beforeEach(() => {
  document.body.replaceChildren()
  replies.length = 0
  installUpdateDialog({
    onMessage: listener => {
      send = listener
      return () => {}
    },
    reply: (...reply) => replies.push(reply),
  })
})

const prompt = { kind: "prompt", title: "发现新版本", detail: "v1.1", buttons: ["立即更新", "稍后"] } as const
const isOpen = () => document.querySelector("dialog") !== null

test("answers with the pressed button and the tick", async () => {
  send({ ...prompt, id: "a", snooze: true })
  await userEvent.click(document.querySelector("#desktop-update-snooze") as HTMLElement)
  await userEvent.keyboard("{Tab}{Enter}")
  expect(replies).toEqual([["a", 1, true]])
  expect(isOpen()).toBe(false)
})

test("Escape answers what the host wants it to", async () => {
  send({ ...prompt, id: "a", cancelId: 0 })
  await userEvent.keyboard("{Escape}")
  expect(replies).toEqual([["a", 0, false]])
})

test("follows a download, and goes without an answer when the host withdraws it", () => {
  send({ ...prompt, id: "a" })
  send({ ...prompt, id: "b", buttons: ["取消下载"], percent: 0 })
  send({ kind: "progress", id: "a", percent: 50 })
  send({ kind: "progress", id: "b", percent: 140 })
  expect(document.querySelector(".progress-text")?.textContent).toBe("100%")
  expect(document.querySelector(".primary")).toBeNull()
  send({ kind: "close", id: "a" })
  expect(isOpen()).toBe(true)
  send({ kind: "close", id: "b" })
  expect([isOpen(), replies.length]).toEqual([false, 0])
})

// The stretches of setting up a copter that more than one story walks. Each begins on its page.

import { readFileSync } from "node:fs"
import type { Page } from "playwright-core"
import { expect } from "vitest"
import { readTlog } from "../support/readTlog"
import type { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import type { Transmitter } from "../vehicle/Transmitter"
import { userOf } from "./user"

const START_MAG_CAL = 42424

export function stepsOf(window: () => Page) {
  const { button, press, see, showTab } = userOf(window)
  async function moveSticks(transmitter: Transmitter, pwm: number): Promise<void> {
    transmitter.move({ 1: pwm, 2: pwm, 3: pwm, 4: pwm })
    await window().locator("[data-live-part=channel-4]").getByText(`${pwm} μs`).waitFor()
  }
  /** All but the last click. */
  async function reviewFilterWrite(): Promise<void> {
    await press("确认写入飞控")
    expect(await button("写入并回读").isDisabled()).toBe(true)
    await window().getByText("已核对这是对应机体").click()
  }
  return {
    /** Confirms one posture for each text, which must follow it. */
    async confirmPostures(...texts: readonly string[]): Promise<void> {
      for (const next of texts) {
        await press("下一步 · 已摆放并静止")
        await see(next)
      }
    },

    async rebootAfterCalibration(): Promise<void> {
      await press("校准已完成 · 确认重启")
      await press("确认")
      await see("已重新连接飞控")
    },

    /** The vehicle says what a real one said while it was turned. */
    async calibrateCompasses(vehicle: ScriptedVehicle): Promise<void> {
      const isAboutCompass = (frame: Uint8Array) => (frame[7] === 191 || frame[7] === 192) && frame[8] === 0
      const frames = readTlog(readFileSync("test/recordings/compassCalibration.tlog")).filter(isAboutCompass)
      const firstRun = frames.slice(0, frames.findLastIndex(frame => frame[7] === 192) + 1)
      vehicle.onCommand(START_MAG_CAL, 0)
      await window().locator("#open-compass").click()
      await press("开始罗盘校准")
      await see("校准进行中")
      for (const frame of firstRun) vehicle.sayBytes(frame)
      await see("校准已完成，需要重启飞控。")
    },

    /** With the sticks on their usual channels. The last one is left in the arming gesture. */
    async mapSticks(transmitter: Transmitter): Promise<void> {
      await press("映射助手")
      await press("已就位，记录基准")
      await see("横滚摇杆向右")
      for (const [sticks, next] of [
        [{ 1: 1900 }, "俯仰摇杆向前"],
        [{ 1: 1500, 2: 1100 }, "油门推到最高"],
        [{ 2: 1500, 3: 1900 }, "偏航摇杆向右"],
        [{ 3: 1000, 4: 2000 }, "参数与飞控当前值一致，无需修改。"],
      ] as const) {
        transmitter.move(sticks)
        await see(next)
      }
    },

    moveSticks,

    /** From 1010 to 1990 μs, up to the review. */
    async captureStickLimits(transmitter: Transmitter): Promise<void> {
      await moveSticks(transmitter, 1010)
      await press("校准遥控器")
      await press("已就位，开始极值采集")
      await moveSticks(transmitter, 1990)
      await see("已采集 1010 – 1990")
      await press("完成采集，查看结果")
    },

    /** It changes the ends of yaw and throttle, so that the vehicle could arm by itself. */
    async saveStickLimits(): Promise<void> {
      await press("保存并写入飞控")
      await press("桨叶已拆下")
      await see("已写入并回读确认 8 项。")
    },

    async calibrateVoltage(measured: string): Promise<void> {
      await see("实时数据")
      await window().getByLabel("实测电压（V）").fill(measured)
      await window().keyboard.press("Enter")
      await window().locator(".feedback-line").getByText("已写入并回读确认 1 项。").waitFor()
    },

    async proposeFirstTune(propellerInches: string): Promise<void> {
      await showTab("初始配置")
      await window().getByLabel("桨叶直径").fill(propellerInches)
      await press("计算初始配置")
    },

    async writeSpectrumSettings(): Promise<void> {
      await showTab("滤波 FFT")
      await press("一键写入")
      await see("5 项推荐设置已写入并回读确认")
    },

    async clickMap(tool: string, ...points: readonly (readonly [number, number])[]): Promise<void> {
      // Its place is there before the map, which loads when the screen is first shown.
      const map = window().locator("#planner-map.leaflet-container")
      await window().selectOption("#map-tool", { label: tool })
      for (const [x, y] of points) await map.click({ position: { x, y } })
    },

    async pressAndConfirm(name: string): Promise<void> {
      await press(name)
      await press("确认执行")
    },

    async downloadLog(): Promise<void> {
      await press("下载")
      await see("完整性校验通过")
    },

    async proposeFilters(): Promise<void> {
      await press("计算频谱")
      await see("已识别电机基础峰")
      await window().locator("#lr-noise-mcu").selectOption("H7")
      await window().getByRole("textbox", { name: "INS_HNTCH_OPTS 建议值" }).waitFor()
    },

    reviewFilterWrite,

    async confirmFilterWrite(): Promise<void> {
      await reviewFilterWrite()
      await press("写入并回读")
    },
  }
}

// What the buttons and the action list of the flight panel ask, and what they then send.
import type { FlightPlannerController } from "../FlightPlannerController"
import { MISSION } from "../plan/missionItems"
import { COPTER_MODE, FLIGHT_COMMAND, PLANE_MODE } from "./commands"

/** How things stand when the user clicks. */
export type Situation = {
  readonly planner: FlightPlannerController
  readonly isPlane: boolean
  readonly isCopter: boolean
  readonly chosenMode: number
  /** Of the number field below the action list. */
  readonly value: number
  readonly selectedItem: number
}

export type FlightButtonName = "mode" | "arm" | "disarm" | "returnHome" | "land"

type FlightButton = {
  readonly label: string
  readonly question: (situation: Situation) => string
  /** A pilot in trouble needs it: it doesn't wait for whatever runs, but ends it. */
  readonly isUrgent?: boolean
  readonly run: (situation: Situation) => Promise<void>
}

export const FLIGHT_BUTTONS: Readonly<Record<FlightButtonName, FlightButton>> = {
  mode: {
    label: "切换模式",
    question: ({ planner, isPlane, chosenMode }) => {
      const startsMission = chosenMode === (isPlane ? PLANE_MODE : COPTER_MODE).auto
      return `确认切换到所选飞行模式？${startsMission ? planner.noteOnDistance(MISSION) : ""}`
    },
    run: ({ planner, chosenMode }) => planner.setMode(chosenMode),
  },
  arm: {
    label: "解锁",
    question: () => "确认解锁飞控？电机可能开始转动。",
    run: ({ planner }) => planner.command(FLIGHT_COMMAND.arm, [1]),
  },
  disarm: {
    label: "上锁",
    question: () => "确认上锁？飞行中上锁会导致失去动力。",
    isUrgent: true,
    run: ({ planner }) => planner.command(FLIGHT_COMMAND.arm, [0]),
  },
  returnHome: {
    label: "返航",
    question: () => "确认返航？",
    isUrgent: true,
    run: ({ planner, isPlane }) => planner.setMode((isPlane ? PLANE_MODE : COPTER_MODE).returnHome),
  },
  land: {
    label: "降落",
    question: ({ isPlane }) => (isPlane ? "确认进入任务中已有的降落航线？" : "确认切换到降落模式？"),
    isUrgent: true,
    run: ({ planner, isPlane }) =>
      isPlane ? planner.command(FLIGHT_COMMAND.startLanding) : planner.setMode(COPTER_MODE.land),
  },
}

export type ListedAction = {
  readonly label: string
  /** Follows the question. */
  readonly note?: (situation: Situation) => string
  /** The name of the number that the action needs. */
  readonly valueLabel?: string
  /** Why it can't be done, told before any question. */
  readonly refusal?: (situation: Situation) => string | undefined
  readonly run: (situation: Situation) => Promise<void>
}

/** A disarmed copter accepts the start of a mission, but stays on the ground, in a mode in which it refuses to arm. */
const autoNote = ({ planner, isCopter }: Situation) =>
  `必要时自动切换至 AUTO 模式，航线可能立即开始执行。${
    isCopter && planner.getSnapshot().armed === false
      ? "飞控未解锁，不会起飞：请取消，先解锁，随即开始任务。"
      : ""
  }${planner.showsOtherMission ? "页面上的规划未确认写入，飞控将执行其已有的任务。" : ""}${planner.noteOnDistance(MISSION)}`
const SPEED_KIND = { air: 0, ground: 1 }
const THROTTLE_UNCHANGED = -1

export const LISTED_ACTIONS: readonly ListedAction[] = [
  {
    label: "起飞（多旋翼）",
    note: () => "必要时自动切换至 GUIDED 模式。",
    valueLabel: "起飞高度 · m",
    refusal: ({ isCopter, value }) =>
      isCopter && value > 0 ? undefined : "请连接多旋翼并输入正的起飞高度。",
    run: ({ planner, value }) => planner.command(FLIGHT_COMMAND.takeOff, [0, 0, 0, 0, 0, 0, value]),
  },
  { label: "开始任务", note: autoNote, run: ({ planner }) => planner.command(FLIGHT_COMMAND.startMission) },
  { label: "暂停任务", run: ({ planner }) => planner.command(FLIGHT_COMMAND.pauseOrContinue) },
  {
    label: "继续任务",
    note: autoNote,
    run: ({ planner }) => planner.command(FLIGHT_COMMAND.pauseOrContinue, [1]),
  },
  {
    label: "修改速度",
    note: () => "AUTO 模式下保持 AUTO，其他模式必要时切换至 GUIDED。",
    valueLabel: "目标速度 · m/s",
    refusal: ({ value }) => (value > 0 ? undefined : "速度必须大于 0。"),
    run: ({ planner, isPlane, value }) =>
      planner.command(FLIGHT_COMMAND.changeSpeed, [
        SPEED_KIND[isPlane ? "air" : "ground"],
        value,
        THROTTLE_UNCHANGED,
      ]),
  },
  {
    label: "以当前位置设 Home",
    note: noteOnHome,
    run: ({ planner }) => planner.command(FLIGHT_COMMAND.setHome, [1]),
  },
  {
    label: "跳转到所选航点",
    refusal: ({ planner, selectedItem }) => planner.refuseJump(selectedItem),
    run: ({ planner, selectedItem }) => planner.setCurrent(selectedItem),
  },
]

/** Altitudes of a mission count from Home: with a Home in the air, a plane flares far above the ground. */
function noteOnHome({ planner }: Situation): string {
  const { armed, position } = planner.getSnapshot()
  if (armed === false) return ""
  const height = position ? `${position.relative.toFixed(1)} m` : "未知"
  return `飞控已解锁，当前相对高度 ${height}：所有相对 Home 的航点和降落高度都会随之改变。`
}

/*
 * Holds the checks to their verdicts by running them through runAutomaticChecks on small synthetic
 * logs. Most cases go through the helper check, which turns a one-line story into a binary log,
 * opens it, runs a single check and returns its result. Logs that need another layout, such as
 * records without times or parameters with defaults, are built by hand with LogBuilder. Many rows
 * come in pairs on either side of a threshold, so a changed limit or comparison shows up as a
 * changed status.
 */
import { expect, test } from "vitest"
import { LogBuilder } from "../../../../test/support/LogBuilder"
import type { AutoCheckOptions, CheckResult, WorkbookCheckDefinition } from "../../../contracts/logChecks"
import { openLogDocument } from "../../engine/LogDocument"
import { explainErrorCode, explainStatusText } from "../explanations"
import { runAutomaticChecks } from "../runAutomaticChecks"
import { BASE_CHECKS } from "./baseChecks"
import { EXTENDED_CHECKS } from "./extendedChecks"

/**
 * Runs one check over a log of 100 s that is told as lines, parted by ";":
 *   "10 ERR Subsys=5 ECode=1"   a record at 10 s
 *   "10-20 BAT Volt=9"          one every half second
 *   "0 PARM FRAME_CLASS=1"      parameters
 */
function check(
  id: string,
  story: string,
  options: AutoCheckOptions & { banner?: string; start?: number; end?: number } = {},
): CheckResult {
  // The selection and banner are settings of this helper, while the whole options object is still
  // passed on to the run. The default banner makes the log a copter's, which decides how checks
  // tied to a vehicle answer.
  const { banner = "ArduCopter V4.6.3", start = 0, end = 100 } = options
  const log = new LogBuilder()
    .define(1, "MSG", "QZ", "TimeUS,Message")
    .define(2, "PARM", "QNf", "TimeUS,Name,Value")
  log.add("MSG", 0, banner)
  // A lone record at the end would be taken for a damaged one.
  for (let second = 1; second <= 100; second++) log.add("MSG", second * 1e6, "tick")
  // Doubles as the source of type numbers: push returns the new length, so the first message of a
  // story gets 3, right after MSG and PARM.
  const defined = ["MSG", "PARM"]
  for (const line of story.split(";").filter(Boolean)) {
    const [when = "", message = "", ...pairs] = line.trim().split(" ")
    // A single time leaves the second part undefined, so "10" runs from 10 to 10 and gives one
    // record. "10-20" gives 21, both ends included.
    const [from = 0, to = from] = when.split("-").map(Number)
    const fields = pairs
      .map(pair => pair.split("="))
      .map(([name = "", value]) => [name, Number(value)] as const)
    // A message is defined by the first line that uses it. Later lines add their values by
    // position, so they must name the same fields in the same order. "ERR Subsys=5 ECode=1" gets
    // the format "Qdd", and a field called Inst gets "B" instead of "d".
    if (!defined.includes(message))
      log.define(
        defined.push(message),
        message,
        `Q${fields.map(([name]) => (name === "Inst" ? "B" : "d")).join("")}`,
        ["TimeUS", ...fields.map(([name]) => name)].join(),
      )
    // Parameters take one record per pair, where other messages put all pairs into one record.
    // Records follow the order of the story, not of time, which lets a row make the clock run
    // backwards.
    for (let micros = from * 1e6; micros <= to * 1e6; micros += 5e5)
      if (message === "PARM") for (const field of fields) log.add(message, micros, ...field)
      else log.add(message, micros, ...fields.map(([, value]) => value))
  }
  const [result] = runAutomaticChecks(
    openLogDocument(log.build()),
    { start, end },
    { ...options, checks: [id] },
  ).results
  // Without this, a check that threw could be mistaken for one that came to a status of its own.
  if (!result || result.error) throw new Error(`${id} did not complete: ${result?.error}`)
  return result
}

const spans = ({ evidence }: CheckResult) => evidence.map(({ start, end }) => `${start}-${end}`).join(" ")

// Every check runs on a log with nothing but the banner and its ticks. Just the two checks of the
// log itself may pass there; a check that passes for want of data would join the list and fail the
// test.
test("no check passes on a log that lacks its data", () => {
  const passed = [...BASE_CHECKS, ...EXTENDED_CHECKS].filter(({ id }) => check(id, "").status === "PASS")
  expect(passed.map(({ id }) => id)).toEqual(["log.integrity", "log.time"])
})

// Several rows sit on a boundary. A vibration of 30 passes, 60 warns and 60.01 fails. Clip
// counters that rise by 50 and 49, 99 together, stay INFO, while one more makes a warning. Rows
// that begin with ARM ArmState=0 show what is judged, or not, while disarmed.
test.each([
  ["events.errors", "5 ERR Subsys=5 ECode=1", "FAIL"],
  ["events.errors", "5 ERR Subsys=5 ECode=0", "INFO"],
  ["events.errors", "5 ERR Subsys=10 ECode=0", "WARN"],
  ["events.errors", "5 ERR Subsys=24 ECode=2; 6 ERR Subsys=20 ECode=3", "INFO"],
  ["events.watchdog", "5 WDOG Tsk=1", "FAIL"],
  ["log.time", "5 GPS Status=3; 4 GPS Status=3", "WARN"],
  ["system.internal", "0 ARM ArmState=0; 5 PM InE=4", "WARN"],
  ["system.scheduler", "5 PM NLon=5 NL=100; 6 PM NLon=9 NL=0; 7 PM NLon=9 NL=8", "PASS"],
  ["system.scheduler", "5 PM NLon=6 NL=100", "WARN"],
  ["system.log-drops", "0 ARM ArmState=0; 5 DSF Dp=1; 6 DSF Dp=2", "WARN"],
  ["power.rail", "5 POWR Vcc=5.1", "INFO"],
  ["power.rail", "0 ARM ArmState=0; 5 POWR Vcc=5.1", "NOT_APPLICABLE"],
  ["power.overcurrent", "5 POWR Flags=36", "PASS"],
  ["power.overcurrent", "0 ARM ArmState=0; 5 POWR Flags=8", "WARN"],
  ["power.overcurrent", "5 POWR Flags=16", "WARN"],
  ["battery.health", "5 BAT H=0", "WARN"],
  ["vibration.level", "5 VIBE VibeX=30 VibeY=0 VibeZ=0", "PASS"],
  ["vibration.level", "5 VIBE VibeX=0 VibeY=60 VibeZ=0", "WARN"],
  ["vibration.level", "5 VIBE VibeX=0 VibeY=0 VibeZ=60.01", "FAIL"],
  ["vibration.clipping", "5 VIBE Clip0=7 Clip1=0; 6 VIBE Clip0=57 Clip1=49", "INFO"],
  ["vibration.clipping", "5 VIBE Clip0=7 Clip1=0; 6 VIBE Clip0=57 Clip1=50", "WARN"],
  ["imu.health", "5 IMU GH=1 AH=0", "WARN"],
  ["imu.errors", "5 IMU EG=0 EA=0; 6 IMU EG=0 EA=1", "WARN"],
  ["gps.fix", "5 GPS Status=3", "PASS"],
  ["gps.fix", "5 GPS Status=2", "WARN"],
  ["gps.quality", "5 GPS HDop=2.1", "WARN"],
  ["ekf.innovations", "5 XKF4 SV=0 SP=1 SH=0", "SKIP"],
  ["ekf.innovations", "5 NKF4 SV=0 SP=1.1 SH=0", "WARN"],
  ["ekf.faults", "5 XKF4 FS=130", "FAIL"],
  ["ekf.faults", "5 XKF4 FS=128; 6 XKF4 FS=0", "PASS"],
  ["compass.health", "5 MAG Health=0", "WARN"],
  ["barometer.health", "5 BARO H=1", "PASS"],
  ["barometer.health", "5 BARO Health=0", "WARN"],
  ["system.temperature", "0 ARM ArmState=0; 5 IMU T=40", "INFO"],
  ["control.limits", "5 PIDR Flags=0", "PASS"],
  ["plane.airspeed", "5 ARSP H=0", "NOT_APPLICABLE"],
])("%s with %s is %s", (id, story, status) => {
  expect(check(id, story).status).toBe(status)
})

// The ERR format has no TimeUS, so its record cannot be placed inside or outside the selection
// from 2 to 5 s. It has to be reported with a null start and a limitation that says so, rather
// than dropped.
test("an error of old firmware, which wrote no times, is told all the same", () => {
  const log = new LogBuilder()
    .define(1, "MSG", "QZ", "TimeUS,Message")
    .define(2, "ERR", "BB", "Subsys,ECode")
    .add("MSG", 0, "ArduCopter V3.1")
    .add("ERR", 12, 1)
    .add("MSG", 9e6, "end")
  const range = { start: 2, end: 5 }
  const [result] = runAutomaticChecks(openLogDocument(log.build()), range, {
    checks: ["events.errors"],
  }).results
  expect(result).toMatchObject({
    status: "FAIL",
    evidence: [{ value: "12/1", start: null }],
    limitations: [expect.stringContaining("1 条记录没有时间")],
  })
})

// The vehicle in the banner decides: new trouble in a plane's texts warns, the end of trouble does
// not, and a copter's text stays INFO.
test.each([
  ["a plane that lost its radio", "ArduPlane V4.7.0", "RC Long Failsafe On: switched to RTL", "WARN"],
  [
    "a plane whose battery ends the flight",
    "ArduPlane V4.6.3",
    "Battery 1 is low 9.86V used 250 mAh",
    "WARN",
  ],
  ["a plane that has it back", "ArduPlane V4.7.0", "RC Long Failsafe Cleared", "INFO"],
  ["a copter, which logs an error besides", "ArduCopter V4.7.0", "Radio Failsafe", "INFO"],
])("what %s says", (_name, banner, text, status) => {
  const log = new LogBuilder()
    .define(1, "MSG", "QZ", "TimeUS,Message")
    .add("MSG", 0, banner)
    .add("MSG", 9e6, text)
  const checks = ["events.messages"]
  const [result] = runAutomaticChecks(openLogDocument(log.build()), { start: 0, end: 9 }, { checks }).results
  expect(result).toMatchObject({ status, evidence: [{ value: text }] })
})

// A rover is skipped here, whereas the copter row in the table above gives NOT_APPLICABLE for the
// same record.
test("airspeed is judged for a plane alone", () => {
  const statuses = ["ArduPlane V4.6.3", "ArduRover V4.6.3"].map(
    banner => check("plane.airspeed", "5 ARSP H=0", { banner }).status,
  )
  expect(statuses).toEqual(["WARN", "SKIP"])
})

// The expected spans come from flight.armed and the status from flight.log-end, since both rest on
// the same conclusion. In the first row LOG_DISARMED=0 and the disarming at 30 s imply an arming
// from 0, and the one at 50 s runs to the end. A take-off event counts as such a sign too, but
// event 15 does not.
test.each([
  ["two flights", "0 PARM LOG_DISARMED=0; 30 ARM ArmState=0; 50 ARM ArmState=1", "0-30 50-100", "WARN"],
  ["a landing told by events", "3 PARM LOG_DISARMED=0; 30 EV Id=11", "0-30", "INFO"],
  ["a take-off and no more", "0 PARM LOG_DISARMED=0; 2 EV Id=28", "0-100", "WARN"],
  ["a plane that flies", "0 PARM LOG_DISARMED=0; 2 STAT isFlying=0; 9 STAT isFlying=1", "0-100", "WARN"],
  ["no sign of flight", "0 PARM LOG_DISARMED=0; 2 EV Id=15", "", "SKIP"],
  ["logging on the ground", "0 PARM LOG_DISARMED=1; 30 ARM ArmState=0", "", "INFO"],
])("the arming that opens a log: %s", (_name, story, armed, logEnd) => {
  expect([spans(check("flight.armed", story)), check("flight.log-end", story).status]).toEqual([
    armed,
    logEnd,
  ])
})

// The log lasts 100 s and the tolerance is 0.01 s, so 99.98 falls short of 99.99 and is not
// judged, while 99.995 is.
test("the end of a log is judged only where it is selected", () => {
  const statuses = [99.98, 99.995].map(end => check("flight.log-end", "5 ARM ArmState=1", { end }).status)
  expect(statuses).toEqual(["NOT_APPLICABLE", "WARN"])
})

/**
 * Rows append pairs to this text to override it. Each pair becomes its own PARM record at the same
 * time, so the later value is the one meant to count.
 */
const FAILSAFE = "PARM BATT_LOW_VOLT=10.5 BATT_CRT_VOLT=9.5 BATT_LOW_TIMER=10 BATT_FS_VOLTSRC=0"

// With a timer of 10 s, low from 1 to 11 stays INFO and low until 11.5 warns. The row with a gap
// has two stretches of 7 s, which would exceed the timer if they were added up.
test.each([
  ["enough", `0 ${FAILSAFE}; 1-50 BAT Volt=10.5`, "PASS"],
  ["low for just the timer", `0 ${FAILSAFE}; 1-11 BAT Volt=10`, "INFO"],
  ["low for longer", `0 ${FAILSAFE}; 1-11.5 BAT Volt=10`, "WARN"],
  ["low on both sides of a gap", `0 ${FAILSAFE}; 1-8 BAT Volt=10; 12-19 BAT Volt=10`, "INFO"],
  ["critical, its settings logged later", `5 ${FAILSAFE}; 1-20 BAT Volt=9`, "FAIL"],
  ["unplugged", `0 ${FAILSAFE}; 1-20 BAT Volt=0`, "SKIP"],
  ["judged by its resting voltage", `0 ${FAILSAFE} BATT_FS_VOLTSRC=1; 1-20 BAT Volt=9 VoltR=11`, "PASS"],
  ["with a threshold changed in flight", `0 ${FAILSAFE}; 9 PARM BATT_LOW_VOLT=8; 1-20 BAT Volt=10`, "SKIP"],
  ["with its thresholds swapped", `0 ${FAILSAFE} BATT_CRT_VOLT=11; 1-20 BAT Volt=12`, "WARN"],
  ["without a failsafe", `0 ${FAILSAFE} BATT_LOW_TIMER=0; 1-20 BAT Volt=9`, "INFO"],
  ["of which only another has settings", `0 ${FAILSAFE}; 1-20 BAT Inst=1 Volt=9`, "SKIP"],
])("a battery that is %s", (_name, story, status) => {
  expect(check("battery.voltage", story).status).toBe(status)
})

/**
 * Output 1 is a motor and output 2 an ordinary servo, so a row can drive the servo to 2000 and
 * still expect a pass.
 */
const QUAD = "0 PARM FRAME_CLASS=1 MOT_PWM_MIN=1000 MOT_PWM_MAX=2000 SERVO1_FUNCTION=33 SERVO2_FUNCTION=7"

// PWM from 1000 to 2000 with a spin limit of 0.95 puts the top at 1950, and 2% of the range below
// that is 1930. So 1930 warns and 1929 passes. Without the limit the top is 2000 and the bound
// 1980, which 1979 stays under. The row from 5 to 5.5 s is high enough but lasts less than a
// second.
test.each([
  ["at the mixer's limit for a second", `${QUAD} MOT_SPIN_MAX=0.95; 5-6 RCOU C1=1930 C2=0`, "WARN"],
  ["there for less", `${QUAD} MOT_SPIN_MAX=0.95; 5-5.5 RCOU C1=1950 C2=0`, "PASS"],
  ["just below it, beside a servo at its end", `${QUAD} MOT_SPIN_MAX=0.95; 5-9 RCOU C1=1929 C2=2000`, "PASS"],
  ["high, with no limit logged", `${QUAD}; 5-9 RCOU C1=1979 C2=0`, "PASS"],
  ["of a helicopter", `${QUAD} FRAME_CLASS=13; 5-9 RCOU C1=2000 C2=0`, "NOT_APPLICABLE"],
  ["calibrated anew in flight", `${QUAD}; 7 PARM MOT_PWM_MAX=1900; 5-9 RCOU C1=2000 C2=0`, "SKIP"],
])("a motor %s", (_name, story, status) => {
  expect(check("control.motor-headroom", story).status).toBe(status)
})

// PARM values are stored in single precision, where 0.001 reads back slightly above 0.001. The
// first row makes sure that this rounding is not taken for a breach of the maximum. Listed options
// may also allow a value outside the range, and a value missing from them is doubted only if the
// list is exhaustive.
test.each<[number, Partial<WorkbookCheckDefinition>, string | undefined]>([
  [0.001, { maximum: 0.001 }, undefined],
  [0.0011, { maximum: 0.001 }, "高于 0.001；工作簿行 7"],
  [0, { minimum: 1, options: [0] }, undefined],
  [3, { options: [0, 1], exhaustive: true }, "不在枚举中；工作簿行 7"],
  [3, { options: [0, 1] }, undefined],
])("a parameter of %s against %j", (value, limits, doubt) => {
  const unlimited = { name: "P", row: 7, options: [], bitmask: false, exhaustive: false, unit: "" }
  const parameterDefinitions = [{ ...unlimited, ...limits }]
  // The later value of 99 would break the maximum of 0.001. Expecting one evaluated sample, and no
  // doubt in the first row, shows that it is not judged.
  const { evidence, evaluatedSamples } = check("params.metadata", `5 PARM P=${value}; 9 PARM P=99`, {
    parameterDefinitions,
  })
  expect([evaluatedSamples, evidence[0]?.detail]).toEqual([1, doubt])
})

// Both parameters are 0, below the minimum of 1. UNTOUCHED equals its logged default and is let
// through; SET differs from its default of 5 and is reported.
test("a default of the firmware is not doubted, wherever its range begins", () => {
  const log = new LogBuilder()
    .define(1, "PARM", "QNff", "TimeUS,Name,Value,Default")
    .add("PARM", 0, "UNTOUCHED", 0, 0)
    .add("PARM", 0, "SET", 0, 5)
    .add("PARM", 9e6, "END", 0, 0)
  const [result] = runAutomaticChecks(
    openLogDocument(log.build()),
    { start: 0, end: 9 },
    {
      checks: ["params.metadata"],
      parameterDefinitions: ["UNTOUCHED", "SET"].map((name, row) => {
        return { name, row, minimum: 1, options: [], bitmask: false, exhaustive: false, unit: "" }
      }),
    },
  ).results
  expect(result?.evidence.map(({ signal }) => signal)).toEqual(["SET"])
})

// The change at 20 s, on the start of the selection, is not listed, nor is the repeated 2 at 30 s,
// but the change at 60 s is. Mode 5 began at 10 s and is cut to start at 20; mode 0 ended earlier
// and mode 9 began later, so both drop out.
test("changes and modes are cut to the selection", () => {
  const range = { start: 20, end: 60 }
  const changes = check("params.changes", "0 PARM P=1; 20 PARM P=2; 30 PARM P=2; 60 PARM P=3", range)
  expect(changes.evidence.map(({ value }) => value)).toEqual(["2 → 3"])
  const modes = check(
    "flight.mode-time",
    "5 MODE Mode=0; 10 MODE Mode=5; 50 MODE Mode=6; 70 MODE Mode=9",
    range,
  )
  expect([spans(modes), modes.evidence[0]?.detail, modes.summary]).toEqual([
    "20-50 50-60",
    "模式 5",
    "记录覆盖 40 s。",
  ])
})

// Yaw: 359 − 1 = 358, which turns into −2, with an RMS of 2. Field: the root of 4 + 9 + 36 is 7.
test("an attitude error takes the short way round, and a field's length all three axes", () => {
  expect(check("control.attitude", "5 ATT DesYaw=359 Yaw=1").evidence.map(({ value }) => value)).toEqual([
    "最小 -2 · 平均 -2 · 最大 -2",
    2,
  ])
  expect(check("compass.field", "5 MAG MagX=2 MagY=3 MagZ=6").evidence[0]?.value).toContain("平均 7")
})

// One record every half second from 0 to 100 s makes 201. The list is cut at 150, yet the total
// and the limitation must still tell the full number.
test("limits are all counted, though the report keeps only the first", () => {
  const { evidence, evidenceTotal, limitations } = check("control.limits", "0-100 PIDR Flags=1")
  expect([evidence.length, evidenceTotal]).toEqual([150, 201])
  expect(limitations[0]).toContain("共 201 条证据")
})

// Only the beginning of each text is compared, so the advice after it may be reworded freely. The
// fence code 21 is 1 + 4 + 16: two known bits that are named, and one unknown bit that must be
// reported as a number.
test.each([
  [explainErrorCode(5, 1), "遥控输入触发失控保护；实际动作"],
  [explainErrorCode(10, 0), "请求切换到飞行模式编号 0 失败"],
  [explainErrorCode(9, 21), "围栏越界：最高高度、多边形边界；含未知标志 16。"],
  [explainErrorCode(3, 4), "罗盘：健康检查不通过"],
  [explainErrorCode(4, 1), "未知子系统 4"],
  [explainStatusText("PreArm: Radio failsafe on"), "解锁前检查未通过"],
  [explainStatusText("Cleared the Radio Failsafe"), "失控保护解除"],
  [explainStatusText("Battery Failsafe"), "失控保护相关文字"],
  [explainStatusText("internal  error"), "原始状态消息"],
])("explains: %s", (explanation, beginning) => {
  expect(explanation.slice(0, beginning.length)).toBe(beginning)
})

// In single precision 10.2 becomes about 10.1999998. Story fields are stored as doubles, so the
// voltage is rounded by hand to match a limit that went through the PARM format. Comparing it with
// the typed 10.2 would make it look too low.
test("evidence names parameters as they were typed, and a voltage that is at its limit is not below it", () => {
  expect(check("params.changes", "1 PARM GAIN=0.1; 2 PARM GAIN=0.2").evidence[0]?.value).toBe("0.1 → 0.2")
  const limits = "0 PARM BATT_LOW_VOLT=10.2 BATT_CRT_VOLT=9.8 BATT_LOW_TIMER=10 BATT_FS_VOLTSRC=0"
  const { status, evidence } = check("battery.voltage", `${limits}; 5-50 BAT Volt=${Math.fround(10.2)}`)
  expect([status, evidence[0]?.detail]).toEqual(["PASS", expect.stringContaining("LOW=10.2 V；CRT=9.8 V")])
})

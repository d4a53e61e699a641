import { expect, test } from "vitest"
import { isFirmwareAtLeast } from "../../metadata/releases"
import { parseBoardIdLine, parseFirmwareBanner, parseRcOutLine } from "./bootBanner"
import {
  decodeFirmwareGitHash,
  firmwareVersionParts,
  formatBoardUid,
  formatFirmwareVersion,
} from "./hardwareBoard"
import { ParameterOrder } from "./ParameterOrder"

const word = (major: number, minor: number, patch: number, type: number) =>
  ((major << 24) | (minor << 16) | (patch << 8) | type) >>> 0

test.each([
  [word(4, 5, 7, 255), "4.5.7"],
  [word(4, 5, 7, 0), "4.5.7 (dev)"],
  [word(4, 6, 0, 192), "4.6.0 (rc)"],
  [word(4, 6, 0, 16), "4.6.0"],
  [word(200, 0, 1, 255), "200.0.1"],
  [0, undefined],
])("version word %i is %s", (version, text) => {
  expect(formatFirmwareVersion(version)).toBe(text)
})

test.each([
  [word(4, 7, 0, 0), true],
  [word(5, 0, 0, 0), true],
  [word(4, 6, 9, 0), false],
  [0, undefined],
])("%i is at least 4.7: %s", (version, expected) => {
  expect(isFirmwareAtLeast(firmwareVersionParts(version), 4, 7)).toBe(expected)
})

test("prefers the long board id, and has none when both are zero", () => {
  expect(formatBoardUid(0x1234n, new Uint8Array(18))).toBe("0000000000001234")
  expect(formatBoardUid(0x1234n, new Uint8Array(18).fill(10))).toBe("0a".repeat(18))
  expect(formatBoardUid(0n)).toBeUndefined()
})

test.each([
  ["3fc7011a", "3fc7011a"],
  ["3fc7\0\0\0\0", "3fc7"],
  ["no-hash!", undefined],
])("git hash of %j is %s", (text, hash) => {
  expect(decodeFirmwareGitHash(new TextEncoder().encode(text))).toBe(hash)
})

test.each([
  ["RCOut: PWM:1-8 DShot:9-12", 8, undefined, undefined],
  ["RCOut: PWM:1-4 PWM:9-14", 14, undefined, undefined],
  ["RCOut: PWM:1-80", undefined, undefined, undefined],
  ["Servo PWM:1-8", undefined, undefined, undefined],
  ["MatekH743 00280030 3335510E 39363634", undefined, "MatekH743", undefined],
  ["ArduCopter V4.6.0-dev (3fc7011a)", undefined, undefined, "ArduCopter V4.6.0-dev"],
  ["Frame: QUAD/X", undefined, undefined, undefined],
])("reads the banner line %j", (line, outputs, board, firmware) => {
  expect([parseRcOutLine(line), parseBoardIdLine(line), parseFirmwareBanner(line)]).toEqual([
    outputs,
    board,
    firmware,
  ])
})

test("sorts a list that grows as it sorts a whole one", () => {
  const ids = [
    "SERVO2_FUNCTION",
    "ATC_RAT_RLL_P",
    "SERVO10_FUNCTION",
    "WPNAV_SPEED",
    "ATC_RAT_PIT_P",
    "BATT_CAPACITY",
  ]
  const entries = ids.map(id => ({ id }))
  const growing = new ParameterOrder()
  const shown = entries.map((_, index) => growing.sort(entries.slice(0, index + 1))).at(-1)
  expect(shown).toEqual(new ParameterOrder().sort(entries))
  expect(shown?.map(({ id }) => id)).toEqual([
    "ATC_RAT_PIT_P",
    "ATC_RAT_RLL_P",
    "BATT_CAPACITY",
    "SERVO10_FUNCTION",
    "SERVO2_FUNCTION",
    "WPNAV_SPEED",
  ])
  // Another vehicle's table is shorter and starts differently.
  expect(growing.sort([{ id: "B" }, { id: "A" }])).toEqual([{ id: "A" }, { id: "B" }])
})

/*
 * Checks the simulated GPS, the writing of battery drafts and the coefficient formula without a
 * vehicle. The GPS tests share a bench whose parameter, write list and message list live in
 * memory, and time passes there only when a test moves the clock. The other two are tables of
 * inputs with the writes, the number or the error they must give.
 */
import { expect, test } from "vitest"
import { FakeScheduler, settle } from "../../../test/support/FakeScheduler"
import type { MavlinkMessage } from "../../contracts/messages"
import { CalibrationGps } from "./CalibrationGps"
import { CalibrationParameters } from "./CalibrationParameters"
import { deriveCalibratedCoefficient } from "./calibratedCoefficient"

/** Writes are listed as "ID=value", positions as they go out. */
function gpsOnTheBench(accepts = true) {
  const clock = new FakeScheduler()
  const sent: MavlinkMessage[] = []
  const writes: string[] = []
  // Both parameter callbacks use this variable, so the GPS code reads back what it wrote. The
  // initial 1 is what a stop has to restore.
  let gpsType = 1
  const gps = new CalibrationGps({
    scheduler: clock,
    protocol: { send: async message => void sent.push(message) },
    getParameter: id => ({ id, value: gpsType, index: 0, count: 1 }),
    setParameter: async (paramId, requestedValue) => {
      // Throws before anything is listed or changed, so a refused write leaves no trace.
      if (!accepts) throw new Error("refused")
      writes.push(`${paramId}=${requestedValue}`)
      gpsType = requestedValue
      return { paramId, requestedValue, confirmedValue: requestedValue, confirmedAtMs: 0 }
    },
    setActive: () => undefined,
  })
  return { clock, sent, writes, gps }
}

test("a simulated GPS streams until it is stopped, and leaves the vehicle as it was", async () => {
  const { clock, sent, writes, gps } = gpsOnTheBench()
  await gps.startFakeGps(1, 2)
  // Starting again while one runs first puts the old type back, hence the pair 14, 1 twice in the
  // writes below.
  await gps.startFakeGps(31.23456789, 121.4, 15)
  sent.length = 0
  clock.pass(1000)
  // Five messages in 1000 ms means one every 200 ms. The latitude is rounded, not cut: 312345678.9
  // becomes 312345679.
  expect(sent).toHaveLength(5)
  expect(sent[0]).toMatchObject({ latitudeE7: 312345679, longitudeE7: 1214000000, altitudeM: 15, fixType: 3 })
  await gps.stopFakeGps()
  expect(writes).toEqual(["GPS1_TYPE=14", "GPS1_TYPE=1", "GPS1_TYPE=14", "GPS1_TYPE=1"])
  expect(clock.waiting).toBe(0)
})

test("a simulated GPS never starts when the vehicle refuses it, or when it was stopped meanwhile", async () => {
  const refused = gpsOnTheBench(false)
  await expect(refused.gps.startFakeGps(1, 2)).rejects.toThrow("refused")
  const stopped = gpsOnTheBench()
  // Not awaited, so that the stop comes while the start is still under way.
  const starting = stopped.gps.startFakeGps(1, 2)
  await stopped.gps.stopFakeGps()
  await starting
  await settle()
  expect(stopped.writes.at(-1)).toBe("GPS1_TYPE=1")
  expect([refused.sent, stopped.sent]).toEqual([[], []])
})

test.each([
  [{ BATT_AMP_OFFSET: "0.2 V", BATT_AMP_PERVLT: "0" }, ["BATT_AMP_OFFSET=0.2"]],
  [{ BATT_AMP_OFFSET: "abc", BATT_AMP_PERVLT: "24" }, ["BATT_AMP_PERVLT=24"]],
])("battery drafts %j write %j", async (drafts, expected) => {
  const writes: string[] = []
  const setParameter = async (paramId: string, requestedValue: number) => {
    writes.push(`${paramId}=${requestedValue}`)
    return { paramId, requestedValue, confirmedValue: requestedValue, confirmedAtMs: 0 }
  }
  // Throws if a snapshot or a batch write is asked for, as single writes must do for these drafts.
  const noSnapshot = () => {
    throw new Error("not needed")
  }
  const api = { setParameter, setParameters: noSnapshot }
  await new CalibrationParameters(api, noSnapshot).applyBatteryCurrentDrafts(drafts)
  expect(writes).toEqual(expected)
})

// 10 * 12.6 / 12 gives 10.5. In the last row 1e39 is finite as a double but overflows a 32-bit
// float, whose limit is about 3.4e38.
test.each([
  [10, 12, 12.6, 10.5],
  [10, 0, 12.6, "系数、飞控读数和实测值必须为正数。"],
  [1e38, 1, 10, "计算结果超出飞控参数范围。"],
])("coefficient %d, read %d, measured %d: %s", (multiplier, reading, measured, expected) => {
  const derive = () => deriveCalibratedCoefficient(multiplier, reading, measured)
  if (typeof expected === "string") expect(derive).toThrow(expected)
  else expect(derive()).toBeCloseTo(expected)
})

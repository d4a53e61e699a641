/*
 * Builds a small log in memory, opens it with the real log engine and asks for the attitude at
 * three moments: between two records, inside a pause and just after it.
 */
import { expect, test } from "vitest"
import { LogBuilder } from "../../../../test/support/LogBuilder"
import { openLogDocument } from "../../engine/LogDocument"
import { attitudeAt, loadAttitudeSeries } from "./AttitudeReplay"

test("the replay shows the attitude of the moment: not the peak beside it, nor the last one while the log pauses", async () => {
  const log = new LogBuilder().define(1, "ATT", "Qfff", "TimeUS,Roll,Pitch,Yaw")
  const fly = (startS: number, endS: number) => {
    // Roll and yaw follow from the record's number, so each expected value names its record. At
    // 300.55 s the last one is 3005: roll 5, yaw 30050 % 360 = 170. At 650 s it is 50.1 s old.
    for (let tenth = 10 * startS; tenth < 10 * endS; tenth++)
      log.add("ATT", tenth * 100_000, tenth % 10, 0, (tenth * 10) % 360)
  }
  fly(0, 600)
  fly(700, 800)
  const document = openLogDocument(log.build())
  const series = await loadAttitudeSeries(
    {
      series: async (fields, range, points) =>
        fields.map(({ key, field }) => document.series(key, field, range, points)),
    },
    document.summary(),
  )
  const shown = [300.55, 650, 700.05].map(time => attitudeAt(series, time))
  expect(shown).toEqual([[5, 0, 170], undefined, [0, 0, 160]])
})

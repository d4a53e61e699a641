import { expect, test } from "vitest"
import { LogBuilder } from "../../../../test/support/LogBuilder"
import { openLogDocument } from "../../engine/LogDocument"
import { attitudeAt, loadAttitudeSeries } from "./AttitudeReplay"

test("the replay of a long flight shows the attitude of the moment, not the peak beside it", async () => {
  const flight = new LogBuilder().define(1, "ATT", "Qfff", "TimeUS,Roll,Pitch,Yaw")
  const tenMinutes = 6000
  for (let index = 0; index <= tenMinutes; index++)
    flight.add("ATT", index * 100_000, index % 10, 0, (index * 10) % 360)
  const document = openLogDocument(flight.build())
  const series = await loadAttitudeSeries(
    {
      series: async (fields, range, points) =>
        fields.map(({ key, field }) => document.series(key, field, range, points)),
    },
    document.summary(),
  )
  expect(attitudeAt(series, 300.55)).toEqual([5, 0, 170])
})

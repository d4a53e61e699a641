// What the runtime learns about board and firmware, and how it reads the list of serial ports.
import { expect, test } from "vitest"
import { linkVehicle, meetVehicle } from "../../../test/support/meetVehicle"

const UARTS = "@SYS/uarts.txt"
const report = (bytes: number) =>
  `UARTV1\nSERIAL1 UART7 TX =${bytes} RX =0 TXBD=512 RXBD=0\nSERIAL0 OTG1 TX*=1200 RX*=340 TXBD=5 RXBD=2\n`

test("reads the serial ports once, and again while somebody looks at them over USB", async () => {
  const { clock, vehicle, runtime } = await linkVehicle({ files: { [UARTS]: report(0) } })
  const file = () => runtime.getSnapshot().hardware.uartsFile
  await clock.passAsync(3000)
  expect(file()).toMatchObject({ status: "ready", mappings: [{ hardwarePort: "OTG1" }, { txActive: false }] })
  vehicle.files.set(UARTS, new TextEncoder().encode(report(77)))
  await clock.passAsync(45_000, 500)
  expect(file().rawText).toBe(report(0))

  runtime.setUartsRefreshContext({ usbConnected: true, requested: true })
  await clock.passAsync(20_000, 500)
  await clock.passAsync(1000)
  expect(file()).toMatchObject({ rawText: report(77), previousRawText: report(0) })
  runtime.setUartsRefreshContext({ usbConnected: true, requested: false })
  vehicle.files.set(UARTS, new TextEncoder().encode(report(99)))
  await clock.passAsync(45_000, 500)
  expect(file().rawText).toBe(report(77))
})

test("a vehicle without the list, and one without files", async () => {
  const without = await linkVehicle()
  await without.clock.passAsync(3000)
  expect(without.runtime.getSnapshot().hardware.uartsFile).toMatchObject({
    status: "missing",
    error: "File not found",
  })

  const { clock, vehicle, runtime } = await linkVehicle()
  vehicle.whenSaying("AUTOPILOT_VERSION", { change: fields => ({ ...fields, capabilities: 0n }) })
  await clock.passAsync(3000)
  expect(runtime.getSnapshot().hardware.uartsFile.status).toBe("unsupported")
  await expect(runtime.listRemoteDirectory("/")).rejects.toThrow(
    "This controller did not advertise MAVFTP support.",
  )
})

test("asks again for a version and a board's name that got lost", async () => {
  const { clock, vehicle, runtime } = await linkVehicle()
  const name = "MatekH743 00280030 3335510E 39363634"
  vehicle.banner = ["Frame: QUAD/PLUS", name]
  vehicle.whenSaying("AUTOPILOT_VERSION", { lose: true, times: 1 })
  vehicle.whenSaying("STATUSTEXT", { lose: true, times: 2 })
  await clock.passAsync(1100)
  const files = runtime.listRemoteDirectory("/")
  await clock.passAsync(4900)
  await expect(files).resolves.toBeInstanceOf(Array)
  const { hardware, statusTexts } = runtime.getSnapshot()
  expect(hardware.board).toMatchObject({ firmwareVersion: "4.7.0", reportedBoardName: "MatekH743" })
  expect(statusTexts.map(({ text }) => text)).toContain(
    "Failed to identify board metadata: Timed out waiting for AUTOPILOT_VERSION after 3000ms.",
  )
})

test("a board without a name is asked a few times, and its lines are listed once", async () => {
  const { clock, vehicle, runtime } = await linkVehicle()
  vehicle.banner = ["4d1219c7c4c5404aaa1f6d2a48adfda4"]
  await clock.passAsync(30_000)
  const { statusTexts } = runtime.getSnapshot()
  expect(statusTexts.filter(({ text }) => text === vehicle.banner[0])).toHaveLength(1)
})

test.each<[string, readonly [number, number, number, number], boolean]>([
  ["4.6", [4, 6, 3, 255], false],
  ["4.7", [4, 7, 0, 255], true],
])("describes a parameter as firmware %s means it", async (_name, version, hasNewMonitor) => {
  const { runtime } = await meetVehicle({ version, parameters: { BATT_MONITOR: 4 } })
  const [monitor] = runtime.getSnapshot().parameters
  expect(monitor?.definition?.options?.some(({ value }) => value === 30)).toBe(hasNewMonitor)
})

import { expect, test } from "vitest"
import { meetVehicle } from "../../test/support/meetVehicle"
import type { CommandAnswer } from "../../test/vehicle/commands"
import type { ScriptedVehicle, VehicleOptions } from "../../test/vehicle/ScriptedVehicle"

test.each<[string, (vehicle: ScriptedVehicle) => CommandAnswer, RegExp]>([
  ["vanishes without a word", vehicle => () => void vehicle.hangUp(), /^accepted$/],
  ["was built without DFU", () => 3, /ENABLE_DFU_BOOT/],
  ["has signed firmware", () => 4, /Secure \(signed\)/],
  ["stays, and says nothing", () => () => undefined, /timed out/i],
])("the request for DFU to a vehicle that %s", async (_name, answer, outcome) => {
  const { clock, vehicle, runtime } = await meetVehicle()
  vehicle.onCommand(246, answer(vehicle))
  const asked = runtime.rebootToDfu().then(() => "accepted", String)
  await clock.passAsync(3500)
  expect(await asked).toMatch(outcome)
  expect(vehicle.heard("COMMAND_LONG").find(({ command }) => command === 246)?.params).toEqual([
    42, 24, 71, 99, 0, 0, 0,
  ])
})

test("a link that had ended before accepts no request for DFU", async () => {
  const { clock, vehicle, runtime } = await meetVehicle()
  vehicle.hangUp()
  await clock.passAsync(10)
  await expect(runtime.rebootToDfu()).rejects.toThrow()
})

test("an armed vehicle is sent into no bootloader, and loses no settings", async () => {
  const { clock, vehicle, runtime } = await meetVehicle()
  vehicle.armed = true
  await clock.passAsync(1100)
  await expect(runtime.rebootToDfu()).rejects.toThrow("Disarm")
  await expect(runtime.rebootToBootloader()).rejects.toThrow("Disarm")
  await expect(runtime.resetParametersToDefaults()).rejects.toThrow("Disarm")
})

test("the bootloader is renewed with the number that MAVLink demands, and the answer may take long", async () => {
  const { clock, vehicle, runtime } = await meetVehicle()
  vehicle.onCommand(42650, params => (params[4] === 290876 ? 0 : 4))
  vehicle.whenSaying("COMMAND_ACK", { where: ({ command }) => command === 42650, delayMs: 15_000 })
  await Promise.all([runtime.flashBootloader(), clock.passAsync(16_000)])
})

const [OLD, NEW] = [Uint8Array.of(1, 2, 3), Uint8Array.of(4, 5, 6)]

test.each<[string, NonNullable<VehicleOptions["files"]>, object]>([
  [
    "both",
    { "@ROMFS/bootloader.bin": NEW, "@SYS/flash.bin": Uint8Array.of(...OLD, 9) },
    { embedded: NEW, installed: OLD },
  ],
  [
    "too little",
    { "@ROMFS/bootloader.bin": NEW, "@SYS/flash.bin": "a" },
    { embedded: NEW, installedError: expect.stringMatching("Only 1 of 3") },
  ],
  [
    "none",
    { "@SYS/flash.bin": OLD },
    { embeddedError: expect.stringMatching("does not serve @ROMFS/bootloader.bin") },
  ],
])("reads the bootloaders of a vehicle that serves %s", async (_name, files, images) => {
  const { clock, runtime } = await meetVehicle({ files })
  const [read] = await Promise.all([runtime.readBootloaderImages(), clock.passAsync(2000, 5)])
  expect(read).toEqual(images)
})

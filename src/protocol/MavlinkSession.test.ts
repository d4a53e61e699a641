import { expect, test, vi } from "vitest"
import { FakeScheduler } from "../../test/support/FakeScheduler"
import { connectInProcess } from "../../test/vehicle/inProcess"
import { ScriptedVehicle } from "../../test/vehicle/ScriptedVehicle"
import type { MavlinkMessage } from "../contracts/messages"
import { MavlinkCodec } from "./MavlinkCodec"
import { MavlinkSession, type MavlinkSessionOptions } from "./MavlinkSession"

const setupSigning: MavlinkMessage = {
  type: "SETUP_SIGNING",
  targetSystem: 1,
  targetComponent: 1,
  initialTimestamp: 5n,
  secretKey: new Uint8Array(32).fill(7),
}
const hiddenKey = new Uint8Array(32).fill(0xff)

function meet(options: MavlinkSessionOptions = {}) {
  const scheduler = new FakeScheduler()
  const vehicle = new ScriptedVehicle({ clock: scheduler, latencyMs: 0 })
  const session = new MavlinkSession(connectInProcess(vehicle), new MavlinkCodec(), undefined, {
    scheduler,
    ...options,
  })
  return { scheduler, vehicle, session }
}

test("beats once a second while the link is up", async () => {
  const { scheduler, vehicle, session } = meet()
  const beats = () => vehicle.heard("HEARTBEAT").length
  scheduler.pass(5000)
  expect(beats()).toBe(0)
  await session.connect()
  expect(beats()).toBe(1)
  scheduler.pass(3000)
  expect(beats()).toBe(4)
  expect(vehicle.heard("HEARTBEAT")[0]).toMatchObject({ type: 6, autopilot: 8, system_status: 4 })
  vehicle.hangUp()
  scheduler.pass(5000)
  expect(beats()).toBe(4)
})

test("numbers its messages, as itself or as somebody else", async () => {
  const { vehicle, session } = meet({ gcsHeartbeat: false })
  const numbers: number[] = []
  session.onSentMessage(({ header }) => numbers.push(header.sequence))
  await session.connect()
  for (let count = 0; count < 256; count++) await session.send(setupSigning)
  await session.send(setupSigning, { componentId: 25 })
  expect(numbers.at(-1)).toBe(256)
  expect(vehicle.heardFrames().at(-1)?.sender).toEqual({ system: 255, component: 25, sequence: 0 })
})

test("shows the signing key to the vehicle alone", async () => {
  const recorded: Uint8Array[] = []
  const hook = (frame: Uint8Array) => recorded.push(frame)
  const { vehicle, session } = meet({ gcsHeartbeat: false, onInboundFrame: hook, onOutboundFrame: hook })
  const seen: MavlinkMessage[] = []
  session.onMessage(({ message }) => seen.push(message))
  session.onSentMessage(({ message }) => seen.push(message))
  await session.connect()
  await session.send(setupSigning)
  vehicle.say("SETUP_SIGNING", { secret_key: new Uint8Array(32).fill(7) })
  expect(vehicle.heard("SETUP_SIGNING")).toMatchObject([{ secret_key: new Uint8Array(32).fill(7) }])
  expect(seen).toMatchObject([{ secretKey: hiddenKey }, { secretKey: hiddenKey }])
  expect(recorded).toEqual([])
})

test("records signed frames without their signature, even those that it refuses", async () => {
  const recorded: Uint8Array[] = []
  const { vehicle, session } = meet({ onInboundFrame: frame => recorded.push(frame) })
  session.setSigningConfig({ secretKey: new Uint8Array(32) })
  vehicle.signingKey = new Uint8Array(32).fill(1)
  await session.connect()
  vehicle.text("hello")
  expect(session.getSignatureRejectionCount()).toBe(1)
  const [message] = recorded.flatMap(frame => new MavlinkCodec().push(frame))
  expect(message).toMatchObject({ message: { text: "hello" }, authentication: "unsigned" })
})

test("goes on when a listener throws, and hears nothing once it is destroyed", async () => {
  const logged = vi.spyOn(console, "error").mockImplementation(() => {})
  const { scheduler, vehicle, session } = meet()
  const heard: string[] = []
  session.onMessage(() => {
    throw new Error("A screen is broken.")
  })
  session.onMessage(({ message }) => heard.push(message.type))
  await session.connect()
  vehicle.text("one")
  await session.disconnect()
  session.destroy()
  await session.connect()
  vehicle.text("two")
  expect(heard).toEqual(["STATUSTEXT"])
  expect(logged).toHaveBeenCalledOnce()
  vehicle.close()
  expect(scheduler.waiting).toBe(0)
})

test("fails a send that can't be done", async () => {
  const { session } = meet()
  await expect(session.send({ type: "AVAILABLE_MODES_MONITOR", sequence: 1 })).rejects.toThrow(
    "Unsupported MAVLink message.",
  )
  await expect(session.send(setupSigning)).rejects.toThrow("Test link is not connected.")
})

// A file client and the scripted vehicle's storage card, linked on one fake clock:
//   const { vehicle, client, finish } = await meetDisk({ "/log.bin": bytes })
//   expect(await finish(client.downloadRemoteFile("/log.bin"))).toEqual(bytes)
import { MavftpClient } from "../../src/parameters/mavftp/MavftpClient"
import { MavlinkCodec } from "../../src/protocol/MavlinkCodec"
import { MavlinkSession } from "../../src/protocol/MavlinkSession"
import { connectInProcess } from "../vehicle/inProcess"
import { ScriptedVehicle, type VehicleOptions } from "../vehicle/ScriptedVehicle"
import { FakeScheduler } from "./FakeScheduler"
import { COPTER } from "./ParameterBench"

export async function meetDisk(files: NonNullable<VehicleOptions["files"]> = {}) {
  const clock = new FakeScheduler()
  const vehicle = new ScriptedVehicle({ clock, files })
  const session = new MavlinkSession(connectInProcess(vehicle), new MavlinkCodec(), undefined, {
    scheduler: clock,
    gcsHeartbeat: false,
  })
  const client = new MavftpClient({
    scheduler: clock,
    session,
    getVehicle: () => COPTER,
    ensureSupport: async () => {},
  })
  session.onMessage(({ message }) => {
    if (message.type === "FILE_TRANSFER_PROTOCOL") client.handleFileTransferProtocol(message)
  })
  await session.connect()

  /** Lets time pass until the operation has ended, one way or the other. */
  const finish = async <T>(operation: Promise<T>): Promise<T | Error> => {
    const settled = operation.catch((error: Error) => error).then(outcome => ({ outcome }))
    for (;;) {
      const passed = clock.passAsync(10, 10).then(() => undefined)
      const ended = await Promise.race([settled, passed])
      await passed
      if (ended) return ended.outcome
    }
  }
  return { clock, vehicle, client, finish }
}

/** Loses this share of the file messages, in both directions. */
export function loseFileMessages(vehicle: ScriptedVehicle, where: () => boolean): void {
  vehicle.whenSaying("FILE_TRANSFER_PROTOCOL", { where, lose: true })
  vehicle.whenHearing("FILE_TRANSFER_PROTOCOL", { where, lose: true })
}

/** Bytes that differ from place to place, the same ones in every run. */
export const someBytes = (count: number): Uint8Array =>
  Uint8Array.from({ length: count }, (_, index) => (index * 31 + (index >> 8) * 7) & 0xff)

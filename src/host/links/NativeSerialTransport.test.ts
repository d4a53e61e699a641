import { expect, test } from "vitest"
import { PseudoTerminal } from "../../../test/support/PseudoTerminal"
import { NativeSerialTransport } from "./NativeSerialTransport"

test("a cable that is pulled while no read is waiting ends the link", async () => {
  const terminal = await PseudoTerminal.open()
  const link = new NativeSerialTransport("usb", { path: terminal.path, baudRate: 115_200 })
  await link.connect()
  terminal.close()
  // Holds the thread, so that the port is gone before its first read.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 300)
  await expect.poll(() => link.getStatus().kind, { timeout: 10_000 }).toBe("disconnected")
})

/*
 * Runs the serial transport against a pseudo-terminal, with the test holding the far end. The
 * first test pulls the cable before anything is read and expects the status to follow. The second
 * swaps in a port whose drain ends only when the test says so, which makes the queue inside send
 * visible. The third checks that received bytes reach a listener without any timer to help.
 */
import { setTimeout } from "node:timers/promises"
import { SerialPort } from "serialport"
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
  await expect.poll(() => link.getStatus().kind).toBe("disconnected")
})

test("more goes into the port only when what was before has left, and none after its end", async () => {
  const terminal = await PseudoTerminal.open()
  const heard = new Set<number>()
  terminal.onData(bytes => bytes.forEach(byte => void heard.add(byte)))
  // A terminal says at once that all has left.
  let hasLeft = () => {}
  const link = new NativeSerialTransport("radio", { path: terminal.path, baudRate: 9600 }, options => {
    const port = new SerialPort({ ...options, autoOpen: false })
    // Keeps the callback instead of calling it, so the transport believes that bytes are still
    // waiting in the port.
    port.drain = callback => (hasLeft = () => callback?.(null))
    return port
  })
  await link.connect()
  // Each send of 600 bytes passes the 512 that the port may hold, so each must drain before the
  // next is written.
  const sends = [1, 2, 3].map(byte => link.send(new Uint8Array(600).fill(byte)))
  // Expected this early, because the rejection comes during disconnect and would otherwise be
  // unhandled.
  const last = expect(sends[2]).rejects.toThrow("not connected")
  await expect.poll(() => [...heard]).toEqual([1])
  hasLeft()
  await sends[1]
  await expect.poll(() => [...heard]).toEqual([1, 2])
  // Closing ends the second drain, and the third write then finds a closed port.
  await link.disconnect()
  await last
  terminal.close()
})

test("an answer comes at once, although nothing else happens in this process", async () => {
  const terminal = await PseudoTerminal.open()
  const link = new NativeSerialTransport("usb", { path: terminal.path, baudRate: 115_200 })
  await link.connect()
  // Then the port waits for something to read. From here on a timer of ours would help it on.
  await setTimeout(100)
  const sentMs = performance.now()
  const answer = new Promise(resolve => link.onFrame(resolve))
  terminal.send(Uint8Array.of(1))
  await answer
  const waitedMs = performance.now() - sentMs
  await link.disconnect()
  terminal.close()
  expect(waitedMs).toBeLessThan(1000)
})

/*
 * Joins two channels through a hand-emptied queue to test flow control and turn-taking. Data waits
 * in the queue until `deliver()`, while the receiver's confirmations reach the sender at once.
 */
import { expect, test } from "vitest"
import { BridgeChannel } from "./BridgeChannel"

const MIB = 1024 * 1024

type Message = { readonly name: string; readonly parts: readonly Uint8Array[] }

/** A line that carries nothing until deliver() empties it. */
function connect() {
  const onTheWay: (string | Uint8Array)[] = []
  const received: Message[] = []
  const push = (data: string | Uint8Array) => void onTheWay.push(data)
  const sender = new BridgeChannel({ sendText: push, sendBytes: push }, () => undefined)
  const receiver = new BridgeChannel(
    { sendText: text => sender.receiveText(text), sendBytes: () => undefined },
    message => received.push(message as Message),
  )
  const bytesOnTheWay = () =>
    onTheWay.reduce((sum, data) => sum + (typeof data === "string" ? 0 : data.length), 0)
  const deliver = async () => {
    while (onTheWay.length > 0) {
      const data = onTheWay.shift()
      if (typeof data === "string") receiver.receiveText(data)
      else if (data) receiver.receiveBytes(data)
      // A confirmation frees a waiting piece, but the sender pushes it only in a later microtask.
      // Without this pause the loop could find the queue empty and stop too early.
      await Promise.resolve()
    }
  }
  return { sender, received, bytesOnTheWay, deliver }
}

test("a receiver that takes nothing holds the sender back, and gets everything later", async () => {
  const { sender, received, bytesOnTheWay, deliver } = connect()
  const log = new Uint8Array(3 * MIB).map((_, index) => index / 1000)
  const sent = sender.send({ name: "flight.bin", parts: [log, new Uint8Array(0)] })
  await Promise.resolve()
  // Sixteen pieces of 64 KiB fill the 1 MiB allowance, and the next one waits. With 4 bytes of
  // number each, that makes 1,048,640 bytes.
  expect(bytesOnTheWay()).toBeLessThan(2 * MIB)
  await deliver()
  await sent
  const [arrived] = received
  expect(arrived).toMatchObject({ name: "flight.bin", parts: { length: 2 } })
  // Comparing byte by byte takes the test library many seconds.
  expect(Buffer.compare(arrived?.parts[0] ?? Buffer.of(), log)).toBe(0)
})

test("a short message overtakes a long one", async () => {
  const { sender, received, deliver } = connect()
  void sender.send({ name: "flight.bin", parts: [new Uint8Array(4 * MIB)] })
  void sender.send({ name: "heartbeat", parts: [new Uint8Array(21)] })
  await deliver()
  // The heartbeat queues behind the long message's 17th piece. The first confirmation, after four
  // pieces, frees both, long before the last of the 64 pieces.
  expect(received.map(({ name }) => name)).toEqual(["heartbeat", "flight.bin"])
})

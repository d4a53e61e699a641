import { expect, test } from "vitest"
import { BridgeChannel } from "./BridgeChannel"

const MIB = 1024 * 1024

test("a receiver that takes nothing holds the sender back, and gets everything later", async () => {
  const onTheWay: (string | Uint8Array)[] = []
  const received: { name: string; parts: Uint8Array[] }[] = []
  const sender = new BridgeChannel({ sendText: push, sendBytes: push }, () => undefined)
  const receiver = new BridgeChannel(
    { sendText: text => sender.receiveText(text), sendBytes: () => undefined },
    message => received.push(message as (typeof received)[0]),
  )
  function push(data: string | Uint8Array) {
    onTheWay.push(data)
  }

  const log = new Uint8Array(3 * MIB).map((_, index) => index / 1000)
  const sent = sender.send({ name: "flight.bin", parts: [log, new Uint8Array(0)] })
  await Promise.resolve()
  const bytes = onTheWay.reduce((sum, data) => sum + (typeof data === "string" ? 0 : data.length), 0)
  expect(bytes).toBeLessThan(2 * MIB)

  while (onTheWay.length > 0) {
    const data = onTheWay.shift()
    if (typeof data === "string") receiver.receiveText(data)
    else if (data) receiver.receiveBytes(data)
    await Promise.resolve()
  }
  await sent
  const [arrived] = received
  expect(arrived).toMatchObject({ name: "flight.bin", parts: { length: 2 } })
  // Comparing byte by byte takes the test library many seconds.
  expect(Buffer.compare(arrived?.parts[0] ?? Buffer.of(), log)).toBe(0)
})

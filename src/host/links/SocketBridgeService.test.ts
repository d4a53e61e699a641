/*
 * Checks who may use a link, with a fake link table that only notes the sends and closes that
 * reach it. The second page's send must reject, while its close is ignored without an error, so
 * only the notes can prove that nothing happened.
 */
import { expect, test } from "vitest"
import { bridgeSender } from "../../../test/support/bridgeSender"
import type { NativeSocketManager } from "./NativeSocketManager"
import { socketBridgeService } from "./SocketBridgeService"

test("a link takes bytes and its end only from the page that opened it", async () => {
  const done: string[] = []
  const sockets = {
    open: async () => {},
    // The service forgets the owner after opening if the table lacks the link, and then the
    // owner's send would fail too.
    has: () => true,
    send: async (id: string, bytes: Uint8Array) => void done.push(`send ${id} ${bytes}`),
    close: async (id: string) => void done.push(`close ${id}`),
  } as unknown as NativeSocketManager
  const service = socketBridgeService(sockets)
  const [owner, stranger] = [bridgeSender(), bridgeSender()]
  await service["socket.open"]?.(owner, "link", { kind: "udp" })
  await expect(service["socket.send"]?.(stranger, "link", Uint8Array.of(1))).rejects.toThrow("Unknown native")
  await service["socket.close"]?.(stranger, "link")
  await service["socket.send"]?.(owner, "link", Uint8Array.of(2))
  expect(done).toEqual(["send link 2"])
})

// A flash over a serial port runs in the host: each piece of 128 bytes waits for its answer, and would otherwise cross
// to the page and back.
import { steadyNowMs } from "../../basics/steadyClock"
import type { BootloaderIdentity, FlashProgress, SerialFlashRequest } from "../../contracts/desktop"
import { flashViaBootloader } from "../../firmware/bootloader/flashViaBootloader"
import { SocketChannel } from "../../firmware/bootloader/SocketChannel"
import type { NativeSocketManager } from "../links/NativeSocketManager"

/** Ends at once, with the port free, when `givenUp` aborts. */
export async function flashOverNativeSerial(
  sockets: NativeSocketManager,
  { id, path, image }: SerialFlashRequest,
  progress: FlashProgress,
  givenUp: AbortSignal,
): Promise<BootloaderIdentity> {
  givenUp.throwIfAborted()
  const channel = new SocketChannel(
    {
      open: (options, listeners) => sockets.open(id, options, listeners),
      send: bytes => sockets.send(id, bytes),
      close: () => sockets.close(id),
    },
    { overlap: "Bootloader 读取重叠。", timeout: () => "Bootloader 响应超时。" },
  )
  // Not only the socket: one that is closed tells nobody, and the flash would wait out its time.
  const close = () => void channel.close()
  givenUp.addEventListener("abort", close)
  try {
    await channel.open(path)
    return await flashViaBootloader(channel, image, progress, {
      nowMs: steadyNowMs,
      codec: new TextDecoder(),
    })
  } finally {
    givenUp.removeEventListener("abort", close)
  }
}

// The vehicle's own report on its serial ports, one line a port:
//   SERIAL1 UART7 TX*=   1200 RX*=    340 TXBD=   512 RXBD=   256 RXDRP=  3
//   SERIAL0 TX=   1200 RX=    340 TXBD=   512 RXBD=   256 connected     (tcp:0:wait)
// A "*" means that the port moves its bytes by DMA. A simulated vehicle names its ports at the end of the
// line. Some ports come without counters.
import type { UartMapping } from "../contracts/vehicle"

const FULL_LINE =
  /^SERIAL(\d+)\s+(?:(\S+)\s+)?TX(\*?)\s*=\s*(\d+)\s+RX(\*?)\s*=\s*(\d+)\s+TXBD=\s*(\d+)\s+RXBD=\s*(\d+)(?:\s+RXDRP=\s*(\d+))?/i
const NAME_AT_END = /\(([^()]+)\)$/
const SHORT_LINE = /^SERIAL(\d+)\s+(\S+)/i

/** The ports in ascending order. Lines that say nothing about a port are left out. */
export function parseUartsText(text: string): readonly UartMapping[] {
  return text
    .split(/\r?\n/)
    .map(line => line.trim())
    .filter(line => line.startsWith("SERIAL"))
    .map(parseUartsLine)
    .filter(mapping => mapping !== undefined)
    .sort((a, b) => a.serialPortNumber - b.serialPortNumber)
}

export function parseUartsLine(line: string): UartMapping | undefined {
  const full = FULL_LINE.exec(line)
  if (full) {
    const [, port, name, txDma, txBytes, rxDma, rxBytes, txRate, rxRate, dropped] = full
    return {
      serialPortNumber: Number(port),
      hardwarePort: name ?? NAME_AT_END.exec(line)?.[1] ?? "",
      txActive: Number(txBytes) > 0,
      rxActive: Number(rxBytes) > 0,
      txDma: txDma === "*",
      rxDma: rxDma === "*",
      txBytes: Number(txBytes),
      rxBytes: Number(rxBytes),
      txThroughput: Number(txRate),
      rxThroughput: Number(rxRate),
      ...(dropped !== undefined && { rxDroppedBytes: Number(dropped) }),
    }
  }
  const short = SHORT_LINE.exec(line)
  if (!short) return undefined
  const [, port, hardwarePort = ""] = short
  return {
    serialPortNumber: Number(port),
    hardwarePort,
    txActive: false,
    rxActive: false,
  }
}

/*
 * Feeds parseUartsText one report that mixes full lines, a short one and lines to be dropped, then
 * compares the whole list, so order and omissions count too.
 */
import { expect, test } from "vitest"
import { parseUartsText } from "./uarts"

test("lists the serial ports in order, whatever stands around them", () => {
  // The heading and the lower-case "serial2" fall to the case-sensitive prefix filter, though the
  // patterns themselves ignore case. SERIAL3 has no name before its counters, so GPS1 comes from
  // the brackets at the end.
  const text = [
    "UARTV1",
    "SERIAL5 UART8",
    "SERIAL1 UART7 TX*=     0 RX*=    15 TXBD=     0 RXBD=    57 RXDRP=  3",
    "serial2 UART2",
    "SERIAL3 TX=     162 RX=     426 TXBD=   643 RXBD=  1691 connected     (GPS1)",
    "SERIAL0 OTG1  TX =   120 RX =   340 TXBD=   512 RXBD=   256",
  ].join("\r\n")
  const dma = { txDma: true, rxDma: true }
  const noDma = { txDma: false, rxDma: false }
  // SERIAL5 has no counters, so its DMA flags and byte counts are absent rather than false or 0.
  expect(parseUartsText(text)).toEqual([
    {
      serialPortNumber: 0,
      hardwarePort: "OTG1",
      txActive: true,
      rxActive: true,
      ...noDma,
      txBytes: 120,
      rxBytes: 340,
      txThroughput: 512,
      rxThroughput: 256,
    },
    {
      serialPortNumber: 1,
      hardwarePort: "UART7",
      txActive: false,
      rxActive: true,
      ...dma,
      txBytes: 0,
      rxBytes: 15,
      txThroughput: 0,
      rxThroughput: 57,
      rxDroppedBytes: 3,
    },
    {
      serialPortNumber: 3,
      hardwarePort: "GPS1",
      txActive: true,
      rxActive: true,
      ...noDma,
      txBytes: 162,
      rxBytes: 426,
      txThroughput: 643,
      rxThroughput: 1691,
    },
    { serialPortNumber: 5, hardwarePort: "UART8", txActive: false, rxActive: false },
  ])
})

// Batteries and speed controllers.

import { rounded } from "../../basics/numbers"
import type { MessageOf } from "../../contracts/messages"
import type { BatteryMonitorTelemetry, EscReading, LiveVerification } from "../../contracts/vehicle"
import { withSatisfiedSignals } from "./liveVerification"

/**
 * The highest value of 16 bits marks a place without a cell.
 */
const NO_CELL = 65535
const VOLTAGE_UNKNOWN = 65535
const CURRENT_UNKNOWN = -1
/** Less is noise of an input that nothing is connected to. */
const MIN_VOLTAGE_MV = 1000

/** The short form that every vehicle sends, for its first battery. */
export function withBatteryTelemetry(
  live: LiveVerification,
  status: MessageOf<"SYS_STATUS">,
  nowMs: number,
): LiveVerification {
  const { voltageBatteryMv: voltageMv, currentBatteryCa, batteryRemaining } = status
  // The unknown value needs its own check, for it would pass the limit as 65.5 V. Exactly 1000 mV
  // is still too little.
  const verified = voltageMv !== VOLTAGE_UNKNOWN && voltageMv > MIN_VOLTAGE_MV
  const currentVerified = currentBatteryCa !== CURRENT_UNKNOWN
  // While the battery is there, a message without a current keeps the last one: after 1.5 A, an
  // unknown current leaves currentA at 1.5 and sets currentVerified to false. Once the voltage is
  // gone, the old current goes too.
  const lastCurrentA = verified ? live.batteryTelemetry.currentA : undefined
  const currentA = currentVerified ? rounded(currentBatteryCa / 100, 2) : lastCurrentA
  return withSatisfiedSignals({
    ...live,
    batteryTelemetry: {
      verified,
      currentVerified,
      ...(verified && { voltageMv, voltageV: rounded(voltageMv / 1000, 2) }),
      ...(currentA !== undefined && { currentA }),
      ...(verified && isPercent(batteryRemaining) && { remainingPercent: batteryRemaining }),
      lastSeenAtMs: nowMs,
    },
  })
}

/** The full form, one message for each battery. */
export function withBatteryMonitor(
  live: LiveVerification,
  message: MessageOf<"BATTERY_STATUS">,
  nowMs: number,
): LiveVerification {
  // A 0 stays in this list as a cell without voltage. Only 65535 means that there is none.
  const cells = message.voltages.filter(mv => mv !== NO_CELL)
  // Here 0 also means absent, and the field itself may be missing.
  const furtherCells = (message.voltagesExt ?? []).filter(mv => mv !== 0 && mv !== NO_CELL)
  // 4000, 4000, 4000 and 65535 make 12000 mV. Without a first cell the voltage is unknown, not 0,
  // and the further cells are not asked.
  const voltageMv = cells.length > 0 ? sum([...cells, ...furtherCells]) : undefined
  const currentVerified = message.currentBatteryCa !== CURRENT_UNKNOWN
  // Unknown values leave their fields out, so a reader can't mistake them for a measured 0.
  const monitor: BatteryMonitorTelemetry = {
    id: message.id,
    verified: voltageMv !== undefined,
    currentVerified,
    ...(voltageMv !== undefined && { voltageMv, voltageV: voltageMv / 1000 }),
    ...(currentVerified && { currentA: message.currentBatteryCa / 100 }),
    ...(isPercent(message.batteryRemaining) && { remainingPercent: message.batteryRemaining }),
    ...(message.currentConsumedMah >= 0 && { consumedMah: message.currentConsumedMah }),
    lastSeenAtMs: nowMs,
  }
  // The former entry of this battery goes first, so each id stands once. Sorting keeps the order
  // steady, whichever battery reports next.
  const others = live.batteryMonitors.filter(({ id }) => id !== message.id)
  return { ...live, batteryMonitors: [...others, monitor].sort((a, b) => a.id - b.id) }
}

/** Controllers report in groups of four. The offset moves their numbers on a vehicle with several CAN buses. */
export function withEscTelemetry(
  live: LiveVerification,
  message: MessageOf<"ESC_TELEMETRY">,
  numberOffset: number,
  nowMs: number,
): LiveVerification {
  // Starts from the controllers known so far, as a message brings four at most and the others must
  // stay.
  const known = new Map(live.escTelemetry.escs.map(esc => [esc.escNumber, esc]))
  for (const [slot, count] of message.count.entries()) {
    // Numbers begin at 1: a group from 4, slot 2 and no offset give controller 7.
    const escNumber = message.groupStartIndex + slot + numberOffset + 1
    // A count of 0 means that this slot has not reported. A controller already listed is still
    // updated, even if its count is back at 0.
    if (count === 0 && !known.has(escNumber)) continue
    known.set(escNumber, readEsc(message, slot, escNumber, nowMs))
  }
  // A map keeps the order of arrival, and a later group may well come first.
  const escs = [...known.values()].sort((a, b) => a.escNumber - b.escNumber)
  return { ...live, escTelemetry: { everReported: true, lastSeenAtMs: nowMs, escs } }
}

function readEsc(
  message: MessageOf<"ESC_TELEMETRY">,
  slot: number,
  escNumber: number,
  nowMs: number,
): EscReading {
  // A slot missing from one of the lists reads as 0. Voltage and current come in hundredths: 1680
  // becomes 16.8 V.
  return {
    escNumber,
    lastSeenAtMs: nowMs,
    rpm: message.rpm[slot] ?? 0,
    voltageV: (message.voltageCv[slot] ?? 0) / 100,
    currentA: (message.currentCa[slot] ?? 0) / 100,
    consumedMah: message.totalCurrentMah[slot] ?? 0,
    temperatureC: message.temperatureC[slot] ?? 0,
    count: message.count[slot] ?? 0,
  }
}

function isPercent(value: number): boolean {
  // The -1 for an unknown charge falls out, while 0, an empty battery, is kept.
  return value >= 0 && value <= 100
}

function sum(values: readonly number[]): number {
  // The starting 0 lets an empty list give 0 instead of an exception.
  return values.reduce((total, value) => total + value, 0)
}

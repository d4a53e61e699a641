// Where the sensors sit on the vehicle. A vehicle doesn't list the positions of sensors that are switched off, but it
// answers by name: so the missing ones are asked for again and again while the tool is open.
import { errorText } from "../../basics/errorText"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { nearestContext } from "../../editing/vehicleFacts"
import { resolveParameterDefinition } from "../../metadata/sensorDefinitions"
import { unitSymbol } from "../../metadata/unitSymbols"
import { lookupWorkbookReference } from "../../metadata/workbook"
import type { CalibrationHost } from "./CalibrationHost"
import { detectedImus } from "./imus"

export type BiasField = {
  readonly id: string
  readonly value: number | null
  /**
   * False when the vehicle has not supplied the parameter. The field is still listed, but
   * saveBias() refuses to write it.
   */
  readonly available: boolean
  readonly unit: string
  readonly minimum: number | null
  readonly maximum: number | null
  readonly step: number | null
}

const OTHER_SENSORS = ["RNGFND1_POS", "RNGFND2_POS", "FLOW_POS", "VISO_POS"]
/**
 * Holds both namings of the antennas, since before any answer has come nobody knows which one the
 * firmware uses.
 */
const ALL_SENSORS = [
  ...["INS_POS1", "INS_POS2", "INS_POS3"],
  ...["GPS1_POS", "GPS2_POS", "GPS_POS1", "GPS_POS2"],
  ...OTHER_SENSORS,
]

const axesOf = (base: string): string[] => ["X", "Y", "Z"].map(axis => `${base}_${axis}`)

export class OffsetTool {
  readonly #host: CalibrationHost

  constructor(host: CalibrationHost) {
    this.#host = host
  }

  /**
   * Lists three axes for each detected IMU, two antennas and the four other sensors. Two IMUs give
   * 2 + 2 + 4 = 8 bases and so 24 fields. Limits come from the parameter's own definition first,
   * then from the workbook.
   */
  biasFields(vehicle: RuntimeSnapshot | undefined): BiasField[] {
    const imus = detectedImus(id => this.#host.parameter(id)).map(imu => `INS_POS${imu}`)
    const bases = [...imus, this.#antenna(1), this.#antenna(2), ...OTHER_SENSORS]
    return bases.flatMap(axesOf).map(id => {
      const entry = this.#host.entry(id)
      const limits =
        resolveParameterDefinition(id, entry?.definition) ??
        lookupWorkbookReference(id, nearestContext(vehicle))
      return {
        id,
        value: entry?.value ?? null,
        available: entry !== undefined,
        unit: unitSymbol(limits.unit || "m"),
        minimum: limits.minimum ?? null,
        maximum: limits.maximum ?? null,
        step: limits.step ?? null,
      }
    })
  }

  /** In both namings of the antennas. */
  get parameterIds(): string[] {
    // Eleven bases with three axes give 33 names, whatever has been detected so far.
    return ALL_SENSORS.flatMap(axesOf)
  }

  async saveBias(changes: Readonly<Record<string, number>>): Promise<void> {
    const host = this.#host
    host.requireIdle()
    const fields = this.biasFields(host.requireAccel())
    const items = Object.entries(changes).map(([id, value]) => ({ id, value }))
    if (items.length === 0) throw new Error("没有需要写入的修改。")
    for (const { id, value } of items)
      if (!fields.some(field => field.id === id && field.available) || !Number.isFinite(value))
        throw new Error(`安装偏移参数或数值无效：${id}`)
    // Every item is validated before the first write, so a value out of range can't leave the
    // positions half changed.
    for (const item of items) host.validate(item)
    await host.operation(async ({ write }) => {
      // Counts confirmations so that a failure can say how far it got: if the third of three
      // writes fails after two confirmations, the message reports 2, and those two stay written.
      let confirmed = 0
      await write(items, { onConfirmed: () => confirmed++ }).catch(failure => {
        throw new Error(`已确认 ${confirmed} 项；其余未完成。${errorText(failure, "")}`)
      })
      host.update({ note: "安装偏移已写入并回读确认，请重新检查传感器状态。" })
    })
  }

  /** Firmware 4.6 renamed GPS_POS1 to GPS1_POS. */
  #antenna(gps: number): string {
    const [newer, older] = [`GPS${gps}_POS`, `GPS_POS${gps}`]
    // One axis with an entry is enough to settle the naming. If both namings answer, the newer
    // wins; if neither does, the newer is listed with its fields unavailable.
    return [newer, older].find(base => axesOf(base).some(id => this.#host.entry(id))) ?? newer
  }
}

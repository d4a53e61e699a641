// Verified writes that belong to the calibration of airspeed and battery current.
import type { ParameterApi, ParameterWriteOptions, ParameterWriteResult } from "../../contracts/parameters"
import type { RuntimeSnapshot } from "../../contracts/vehicle"

/** As typed by the user. An absent or empty text leaves the parameter alone. */
export type BatteryCurrentDrafts = { readonly BATT_AMP_OFFSET?: string; readonly BATT_AMP_PERVLT?: string }

export class CalibrationParameters {
  readonly #parameters: ParameterApi
  readonly #getSnapshot: () => RuntimeSnapshot

  constructor(parameters: ParameterApi, getSnapshot: () => RuntimeSnapshot) {
    this.#parameters = parameters
    this.#getSnapshot = getSnapshot
  }

  async enableAirspeedAutoCalibration(options?: ParameterWriteOptions): Promise<ParameterWriteResult> {
    const { vehicle, parameters } = this.#getSnapshot()
    const sensorType = parameters.find(entry => entry.id === "ARSPD_TYPE")?.value ?? 0
    if (vehicle?.vehicle !== "ArduPlane" || Math.round(sensorType) <= 0)
      throw new Error("Airspeed ratio calibration requires an ArduPlane airspeed sensor.")
    return this.#parameters.setParameter("ARSPD_AUTOCAL", 1, options)
  }

  async applyBatteryCurrentDrafts(
    drafts: BatteryCurrentDrafts,
    options?: ParameterWriteOptions,
  ): Promise<void> {
    const offset = Number.parseFloat(drafts.BATT_AMP_OFFSET ?? "")
    if (Number.isFinite(offset)) await this.#parameters.setParameter("BATT_AMP_OFFSET", offset, options)
    const perVolt = Number.parseFloat(drafts.BATT_AMP_PERVLT ?? "")
    if (Number.isFinite(perVolt) && perVolt > 0)
      await this.#parameters.setParameter("BATT_AMP_PERVLT", perVolt, options)
  }
}

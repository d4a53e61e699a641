// The noise analysis that comes with a spectrum, and what the user does with it: edit the recommended values,
// export them, or write them to the connected vehicle. Edits belong to one result, and go with it.
import { errorText } from "../../../basics/errorText"
import { sameItems } from "../../../basics/records"
import type { SpectrumReply } from "../../../contracts/logReview"
import type { AmplitudeScale, NoiseAnalysis, ProcessorClass } from "../../../contracts/spectrum"
import type { TuningSnapshot } from "../../../contracts/tuning"
import { parseValueText } from "../../../parameters/values"
import type { Markup, Modal, ScreenEvents } from "../../../ui/kit"
import { analysisJson } from "../analysis/pieces"
import type { NoiseChoices } from "../LogReviewController"
import type { ReviewFrame } from "../ReviewTab"
import { paintNoiseChart, withEditedValues } from "./editedNoise"
import { askToWrite, stageFilterWrite, vehicleName } from "./filterWrite"
import { renderNoiseCard, type WriteState } from "./noiseCard"
import {
  checkRecommendations,
  type FilterValues,
  noiseParameterFile,
  readiness,
  validateEditedValues,
} from "./noiseRules"

const MOST_SOURCES = 12

export class NoisePanel {
  readonly #frame: ReviewFrame
  readonly #recompute: () => Promise<void>
  /** As typed. */
  readonly #edits = new Map<string, string>()
  #result: SpectrumReply | undefined
  /** With the curves of the last values that passed their checks. */
  #shown: NoiseAnalysis | undefined
  #mcu: ProcessorClass | "" = ""
  #sources = ""
  #outdated = false
  #refusal = ""
  #revealsRefusal = false
  #nothingToWrite = false
  #dialog: Modal | undefined
  #stopFollowing: (() => void) | undefined
  #paintedFrom: readonly unknown[] = []

  /** `recompute` asks for the spectrum again, with this panel's choices. */
  constructor(frame: ReviewFrame, recompute: () => Promise<void>) {
    this.#frame = frame
    this.#recompute = recompute
    frame.review.subscribe(() => this.#takeResult())
    this.#takeResult()
  }

  get choices(): NoiseChoices {
    const sources = parseValueText(this.#sources)
    if (this.#sources.trim() && !(Number.isInteger(sources) && sources >= 1 && sources <= MOST_SOURCES))
      throw new Error(`Multi-Source 源数量须为 1–${MOST_SOURCES} 的整数。`)
    return { ...(this.#mcu && { mcu: this.#mcu }), ...(sources && { sources }) }
  }

  readonly on: ScreenEvents = {
    "change #lr-noise-mcu": ({ value }) => {
      this.#mcu = value as ProcessorClass | ""
      this.#run(this.#recompute)
    },
    "input #lr-noise-sources": ({ value = "" }) => {
      this.#sources = value
      this.#outdated = true
    },
    "change #lr-noise-sources": () => this.#run(this.#recompute),
    "click #noise-recompute": () => this.#run(this.#recompute),
    "change [data-noise-param]": ({ dataset, value = "" }) =>
      this.#run(() => this.#edit(dataset.noiseParam ?? "", value)),
    "click #noise-image": () => this.#run(() => this.#frame.exportCanvasPng("lr-noise-canvas")),
    "click #noise-json": () => this.#run(() => this.#exportJson()),
    "click #noise-param": () =>
      this.#run(() => this.#frame.saveText("-noise.param", noiseParameterFile(this.#validValues()))),
    "click #noise-write": () => this.#run(() => this.#review()),
  }

  /** Another log has other motors, and perhaps another board. */
  reset(): void {
    this.#mcu = ""
    this.#sources = ""
  }

  /** The controller speaks with every message of the vehicle; the page is drawn only when the card would differ. */
  mount(): void {
    let told = ""
    this.#stopFollowing ??= this.#frame.vehicle?.tuning.subscribe(() => {
      const now = this.#writeState()
      // A yes must not reach whoever answers after the vehicle has fallen silent.
      if (!now?.ready) this.#dialog?.close()
      const state = JSON.stringify(now)
      if (state !== told) this.#frame.redraw()
      told = state
    })
  }

  unmount(): void {
    this.#stopFollowing?.()
    this.#stopFollowing = undefined
    this.#dialog?.close()
    this.#paintedFrom = []
  }

  draw(): Markup {
    const { summary } = this.#frame.review.getSnapshot()
    return renderNoiseCard({
      noise: this.#shown,
      recommendations:
        summary && this.#shown ? checkRecommendations(this.#shown.recommendations, summary) : [],
      edits: this.#edits,
      mcu: this.#mcu,
      sources: this.#sources,
      outdated: this.#outdated,
      refusal: this.#refusal,
      write: this.#writeState(),
    })
  }

  drawn(root: HTMLElement, scale: AmplitudeScale, anew: boolean): void {
    if (this.#revealsRefusal)
      root.querySelector("#lr-noise-refusal, #lr-noise-status")?.scrollIntoView({ block: "nearest" })
    this.#revealsRefusal = false
    const canvas = root.querySelector<HTMLCanvasElement>("#lr-noise-canvas")
    const source = [canvas, canvas?.clientWidth, this.#shown, scale]
    if (!canvas || !this.#result || !this.#shown?.usable || (!anew && sameItems(source, this.#paintedFrom)))
      return
    this.#paintedFrom = source
    paintNoiseChart(canvas, this.#result, this.#shown, scale)
  }

  #takeResult(): void {
    const { fft } = this.#frame.review.getSnapshot()
    if (fft === this.#result) return
    this.#result = fft
    this.#shown = fft?.noise
    this.#edits.clear()
    this.#outdated = false
    this.#refusal = ""
    this.#nothingToWrite = false
    this.#dialog?.close()
  }

  /** The page's status line is far above this card, so the card tells a refusal as well. */
  #run(action: () => Promise<void> | void): void {
    void this.#frame.runWithStatus(async () => {
      this.#refusal = ""
      this.#nothingToWrite = false
      try {
        await action()
      } catch (error) {
        this.#refusal = errorText(error, String(error))
        this.#revealsRefusal = true
        throw error
      }
    })
  }

  #values(): FilterValues {
    return new Map(
      this.#result?.noise.recommendations.map(({ id, value }) => {
        const typed = this.#edits.get(id)
        return [id, typed === undefined ? value : parseValueText(typed)]
      }),
    )
  }

  #validValues(): FilterValues {
    const values = this.#values()
    validateEditedValues(this.#result?.noise, values, this.#frame.review.getSnapshot().summary, this.choices)
    return values
  }

  #editedNoise(values: FilterValues): NoiseAnalysis | undefined {
    const result = this.#result
    return result?.noise.usable ? withEditedValues(result, result.noise, values) : result?.noise
  }

  #edit(id: string, text: string): void {
    if (!this.#values().has(id)) return
    this.#edits.set(id, text)
    this.#shown = this.#editedNoise(this.#validValues())
    const warnings = this.#shown?.usable ? this.#shown.prediction.warnings : []
    if (warnings.length) this.#frame.showPageError(warnings.join("；"))
  }

  #exportJson(): void {
    const values = this.#values()
    this.#frame.saveText(
      "-noise.json",
      analysisJson({ analysis: this.#editedNoise(values), edited: Object.fromEntries(values) }),
    )
  }

  #review(): void {
    const { vehicle, review } = this.#frame
    this.#dialog?.close()
    if (!vehicle) return
    const write = stageFilterWrite(vehicle, () => ({ values: this.#validValues(), choices: this.choices }))
    this.#nothingToWrite = !write
    this.#dialog = write && askToWrite(write, review.getSnapshot().fileName, action => this.#run(action))
  }

  #writeState(): WriteState | undefined {
    const snapshot = this.#frame.vehicle?.tuning.getSnapshot()
    if (snapshot?.blocked) this.#nothingToWrite = false
    return (
      snapshot && {
        ready: !snapshot.blocked && !snapshot.busy,
        ...writeLine(snapshot, this.#nothingToWrite, readiness(this.#shown)),
      }
    )
  }
}

/** `ready`: what the analysis itself allows. */
function writeLine(
  snapshot: TuningSnapshot,
  nothingToWrite: boolean,
  ready: string,
): Omit<WriteState, "ready"> {
  const { error, notice, rebootRequired, blocked, drafts } = snapshot
  if (error) return { text: error, tone: "trouble" }
  const news = notice || (nothingToWrite && "飞控上的参数已与这些值一致，无需写入。")
  if (!news) return { text: blocked || `已连接 ${vehicleName(snapshot)} · ${ready}`, tone: "plain" }
  return {
    text: `${news}${rebootRequired ? " 部分参数需要重启飞控后生效。" : ""}`,
    tone: drafts.every(({ status }) => status === "confirmed") ? "accent" : "pending",
  }
}

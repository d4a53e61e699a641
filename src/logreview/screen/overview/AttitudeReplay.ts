// The attitude at the cursor: a dial, three numbers and a model in space. It paints into a part of the page that
// the renderer leaves alone.
import { Turns } from "../../../basics/Turns"
import type { LogSeries, OpenedLog } from "../../../contracts/logReview"
import { drawCorvaneAttitude } from "../../../ui/attitudeDial"
import { formatDecimal3 } from "../../../ui/charts/numbers"
import { html } from "../../../ui/kit"
import type { QuadModelView } from "../../../ui/quadModel/QuadModelView"
import { LONGEST_SILENCE_S } from "../../engine/timeSpan"
import type { LogReviewController } from "../LogReviewController"

type Attitude = readonly [roll: number, pitch: number, yaw: number]

const ANGLES = ["Roll", "Pitch", "Yaw"]
/**
 * At ten a second, enough for more than an hour. A series that is thinned out keeps the peaks of every stretch, and
 * a peak is not the attitude of the moment.
 */
const MOST_ATTITUDES = 50_000

export const ATTITUDE_AREA = html`
  <div id="lr-attitude" data-island data-empty>
    <canvas role="img" aria-label="姿态回放"></canvas>
    <div class="lr-model" role="img" aria-label="日志三维姿态"></div>
    <p class="lr-angles"></p>
    <p class="lr-no-attitude"></p>
  </div>`

const attitudeGroup = (log: Pick<OpenedLog, "groups"> | undefined) =>
  log?.groups.find(
    ({ name, fields }) =>
      name === "ATT" && ANGLES.every(angle => fields.some(field => field.name === angle && field.numeric)),
  )

/** Roll, pitch and yaw over the whole log. Nothing when one of them is missing. */
export async function loadAttitudeSeries(
  review: Pick<LogReviewController, "series">,
  log: Pick<OpenedLog, "groups" | "duration">,
): Promise<readonly LogSeries[]> {
  const group = attitudeGroup(log)
  if (!group) return []
  return review.series(
    ANGLES.map(field => ({ key: group.key, field })),
    { start: 0, end: log.duration },
    MOST_ATTITUDES,
  )
}

/** Nothing while the log pauses, as it does on the ground between two flights. */
export function attitudeAt(series: readonly LogSeries[], time: number): Attitude | undefined {
  const [roll, pitch, yaw] = series.map(({ points }) => {
    const [pointTime = 0, angle] = points.findLast(([at]) => at <= time) ?? []
    return time - pointTime < LONGEST_SILENCE_S ? angle : undefined
  })
  return roll === undefined || pitch === undefined || yaw === undefined ? undefined : [roll, pitch, yaw]
}

export class AttitudeReplay {
  readonly #turns = new Turns()
  #slot: HTMLElement | undefined
  #model: QuadModelView | undefined
  #attitude: Attitude | undefined

  paint(root: HTMLElement, log: OpenedLog | undefined, series: readonly LogSeries[], time: number): void {
    const area = root.querySelector("#lr-attitude")
    const angles = area?.querySelector(".lr-angles")
    const slot = area?.querySelector<HTMLElement>(".lr-model")
    const nothing = area?.querySelector(".lr-no-attitude")
    if (!area || !angles || !slot || !nothing) return
    const attitude = attitudeAt(series, time)
    this.#attitude = attitude
    // The dial first: it measures its canvas, which after a change of text would lay the page out once more.
    if (attitude) drawCorvaneAttitude(area.querySelector("canvas"), ...attitude)
    area.toggleAttribute("data-empty", !attitude)
    angles.textContent =
      attitude?.map((angle, index) => `${ANGLES[index]} ${formatDecimal3(angle)}°`).join(" · ") ?? ""
    if (!attitude) {
      // A log that has attitudes shows none before its first, while they load, and where loading has failed.
      nothing.textContent = attitudeGroup(log) ? "此时刻暂无可显示的姿态" : "日志中没有 ATT 姿态数据"
      return
    }
    if (slot === this.#slot) this.#model?.updateAttitude(...attitude)
    else void this.#buildModel(slot)
  }

  /** Gives the graphics memory back. The next painting builds the model anew. */
  dispose(): void {
    this.#turns.begin()
    this.#model?.dispose()
    this.#model = undefined
    this.#slot = undefined
  }

  async #buildModel(slot: HTMLElement): Promise<void> {
    this.dispose()
    this.#slot = slot
    const isCurrent = this.#turns.join()
    try {
      const { createQuadModelView } = await import("../../../ui/quadModel/QuadModelView")
      if (!isCurrent()) return
      this.#model = createQuadModelView(slot)
      if (this.#attitude) this.#model.updateAttitude(...this.#attitude)
    } catch {
      slot.textContent = "此设备无法创建 WebGL 三维模型"
    }
  }
}

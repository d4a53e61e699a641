// What the controls of the plan's card do: transfers, files, and the way from the fields to the editor.
import type { DownloadEnd } from "../../../ui/download"
import { corvanePatchHTML, html, openFormDialog, type ScreenActions, takeChosenFile } from "../../../ui/kit"
import type { PanelHost } from "../PanelHost"
import { FENCE, type ItemField, MISSION, type Place, type Plan } from "../plan/missionItems"
import { exportFence, exportPlan, importFence, importPlan, MAX_FILE_LENGTH } from "../plan/planFiles"
import type { PlanEditor } from "./PlanEditor"
import { planRows } from "./planCard"
import { readSpot, spotFields } from "./spotFields"

export type PlanPanelPorts = {
  readonly editor: PlanEditor
  readonly map: { readonly centre: () => Place; readonly panTo: (place: Place) => void }
  readonly saveFile: (name: string, text: string) => Promise<DownloadEnd>
  /** A question that has nothing to do with the vehicle. */
  readonly ask: (question: string) => Promise<boolean>
}

export class PlanPanel {
  readonly #host: PanelHost
  readonly #ports: PlanPanelPorts
  readonly #editor: PlanEditor
  #drawn: { readonly list: Element; readonly plan: Plan; readonly selected: number } | undefined

  readonly actions: ScreenActions = {
    "change #plan-kind": ({ value }) => this.#editor.chooseKind(Number(value) === FENCE ? FENCE : MISSION),
    "click #plan-download": () => this.#transfer("download", "读取将替换当前规划，继续？"),
    "click #plan-upload": () => {
      this.#editor.refuseUnsaved()
      return this.#transfer("upload", "确认将当前草稿覆盖写入飞控，并回读校验？")
    },
    "click #plan-clear": () =>
      this.#transfer("clear", `确认清空飞控上的${this.#editor.view.kind === FENCE ? "围栏" : "任务"}？`),
    "change #plan-import": chooser => this.#import(takeChosenFile(chooser)),
    "click #plan-export": () => this.#export(),
    "click #plan-new": async () => (await this.#ports.ask("清空当前规划？")) && this.#editor.store([]),
    "input #plan-altitude": ({ value = "" }) => this.#editor.setOptions({ defaultAltitude: value }),
    "click #plan-pick": () => {
      this.#editor.chooseKind(MISSION)
      this.#editor.chooseTool("add")
    },
    "click #plan-add": () => this.#addTypedWaypoint(),
    "click #plan-list [data-row]": ({ dataset }) => this.#editor.select(Number(dataset.row)),
    "input .item-editor [data-field]": ({ dataset, value = "" }) =>
      this.#editor.type(dataset.field as ItemField, value),
    "click #item-save": () => this.#editor.saveTyped(),
    "click [data-move]": ({ dataset }) => this.#editor.moveSelected(Number(dataset.move)),
    "click #item-delete": () => this.#editor.deleteSelected(),
  }

  constructor(host: PanelHost, ports: PlanPanelPorts) {
    this.#host = host
    this.#ports = ports
    this.#editor = ports.editor
  }

  leave(): void {
    this.#drawn = undefined
  }

  /** The list may have a thousand rows: it is drawn when the plan changes, and a new selection touches two. */
  drawList(root: HTMLElement): void {
    const list = root.querySelector("#plan-list")
    const { plan, kind, selected } = this.#editor.view
    const before = this.#drawn?.list === list ? this.#drawn : undefined
    if (!list || (before?.plan === plan && before.selected === selected)) return
    if (before?.plan !== plan) corvanePatchHTML(list, planRows(plan, kind))
    markRow(list.querySelector("[aria-current=true]"), false)
    const row = list.querySelector<HTMLElement>(`[data-row="${selected}"]`)
    markRow(row, true)
    if (row) scrollInside(list, row)
    this.#drawn = { list, plan, selected }
  }

  #transfer(name: "download" | "upload" | "clear", question: string): Promise<void> {
    const { kind } = this.#editor.view
    const { planner } = this.#host
    const note = name === "upload" ? planner.noteOnDistance(kind) : ""
    return this.#host.confirmThen(`${question}${note}`, () => planner[name](kind))
  }

  async #export(): Promise<void> {
    this.#editor.refuseUnsaved()
    const { plan, kind } = this.#editor.view
    const [name, text] =
      kind === FENCE ? ["fence.json", exportFence(plan)] : ["mission.waypoints", exportPlan(plan)]
    if ((await this.#ports.saveFile(name, text)) !== "not saved") this.#host.planner.keepPlan(plan)
  }

  async #import(file: File | undefined): Promise<void> {
    if (!file) return
    if (file.size > MAX_FILE_LENGTH) throw new Error("文件不能超过 2 MB。")
    const { kind } = this.#editor.view
    const left = this.#host.left()
    const text = await file.text()
    if (left.aborted) return
    this.#editor.store(kind === FENCE ? importFence(text) : importPlan(text), kind)
    this.#host.planner.keepPlan(this.#editor.view.plan)
  }

  #addTypedWaypoint(): Promise<void> {
    const { map } = this.#ports
    const { lat, lon } = map.centre()
    const first = { lat: lat.toFixed(7), lon: lon.toFixed(7), alt: this.#editor.view.defaultAltitude }
    return openFormDialog({
      title: "手动添加航点",
      confirmLabel: "添加航点",
      className: "planner-dialog",
      signal: this.#host.left(),
      body: html`
        <p class="caption">初始坐标为当前地图中心；高度相对 Home。请核对后添加。</p>
        <div class="side-by-side">${spotFields(first, "相对高度 m")}</div>`,
      read: form => {
        const spot = readSpot(form, "请输入有效的经纬度和高度。")
        this.#editor.addWaypoint(spot)
        map.panTo(spot)
      },
    })
  }
}

/** The Tab key stops at the selected row alone. */
function markRow(row: Element | null, isSelected: boolean): void {
  row?.setAttribute("aria-current", String(isSelected))
  row?.setAttribute("tabindex", isSelected ? "0" : "-1")
}

/** Unlike scrollIntoView, this leaves the panel around the list where it is. */
function scrollInside(list: Element, row: HTMLElement): void {
  const lowest = row.offsetTop + row.offsetHeight - list.clientHeight
  list.scrollTop = Math.min(row.offsetTop, Math.max(list.scrollTop, lowest))
}

// All parts on one page, for development: `npx vite`, then /gallery.html. The values are samples.
import { drawCorvaneAttitude } from "../attitudeDial"
import {
  askText,
  bitMenu,
  button,
  card,
  changeList,
  channelBar,
  checkBox,
  chip,
  createScreen,
  dataTable,
  dialogs,
  dock,
  emptyState,
  fieldRow,
  fieldRows,
  fileChooser,
  foldCard,
  html,
  type Markup,
  notice,
  pagedTable,
  pageHead,
  parameterRow,
  progress,
  radioGroup,
  reading,
  selectField,
  slider,
  switchBox,
  tabs,
  textField,
  wizardSteps,
} from "../kit"

import { POSE_NAMES, posePicture } from "../posePicture"

const PAGES = [
  { id: "settings", label: "设置" },
  { id: "editing", label: "修改" },
  { id: "data", label: "数据" },
  { id: "messages", label: "提示" },
  { id: "instruments", label: "仪表" },
  { id: "closed", label: "不可用", disabled: true },
]

const SOURCES = [
  { value: 0, label: "禁用 · 0" },
  { value: 3, label: "模拟电压 · 3" },
  { value: 4, label: "模拟电压与电流 · 4" },
  { value: 8, label: "DroneCAN 电池信息 · 8", disabled: true },
]

let page = "settings"
let tablePage = 0
let multiplier = "11.06"

export const gallery = createScreen({
  follow: [],
  draw: () => html`
    ${pageHead("组件", "PAGE KIT", "", [
      chip("1 个已启用 / 2 个监测器", "accent"),
      button("撤销全部"),
      button("统一写入", { look: "primary", id: "ask" }),
    ])}
    ${tabs("组件分组", PAGES, page)}
    ${SECTIONS[page]?.()}`,
  drawn: root => void showInstruments(root),
  on: {
    "click [data-tab]": tab => {
      page = tab.dataset.tab ?? page
      gallery.redraw()
    },
    "input #multiplier": field => {
      multiplier = field.value ?? ""
      gallery.redraw()
    },
    "click [data-page]": ({ dataset }) => {
      tablePage = Number(dataset.page)
      gallery.redraw()
    },
    "click #prompt": () => void askText({ title: "新建文件夹", label: "名称" }),
    "click #ask": () => {
      dialogs.confirm("即将写入 2 项预修改：\nATC_RAT_RLL_P: 0.135 → 0.165\nATC_RAT_RLL_D: 0.0036 → 0.004", {
        title: "统一写入参数",
        confirmLabel: "写入并回读",
      })
    },
  },
})

const SECTIONS: Readonly<Record<string, () => Markup>> = { settings, editing, data, messages, instruments }

function editing(): Markup {
  const bits = { options: SOURCES, bitmask: true }
  return html`
    ${card(
      { title: "参数控件", icon: "sliders" },
      fieldRows(
        parameterRow({
          id: "BATT_LOW_VOLT",
          title: "数值",
          value: Math.fround(10.1),
          meta: { unit: "V" },
          help: "说明。",
        }),
        parameterRow({
          id: "BATT_MONITOR",
          title: "选项",
          value: 99,
          meta: { options: SOURCES },
          state: "pending",
        }),
        parameterRow({ id: "BATT_OPTIONS", title: "位掩码", value: 1033, meta: bits }),
        parameterRow({ id: "FENCE_ENABLE", title: "开关", value: 1, kind: "switch" }),
      ),
    )}
    <div class="columns">
      ${card(
        { title: "助手", icon: "radio" },
        html`<div class="stack">
          ${wizardSteps(["准备", "采集", "核对"], 1)}
          ${channelBar(1620, { label: "CH 1", marks: [1500] })} ${channelBar(undefined, { label: "CH 2" })}
          ${slider({ value: 10, min: 0, max: 100, text: "10 %", "aria-label": "油门" })}
          ${radioGroup("来源", "source", SOURCES, { value: 3 })}
          ${changeList([{ id: "ATC_RAT_RLL_P", title: "横滚 P", before: Math.fround(0.135), value: 0.165 }])}
          <div class="actions">${fileChooser("选择文件", { id: "file" })} ${button("输入名称", { id: "prompt" })}</div>
        </div>`,
      )}
      ${card(
        { title: "分页表格", icon: "list", className: "flush" },
        pagedTable(POSE_NAMES, {
          name: "poses",
          label: "姿态",
          columns: [{ title: "名称", kind: "code" }],
          page: tablePage,
          size: 4,
          row: name => ({ key: name, cells: [name] }),
        }),
      )}
    </div>
    ${dock({ reboot: "部分参数需重启飞控后生效。", blocked: "飞控已解锁，请先上锁。", note: "已写入并回读确认 2 项。" })}`
}

function instruments(): Markup {
  return html`
  <div class="columns">
    ${card({ title: "姿态仪表" }, html`<canvas id="dial" style="width:330px" data-island></canvas>`)}
    ${card({ title: "四旋翼" }, html`<div id="model" style="height:300px" data-island></div>`)}
  </div>`
}

async function showInstruments(root: HTMLElement): Promise<void> {
  drawCorvaneAttitude(root.querySelector<HTMLCanvasElement>("#dial"), 12, 5, 142)
  const container = root.querySelector<HTMLElement>("#model:empty")
  if (!container) return
  const { createQuadModelView } = await import("../quadModel/QuadModelView")
  createQuadModelView(container).updateAttitude(12, 5, 30)
}

function settings(): Markup {
  const changed = multiplier !== "11.06"
  return html`
    ${notice("数据来源或引脚已更改，请重启飞控并重新读取参数。", { tone: "warning" })}
    ${foldCard(
      { key: "battery-1", title: "电池监测器 1", code: "BATT_", open: true, aside: chip("已启用", "accent") },
      fieldRows(
        fieldRow(
          { label: "数据来源", code: "BATT_MONITOR", for: "monitor", help: "电压和电流从哪里来。" },
          selectField(SOURCES, { id: "monitor", value: 4 }),
        ),
        fieldRow(
          { label: "电池容量", code: "BATT_CAPACITY", for: "capacity" },
          textField({ id: "capacity", value: 5200, unit: "mAh" }),
        ),
        fieldRow(
          {
            label: "电压系数",
            code: "BATT_VOLT_MULT",
            for: "multiplier",
            state: changed ? "pending" : undefined,
            note: changed && "当前值 11.06",
          },
          textField({ id: "multiplier", value: multiplier }),
        ),
        fieldRow(
          {
            label: "电流系数",
            code: "BATT_AMP_PERVLT",
            for: "amps",
            state: "invalid",
            note: "BATT_AMP_PERVLT：请输入数字。",
          },
          textField({ id: "amps", value: "4o", unit: "A/V", "aria-invalid": "true" }),
        ),
        fieldRow(
          { label: "选项", code: "BATT_OPTIONS", for: "options" },
          bitMenu("options", [
            { bit: 0, label: "忽略 DroneCAN 荷电状态", set: true },
            { bit: 1, label: "使用电压补偿", set: false },
            { bit: 6, label: "上报静息电压", set: true },
          ]),
        ),
        fieldRow(
          { label: "允许解锁电压", code: "BATT_ARM_VOLT", for: "arm" },
          textField({ id: "arm", value: "14.4", unit: "V", disabled: true }),
        ),
      ),
    )}
    ${foldCard({ key: "battery-2", title: "电池监测器 2", code: "BATT2_", aside: chip("已禁用") }, "…")}
    ${card(
      { title: "按钮与开关", icon: "sliders" },
      html`<div class="actions">
        ${button("连接飞控", { icon: "plug" })} ${button("取消连接", { look: "pending" })}
        ${button("断开连接", { look: "warning" })} ${button("连接设置 ↗", { look: "bare" })}
        ${button("不可用", { disabled: true })} ${button("", { icon: "reload", "aria-label": "重新读取" })}
        ${checkBox("仅预修改")} ${checkBox("跳过机体专属数据", { checked: true })}
        ${switchBox("专家模式", { checked: true })} ${switchBox("跟随背景")} ${switchBox("不可用", { disabled: true })}
      </div>`,
    )}`
}

function data(): Markup {
  return html`
    ${card(
      { title: "实时电池", icon: "battery", aside: "各监测器独立读数" },
      html`<div class="readings">
        ${reading("电压", "15.86", { unit: "V" })} ${reading("电流", "0.42", { unit: "A" })}
        ${reading("剩余", "—", { unit: "%", state: "stale" })}
        ${reading("已用容量", "1143", { unit: "mAh", source: "BATTERY_STATUS" })}
      </div>`,
    )}
    ${card(
      { title: "机载日志", icon: "folder", aside: "3 个文件", className: "flush" },
      dataTable(
        "机载日志",
        [{ title: "名称", kind: "code", width: "40%" }, { title: "时间" }, { title: "大小", kind: "number" }],
        [
          { key: "1", cells: ["00000041.BIN", "2026-12-24 15:02", "10.6 MB"] },
          {
            key: "2",
            cells: ["00000042.BIN", "2026-12-24 15:31", "8.2 MB"],
            more: { "aria-selected": "true" },
          },
          { key: "3", cells: ["00000043.BIN", "—", "0.4 MB"] },
        ],
      ),
    )}
    ${card(
      { title: "下载", icon: "download", foot: html`<div class="actions">${button("取消")}</div>` },
      progress(42, { label: "日志下载进度", text: "4.5 / 10.6 MB · 42%" }),
      progress(undefined, { label: "参数包读取进度", text: "已收 15.0 KiB" }),
    )}
    ${card({ title: "日志", icon: "chart" }, emptyState("还没有打开日志", { icon: "folder", text: "打开一个 .bin 或 .log 文件，最大 512 MiB。", actions: button("打开日志", { icon: "folder" }) }))}`
}

function messages(): Markup {
  return html`
    ${notice("正在等待飞控应答。可在右上方取消连接。", { tone: "pending", title: "正在建立连接" })}
    ${notice("遥测已停止。重新连接并确认飞控身份后恢复显示。", { title: "连接意外断开" })}
    ${notice("已写入并回读确认 2 项。", { tone: "accent" })}
    ${notice("电压低于允许解锁电压。", { tone: "warning", actions: button("查看") })}
    ${notice("飞控没有回读 BATT_MONITOR，请检查连接后重试。", { tone: "trouble", title: "写入失败" })}
    <div class="actions">
      ${chip("未收录")} ${chip("已启用", "accent")} ${chip("等待回读", "pending")} ${chip("已过期", "warning")}
      ${chip("异常", "trouble")}
    </div>
    ${card({ title: "姿态", icon: "gyro" }, html`<div class="readings">${POSE_NAMES.map(name => html`<figure>${posePicture(name)}<figcaption class="caption">${name}</figcaption></figure>`)}</div>`)}`
}

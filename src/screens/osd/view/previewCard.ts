// The picture: the screen's grid with a button for each element that is switched on.
import { attributes, type Content, html, type Markup, notice, switchBox, tabs } from "../../../ui/kit"
import { elementLabel, isMspOnly } from "../elements"
import type { OsdElementLayout, OsdScreenLayout } from "../osdFields"
import { renderOsdElementPreview } from "../preview/elementPreview"
import { glyphCanvas } from "./glyphPainter"
import { isEditable, isOutside, type ShownScreen } from "./shownScreen"

export function previewCard(
  shown: ShownScreen,
  screens: readonly OsdScreenLayout[],
  selected: string,
): Markup {
  const { cols, rows, hd } = shown.grid
  const enabled = shown.elements.filter(element => element.enabled.value === 1)
  const isDrawn = ({ id }: OsdElementLayout) => shown.profile.backend === "external" || !isMspOnly(id)
  const inside = enabled.filter(element => isDrawn(element) && !isOutside(element, shown.grid))
  const outside = enabled.filter(element => isOutside(element, shown.grid)).map(({ id }) => elementLabel(id))
  const { caption, tooltip } = describeOsdPreviewFont(shown)
  return html`
    <section class="card osd-preview" id="osd-preview">
      <header class="card-head">${screenTabs(shown, screens)} ${screenSwitch(shown)}</header>
      <div class="card-body stack" id="osd-screen" role="tabpanel" aria-labelledby="tab-${shown.number}">
        <div class="osd-canvas" role="group" aria-label="OSD 布局示意，数值为样例" data-hd="${String(hd)}" data-cols="${cols}" style="--cols:${cols};--rows:${rows}">
          <span class="osd-watermark">布局示意 · 非实时画面</span>
          ${inside.map(element => renderOsdGlyphButton(shown, element, element.id === selected))}
        </div>
        <p class="osd-caption">
          <span>${cols} × ${rows}</span> <span title="${tooltip}">${caption}</span> <span>${enabled.length} 项启用</span>
        </p>
        ${outside.length > 0 && notice(`当前预览范围外：${outside.join("、")}。保留原坐标。`, { tone: "warning" })}
      </div>
    </section>`
}

function screenTabs({ number }: ShownScreen, screens: readonly OsdScreenLayout[]): Markup {
  const numbers = screens.length > 0 ? screens.map(screen => screen.number) : [number]
  const entries = numbers.map(screen => ({ id: String(screen), label: `页面 ${screen}` }))
  return tabs("OSD 页面", entries, String(number), "osd-screen")
}

function screenSwitch(shown: ShownScreen): Markup {
  const id = `OSD${shown.number}_ENABLE`
  const field = shown.field(id)
  return html`<div class="card-aside"${attributes({ "data-state": field?.dirty && "pending" })}>${switchBox(
    `页面 ${shown.number}`,
    {
      "data-param": id,
      "aria-label": `启用页面 ${shown.number}`,
      checked: shown.isEnabled,
      disabled: !isEditable(shown, field),
    },
  )}</div>`
}

function renderOsdGlyphButton(
  shown: ShownScreen,
  { id, x, y }: OsdElementLayout,
  isSelected: boolean,
): Content {
  const preview = renderOsdElementPreview(id, shown.profile, shown.field("OSD_UNITS")?.value)
  const { cells, left, top, width, height } = preview
  if (!x || !y || cells.length === 0) return undefined
  const name = elementLabel(id)
  const button = {
    "data-row": id,
    "aria-label": `${name}，X ${x.value}，Y ${y.value}；方向键移动`,
    "aria-pressed": String(isSelected),
    title: `${name} · ${x.value}, ${y.value}`,
    style: `--x:${x.value};--y:${y.value};--left:${left};--top:${top};--width:${width};--height:${height}`,
    disabled: shown.locked || !x.meta || !y.meta,
  }
  // The pointer takes hold of the cells only, so that what lies between the side bars can still be reached.
  const handles = cells.map(cell => html`<i style="grid-area:${cell.y - top + 1}/${cell.x - left + 1}"></i>`)
  return html`<button type="button" class="osd-glyph"${attributes(button)}>${glyphCanvas(preview, shown.profile.atlas)}${handles}</button>`
}

function describeOsdPreviewFont({ number, profile, field }: ShownScreen): {
  caption: string
  tooltip: string
} {
  const { backend, family, label, referenceOnly, remoteFont } = profile
  if (backend === "bitmap") {
    const font = referenceOnly ? "本地未收录，使用 Clarity 回退示意" : label
    return {
      caption: referenceOnly ? `${label} · 回退示意` : label,
      tooltip: `OSD_FONT ${field("OSD_FONT")?.value ?? 0}：${font}。使用内置示意字库；飞控 SD 卡自定义字体不在本地预览范围。`,
    }
  }
  const name = family === "ardupilot" ? "ArduPilot" : label
  const tooltip =
    backend === "displayport"
      ? `MSP DisplayPort：${name} 字符映射；图传字体槽 ${remoteFont}（OSD${number}_FONT）。预览使用示意字库，实际字形由图传/眼镜内的字库决定，OSD_FONT 不参与。`
      : "MSP 遥测画面由外部设备绘制，使用官方 Betaflight 字库编码，字形为内置示意。"
  return { caption: `${name} · 图传字库示意`, tooltip }
}

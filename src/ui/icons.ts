// The line icons of the whole interface, under names that say what they stand for. To add one, import its
// drawing and give it a row.
import activity from "lucide-static/icons/activity.svg?raw"
import arrowRight from "lucide-static/icons/arrow-right.svg?raw"
import battery from "lucide-static/icons/battery-medium.svg?raw"
import book from "lucide-static/icons/book-open.svg?raw"
import chart from "lucide-static/icons/chart-line.svg?raw"
import check from "lucide-static/icons/check.svg?raw"
import chevronDown from "lucide-static/icons/chevron-down.svg?raw"
import compass from "lucide-static/icons/compass.svg?raw"
import chip from "lucide-static/icons/cpu.svg?raw"
import download from "lucide-static/icons/download.svg?raw"
import fan from "lucide-static/icons/fan.svg?raw"
import fingerprint from "lucide-static/icons/fingerprint-pattern.svg?raw"
import folder from "lucide-static/icons/folder.svg?raw"
import gauge from "lucide-static/icons/gauge.svg?raw"
import picture from "lucide-static/icons/image.svg?raw"
import info from "lucide-static/icons/info.svg?raw"
import grid from "lucide-static/icons/layout-grid.svg?raw"
import list from "lucide-static/icons/list.svg?raw"
import lock from "lucide-static/icons/lock.svg?raw"
import map from "lucide-static/icons/map.svg?raw"
import message from "lucide-static/icons/message-square.svg?raw"
import axis from "lucide-static/icons/move-3d.svg?raw"
import network from "lucide-static/icons/network.svg?raw"
import palette from "lucide-static/icons/palette.svg?raw"
import pause from "lucide-static/icons/pause.svg?raw"
import play from "lucide-static/icons/play.svg?raw"
import plug from "lucide-static/icons/plug.svg?raw"
import plus from "lucide-static/icons/plus.svg?raw"
import radio from "lucide-static/icons/radio.svg?raw"
import reload from "lucide-static/icons/refresh-cw.svg?raw"
import rotate from "lucide-static/icons/rotate-3d.svg?raw"
import satellite from "lucide-static/icons/satellite.svg?raw"
import save from "lucide-static/icons/save.svg?raw"
import search from "lucide-static/icons/search.svg?raw"
import shield from "lucide-static/icons/shield.svg?raw"
import sliders from "lucide-static/icons/sliders-horizontal.svg?raw"
import stop from "lucide-static/icons/square.svg?raw"
import terminal from "lucide-static/icons/terminal.svg?raw"
import thermometer from "lucide-static/icons/thermometer.svg?raw"
import trash from "lucide-static/icons/trash-2.svg?raw"
import warning from "lucide-static/icons/triangle-alert.svg?raw"
import undo from "lucide-static/icons/undo-2.svg?raw"
import upload from "lucide-static/icons/upload.svg?raw"
import video from "lucide-static/icons/video.svg?raw"
import waves from "lucide-static/icons/waves.svg?raw"
import close from "lucide-static/icons/x.svg?raw"
import power from "lucide-static/icons/zap.svg?raw"
import { type Markup, trustedMarkup } from "./html"

const DRAWINGS = {
  accel: axis,
  activity,
  arrow: arrowRight,
  battery,
  book,
  chart,
  check,
  chip,
  close,
  compass,
  down: chevronDown,
  download,
  feedback: message,
  fingerprint,
  flow: waves,
  folder,
  gauge,
  gyro: rotate,
  info,
  list,
  lock,
  map,
  motor: fan,
  network,
  overview: grid,
  palette,
  pause,
  picture,
  play,
  plug,
  plus,
  power,
  radio,
  reload,
  satellite,
  save,
  search,
  shield,
  sliders,
  stop,
  terminal,
  thermo: thermometer,
  trash,
  undo,
  upload,
  video,
  warning,
} as const

export type IconName = keyof typeof DRAWINGS

const ICONS = new Map<string, Markup>(
  Object.entries(DRAWINGS).map(([name, drawing]) => [name, trustedMarkup(inline(drawing))]),
)

/** A name without a drawing gives the sliders. */
export function icon(name: IconName): Markup {
  return ICONS.get(name) ?? ICONS.get("sliders") ?? trustedMarkup("")
}

/** Drawn in the text colour of its place, and hidden from screen readers: the words beside it say it all. */
function inline(drawing: string): string {
  const shapes = drawing.slice(
    drawing.indexOf(">", drawing.indexOf("<svg")) + 1,
    drawing.lastIndexOf("</svg>"),
  )
  return `<svg class="icon" viewBox="0 0 24 24" aria-hidden="true">${shapes.replace(/\s+/g, " ").trim()}</svg>`
}

// Each element has a canvas with one pixel for each pixel of the font; the style sheet scales it as a whole. A glyph
// cut from a scaled picture would show an edge of its neighbour at some sizes.
import { html, type Markup } from "../../../ui/kit"
import betaflight from "../fonts/betaflight.png?no-inline"
import font0 from "../fonts/font0.png?no-inline"
import font1 from "../fonts/font1.png?no-inline"
import font2 from "../fonts/font2.png?no-inline"
import font3 from "../fonts/font3.png?no-inline"
import font4 from "../fonts/font4.png?no-inline"
import inav from "../fonts/inav.png?no-inline"
import type { OsdElementPreview } from "../preview/elementPreview"
import type { OsdAtlas } from "../preview/fontProfile"

/** Files of their own, small as they are: a font is fetched when it is first painted, not with the script. */
const OSD_ATLAS_IMAGES: Readonly<Record<OsdAtlas, string>> = {
  font0,
  font1,
  font2,
  font3,
  font4,
  betaflight,
  inav,
}
const ATLAS_COLUMNS = 16
const CELL_WIDTH = 12
const CELL_HEIGHT = 18

type Painting = readonly [atlas: OsdAtlas, cells: readonly (readonly [x: number, y: number, glyph: number])[]]

const images = new Map<OsdAtlas, HTMLImageElement>()
const painted = new WeakMap<HTMLCanvasElement, string>()

/** Empty until `paintGlyphs` has seen it. */
export function glyphCanvas({ cells, left, top, width, height }: OsdElementPreview, atlas: OsdAtlas): Markup {
  const painting: Painting = [atlas, cells.map(({ x, y, glyph }) => [x - left, y - top, glyph])]
  return html`<canvas width="${width * CELL_WIDTH}" height="${height * CELL_HEIGHT}" data-painting="${JSON.stringify(painting)}"></canvas>`
}

export function paintGlyphs(root: HTMLElement): void {
  for (const canvas of root.querySelectorAll<HTMLCanvasElement>("canvas[data-painting]")) paint(canvas)
}

function paint(canvas: HTMLCanvasElement): void {
  const { painting = "" } = canvas.dataset
  if (painted.get(canvas) === painting) return
  const [atlas, cells]: Painting = JSON.parse(painting)
  const image = imageOf(atlas)
  const context = canvas.getContext("2d")
  if (!image.complete || image.naturalWidth === 0 || !context) {
    image.addEventListener("load", () => paint(canvas), { once: true })
    return
  }
  painted.set(canvas, painting)
  context.clearRect(0, 0, canvas.width, canvas.height)
  const cell = (column: number, row: number) =>
    [column * CELL_WIDTH, row * CELL_HEIGHT, CELL_WIDTH, CELL_HEIGHT] as const
  for (const [x, y, glyph] of cells)
    context.drawImage(image, ...cell(glyph % ATLAS_COLUMNS, Math.floor(glyph / ATLAS_COLUMNS)), ...cell(x, y))
}

function imageOf(atlas: OsdAtlas): HTMLImageElement {
  const image = images.get(atlas) ?? Object.assign(new Image(), { src: OSD_ATLAS_IMAGES[atlas] })
  images.set(atlas, image)
  return image
}

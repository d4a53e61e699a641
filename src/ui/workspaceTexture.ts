// The fine grain behind every page. It is computed once at start-up, the same on every machine, and the style
// sheet lays it as tiles.

export const TILE_SIZE = 384
const SEED = 20261006

/** Grey levels around 9, row by row. */
export function textureLevels(count = TILE_SIZE * TILE_SIZE): Uint8Array {
  let state = SEED
  const random = () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return state / 2 ** 32
  }
  // Plain loops, here and below: the start waits for them.
  const levels = new Uint8Array(count)
  for (let index = 0; index < count; index++) {
    levels[index] = Math.round(9 + (random() + random() + random() - 1.5) * 5)
  }
  return levels
}

export function paintWorkspaceTexture(root = document.documentElement): void {
  const canvas = document.createElement("canvas")
  canvas.width = canvas.height = TILE_SIZE
  const pen = canvas.getContext("2d")
  if (!pen) return
  const pixels = pen.createImageData(TILE_SIZE, TILE_SIZE)
  const { data } = pixels
  const levels = textureLevels()
  for (let index = 0; index < levels.length; index++) {
    const level = levels[index] ?? 0
    data[index * 4] = data[index * 4 + 1] = level
    data[index * 4 + 2] = Math.max(0, level - 1)
    data[index * 4 + 3] = 255
  }
  pen.putImageData(pixels, 0, 0)
  root.style.setProperty("--workspace-texture", `url("${canvas.toDataURL("image/png")}")`)
}

// Where a popup goes, in window coordinates. Plain numbers in, plain numbers out.

type Box = {
  readonly left: number
  readonly top: number
  readonly bottom: number
  readonly width: number
}

type Size = { readonly width: number; readonly height: number }

/** The popup stays this far inside the window. */
type WindowSize = Size & { readonly edge: number }

/** Just below its anchor, moved as far as it takes to stay inside the window. */
export function placeBeside(anchor: Box, popup: Size, inside: WindowSize): { left: number; top: number } {
  const { edge } = inside
  return {
    left: Math.max(edge, Math.min(anchor.left, inside.width - popup.width - edge)),
    top: Math.max(edge, Math.min(anchor.bottom + 6, inside.height - popup.height - edge)),
  }
}

export type ListPlacement = {
  readonly left: number
  readonly width: number
  readonly maxHeight: number
  readonly opensDown: boolean
}

const LIST_MIN_WIDTH = 340
const LIST_COMFORTABLE_HEIGHT = 360

/** A list that folds out of a select: downwards, unless there is little room below and more above. */
export function placeList(select: Box, inside: WindowSize): ListPlacement {
  const { edge } = inside
  const width = Math.min(Math.max(select.width, LIST_MIN_WIDTH), inside.width - 2 * edge)
  const below = inside.height - select.bottom - edge
  const above = select.top - edge
  const opensDown = below >= Math.min(LIST_COMFORTABLE_HEIGHT, above)
  return {
    left: Math.max(edge, Math.min(select.left, inside.width - width - edge)),
    width,
    maxHeight: Math.min(400, Math.max(100, opensDown ? below : above)),
    opensDown,
  }
}

export function listTop(select: Box, popupHeight: number, opensDown: boolean, edge: number): number {
  return Math.max(edge, opensDown ? select.bottom + 4 : select.top - popupHeight - 4)
}

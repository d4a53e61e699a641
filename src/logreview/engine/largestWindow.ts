// The window length that a stream allows: a power of two, and 1024 when there are samples enough.
const USUAL_WINDOW = 1024

export function largestWindow(longestSegment: number): number {
  return Math.min(USUAL_WINDOW, 2 ** Math.floor(Math.log2(longestSegment)))
}

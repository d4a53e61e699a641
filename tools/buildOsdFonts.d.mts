/** Rows of 192 pixels, each behind one spare byte: 0 is transparent, 1 black, 2 white. */
export function drawOsdFonts(): ReadonlyMap<string, Uint8Array>

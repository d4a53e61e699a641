// Reads a picture file: an address under which the page can show it, and the colour that most of it has.
import { dominantColour } from "./colours"

export type Picture = { readonly url: string; readonly dominant?: string }

/** Large pictures are measured on a small copy. */
const MEASURED_PX = 96

export async function decodeBackgroundPicture(file: Blob): Promise<Picture> {
  const url = URL.createObjectURL(file)
  try {
    const image = new Image()
    image.src = url
    await image.decode()
    if (image.naturalWidth === 0 || image.naturalHeight === 0) throw new Error("The picture is empty.")
    const dominant = measure(image)
    return dominant ? { url, dominant } : { url }
  } catch (error) {
    URL.revokeObjectURL(url)
    throw error
  }
}

function measure(image: HTMLImageElement): string | undefined {
  const { naturalWidth, naturalHeight } = image
  const scale = Math.min(1, MEASURED_PX / Math.max(naturalWidth, naturalHeight))
  const width = Math.max(1, Math.round(naturalWidth * scale))
  const height = Math.max(1, Math.round(naturalHeight * scale))
  const surface = new OffscreenCanvas(width, height).getContext("2d")
  if (!surface) return undefined
  surface.drawImage(image, 0, 0, width, height)
  return dominantColour(surface.getImageData(0, 0, width, height).data)
}

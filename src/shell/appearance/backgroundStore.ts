// Keeps the user's background picture, as the file that was chosen.
import { inObjectStore } from "../../ui/pageDatabase"

const IMAGES = { database: "corvane-ui-appearance", store: "images" }
const KEY = "background"

export type BackgroundStore = {
  readonly read: () => Promise<File | Blob | undefined>
  readonly write: (picture: File) => Promise<void>
  readonly remove: () => Promise<void>
}

export const backgroundStore: BackgroundStore = {
  async read() {
    const stored = await inObjectStore(IMAGES, "readonly", images => images.get(KEY))
    // Anything under the key that is not a Blob, a missing value included, counts as no picture. A
    // File passes, since File extends Blob.
    return stored instanceof Blob ? stored : undefined
  },
  async write(picture) {
    // With one fixed key, put replaces the earlier picture, so there is at most one.
    await inObjectStore(IMAGES, "readwrite", images => images.put(picture, KEY))
  },
  async remove() {
    await inObjectStore(IMAGES, "readwrite", images => images.delete(KEY))
  },
}

// Keeps the user's background picture, as the file that was chosen.

const DATABASE = "corvane-ui-appearance"
const STORE = "images"
const KEY = "background"

export type BackgroundStore = {
  readonly read: () => Promise<File | Blob | undefined>
  readonly write: (picture: File) => Promise<void>
  readonly remove: () => Promise<void>
}

export const backgroundStore: BackgroundStore = {
  async read() {
    const stored = await inStore("readonly", images => images.get(KEY))
    return stored instanceof Blob ? stored : undefined
  },
  async write(picture) {
    await inStore("readwrite", images => images.put(picture, KEY))
  },
  async remove() {
    await inStore("readwrite", images => images.delete(KEY))
  },
}

async function inStore(
  mode: IDBTransactionMode,
  act: (images: IDBObjectStore) => IDBRequest,
): Promise<unknown> {
  const database = await open()
  try {
    return await new Promise((resolve, reject) => {
      const transaction = database.transaction(STORE, mode)
      const request = act(transaction.objectStore(STORE))
      transaction.oncomplete = () => resolve(request.result)
      transaction.onabort = () => reject(transaction.error)
      transaction.onerror = () => reject(transaction.error)
    })
  } finally {
    database.close()
  }
}

function open(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(DATABASE, 1)
    request.onupgradeneeded = () => request.result.createObjectStore(STORE)
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
    request.onblocked = () => reject(new Error("Another window holds the picture database."))
  })
}

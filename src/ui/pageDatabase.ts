// The page's databases, for what is too large for pageStorage.ts. Each has one store, and is open only for the
// time of one transaction.

export type ObjectStorePlace = {
  readonly database: string
  readonly store: string
  /** The field that tells the records apart. Without one, each is put under a key of its own. */
  readonly keyPath?: string
  /** The failure's words when another window holds the database. */
  readonly blockedText?: string
}

/** Gives the result of the request that `act` returns, once all that it began is done. */
export async function inObjectStore<Result>(
  place: ObjectStorePlace,
  mode: IDBTransactionMode,
  act: (store: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  const database = await open(place)
  try {
    return await new Promise((resolve, reject) => {
      const transaction = database.transaction(place.store, mode)
      const request = act(transaction.objectStore(place.store))
      transaction.oncomplete = () => resolve(request.result)
      // A request that fails aborts its transaction, which has its error only then.
      transaction.onabort = () => reject(transaction.error ?? new Error("保存已中止。"))
    })
  } finally {
    database.close()
  }
}

function open({ database, store, keyPath, blockedText }: ObjectStorePlace): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(database, 1)
    request.onupgradeneeded = () => request.result.createObjectStore(store, { keyPath: keyPath ?? null })
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
    request.onblocked = () =>
      reject(new Error(blockedText ?? `Another window holds the database ${database}.`))
  })
}

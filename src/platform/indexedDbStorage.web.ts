// A browser database for files, which are too large for local storage, and for encrypted secrets and their key.
type StoreName = 'keys' | 'secrets' | 'files'

let opening: Promise<IDBDatabase> | null = null

function openDatabase(): Promise<IDBDatabase> {
  opening ??= new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open('tarn', 1)
    request.onupgradeneeded = () => {
      for (const name of ['keys', 'secrets', 'files']) request.result.createObjectStore(name)
    }
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
    request.onblocked = () => reject(new Error('The browser database is in use by an older page.'))
  }).catch(error => {
    opening = null
    throw error
  })
  return opening
}

async function beginTransaction(storeName: StoreName, mode: IDBTransactionMode): Promise<IDBTransaction> {
  const database = openDatabase()
  try {
    return (await database).transaction(storeName, mode)
  } catch {
    // Browsers on phones may have closed the database while the page was suspended. Open it again.
    if (opening === database) opening = null
    return (await openDatabase()).transaction(storeName, mode)
  }
}

async function runTransaction<T>(
  storeName: StoreName,
  mode: IDBTransactionMode,
  createRequest: (store: IDBObjectStore) => IDBRequest<T>,
) {
  const transaction = await beginTransaction(storeName, mode)
  return new Promise<T>((resolve, reject) => {
    const request = createRequest(transaction.objectStore(storeName))
    // A write is complete only when the whole transaction is on the disk.
    transaction.oncomplete = () => resolve(request.result)
    transaction.onabort = () => reject(transaction.error)
    transaction.onerror = () => reject(transaction.error)
  })
}

export const indexedDbStorage = {
  get: (storeName: StoreName, key: string): Promise<unknown> =>
    runTransaction(storeName, 'readonly', store => store.get(key)),
  put: (storeName: StoreName, key: string, value: unknown) =>
    runTransaction(storeName, 'readwrite', store => store.put(value, key)),
  remove: (storeName: StoreName, key: string) =>
    runTransaction(storeName, 'readwrite', store => store.delete(key)),
  keys: (storeName: StoreName): Promise<IDBValidKey[]> =>
    runTransaction(storeName, 'readonly', store => store.getAllKeys()),
}

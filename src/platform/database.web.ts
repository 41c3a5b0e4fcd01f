// One small browser database for what the key-value store is too small or too open for.
type Shelf = 'keys' | 'secrets' | 'files'

let opening: Promise<IDBDatabase> | null = null

function open(): Promise<IDBDatabase> {
  // Calls share this promise, so simultaneous first calls open the database only once.
  opening ??= new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open('tarn', 1)
    request.onupgradeneeded = () => {
      // Runs only while the browser has no version 1 of the database, so another store here also
      // needs a higher version number.
      for (const shelf of ['keys', 'secrets', 'files']) request.result.createObjectStore(shelf)
    }
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
    request.onblocked = () => reject(new Error('The browser database is in use by an older page.'))
  }).catch(error => {
    // Forgets the failed attempt, so that the next call opens the database again instead of
    // getting the same rejection.
    opening = null
    throw error
  })
  return opening
}

async function run<T>(shelf: Shelf, mode: IDBTransactionMode, act: (store: IDBObjectStore) => IDBRequest<T>) {
  const database = await open()
  return new Promise<T>((resolve, reject) => {
    // Created only after the wait for the database, because IndexedDB commits a transaction by
    // itself once it has no pending requests.
    const transaction = database.transaction(shelf, mode)
    const request = act(transaction.objectStore(shelf))
    // A write counts only once the transaction is on disk.
    transaction.oncomplete = () => resolve(request.result)
    // A commit can also fail after its request succeeded, for example when the disk quota is
    // exceeded.
    transaction.onabort = () => reject(transaction.error)
    transaction.onerror = () => reject(transaction.error)
  })
}

export const database = {
  // Resolves to undefined if the key doesn't exist.
  get: (shelf: Shelf, key: string): Promise<unknown> => run(shelf, 'readonly', store => store.get(key)),
  put: (shelf: Shelf, key: string, value: unknown) => run(shelf, 'readwrite', store => store.put(value, key)),
  remove: (shelf: Shelf, key: string) => run(shelf, 'readwrite', store => store.delete(key)),
  keys: (shelf: Shelf): Promise<IDBValidKey[]> => run(shelf, 'readonly', store => store.getAllKeys()),
}

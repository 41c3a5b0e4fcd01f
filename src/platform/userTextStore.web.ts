// Stores the texts in IndexedDB. Local storage is smaller, and writes to the disk with a delay, so the last texts could
// be lost.
import { createMemoryStore, type KeyValueStore } from './store.web'
import type { BrowserWindowRegistry, CrossWindowTextStorage, TextChangesByKey } from './userTextStore'

export type { BrowserWindowRegistry, CrossWindowTextStorage, TextChangesByKey }

const DATABASE_NAME = 'tarn-words'
const OBJECT_STORE = 'words'
const UNFINISHED_WRITES_KEY = 'tarn-words.left'
/**
 * This entry in local storage is set while the database is known to be empty. It can be read synchronously, unlike the
 * database.
 */
const EMPTY_KEY = 'tarn-words.empty'

interface OpenedDatabase {
  database: IDBDatabase
  keys: IDBValidKey[]
  texts: unknown[]
}

interface FrameWait {
  promise: Promise<void>
  finish: () => void
}

class IndexedDbStorage implements CrossWindowTextStorage {
  readonly initialTexts: Promise<TextChangesByKey>
  loadedTexts: TextChangesByKey | null = null
  readonly unfinishedWrites = readUnfinishedWrites()
  private readonly channel = new BroadcastChannel(DATABASE_NAME)
  private database: Promise<IDBDatabase>
  /** The content of the database after the last completed transaction of this window. */
  private storedTexts: TextChangesByKey = new Map()
  /** Shared by all transactions that are waiting for the next frame. */
  private frameWait: FrameWait | null = null

  /** `openedDatabase` also contains the texts. The page starts to read them before the app is loaded. */
  constructor(openedDatabase: Promise<OpenedDatabase>) {
    this.database = openedDatabase.then(({ database }) => database)
    this.database.catch(() => {})
    this.initialTexts = openedDatabase.then(({ keys, texts }) => {
      this.loadedTexts = toTextMap(keys, texts)
      this.storedTexts = this.loadedTexts
      setKnownEmpty(keys.length === 0)
      return this.loadedTexts
    })
    this.initialTexts.catch(() => {})
    // Continue immediately when the page is hidden or closed, because its timers may never run.
    document.addEventListener(
      'visibilitychange',
      () => document.visibilityState === 'hidden' && this.frameWait?.finish(),
    )
    window.addEventListener('pagehide', () => this.frameWait?.finish())
  }

  async read(): Promise<TextChangesByKey> {
    let getTexts = (): TextChangesByKey => new Map()
    await this.runTransaction('readonly', (objectStore, commit) => {
      const [keys, texts] = [objectStore.getAllKeys(), objectStore.getAll()]
      getTexts = () => toTextMap(keys.result, texts.result)
      commit()
    })
    this.storedTexts = getTexts()
    return this.storedTexts
  }

  async write(
    ownChanges: TextChangesByKey,
    mergeWithStored: (theirs: TextChangesByKey) => TextChangesByKey,
    canWait: boolean,
  ): Promise<void> {
    const keys = [...ownChanges.keys()]
    let writtenTexts: TextChangesByKey = new Map()
    let countRequest: IDBRequest<number> | undefined
    await this.runTransaction('readwrite', (objectStore, commit) => {
      setKnownEmpty(false)
      const put = (changes: TextChangesByKey) => {
        writtenTexts = changes
        for (const [key, text] of changes)
          text === null ? objectStore.delete(key) : objectStore.put(text, key)
        countRequest = objectStore.count()
        commit()
      }
      // Notify the other windows before the write, because this window may be closed afterwards. Their next read waits
      // until this transaction is complete.
      this.channel.postMessage(null)
      if (document.visibilityState === 'hidden' && !canWait) return put(ownChanges)
      const texts = keys.map(key => objectStore.get(key))
      const last = texts.at(-1)
      if (last) last.onsuccess = () => put(mergeWithStored(toTextMap(keys, texts.map(resultOf))))
    })
    this.storedTexts = new Map([...this.storedTexts, ...writtenTexts])
    setKnownEmpty(countRequest?.result === 0)
    this.channel.postMessage(null)
  }

  onOtherWindowWrite(listener: () => void): void {
    this.channel.onmessage = listener
    // This window may have missed messages before it was listening, or while it was suspended. So call the listener in
    // both cases. If the database couldn't be opened at the start, this reads the texts again.
    this.initialTexts.then(listener, listener)
    document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && listener())
  }

  /**
   * This runs before the next frame. If the browser ends the page right after the user has pressed "Send", this is the
   * only copy of the message.
   */
  saveUnfinishedWrites(text: string): void {
    try {
      if (text) sessionStorage.setItem(UNFINISHED_WRITES_KEY, text)
      else sessionStorage.removeItem(UNFINISHED_WRITES_KEY)
    } catch {
      // Ignore the failure. The texts are then only safe when the database has been written.
    }
  }

  /**
   * Resolves when the changes are on the disk. `work` must call `commit` after its last request, so that nothing is
   * lost if the page is closed at this time.
   */
  private async runTransaction(
    mode: IDBTransactionMode,
    work: (objectStore: IDBObjectStore, commit: () => void) => void,
  ): Promise<void> {
    const transaction = await this.beginTransaction(mode)
    return new Promise((resolve, reject) => {
      transaction.oncomplete = () => resolve()
      transaction.onabort = () => reject(transaction.error)
      work(transaction.objectStore(OBJECT_STORE), () => transaction.commit?.())
    })
  }

  /**
   * Resolves after the next frame, because a transaction would delay the appearance of a message that was just sent.
   * This uses a timer, because browsers paint the result of a touch before they run timers.
   */
  private afterFrame(): Promise<void> {
    const wait = this.frameWait ?? this.startFrameWait()
    if (document.visibilityState === 'hidden') wait.finish()
    return wait.promise
  }

  private startFrameWait(): FrameWait {
    let finish = () => {}
    const promise = new Promise<void>(resolve => {
      finish = resolve
    })
    const wait = { promise, finish }
    this.frameWait = wait
    setTimeout(finish)
    promise.then(() => {
      if (this.frameWait === wait) this.frameWait = null
    })
    return wait
  }

  private async beginTransaction(mode: IDBTransactionMode): Promise<IDBTransaction> {
    await this.afterFrame()
    const startTransaction = (database: IDBDatabase) => database.transaction(OBJECT_STORE, mode)
    const { database } = this
    try {
      return startTransaction(await database)
    } catch {
      // Browsers on phones may have closed the database while the page was suspended. Open it again.
      if (this.database === database) this.database = this.reopenDatabase()
      return startTransaction(await this.database)
    }
  }

  /**
   * If the browser has deleted the database, creates it again with the texts that this window knows. Otherwise, they
   * would count as deleted by another window.
   */
  private reopenDatabase(version?: number): Promise<IDBDatabase> {
    return new Promise((resolve, reject) => {
      const opening = indexedDB.open(DATABASE_NAME, version)
      opening.onupgradeneeded = () => {
        const objectStore = opening.result.createObjectStore(OBJECT_STORE)
        for (const [key, text] of this.storedTexts) if (text !== null) objectStore.put(text, key)
      }
      opening.onsuccess = () => {
        const database = opening.result
        if (database.objectStoreNames.contains(OBJECT_STORE)) return resolve(database)
        // An earlier version of the app has created the database without its object store. Only an upgrade can add it.
        database.close()
        resolve(this.reopenDatabase(database.version + 1))
      }
      opening.onerror = () => reject(opening.error)
    })
  }
}

/**
 * Remembers whether the database is empty. If another window writes at the same time, this can be wrong, and the texts
 * appear shortly after the first frame.
 */
function setKnownEmpty(isEmpty: boolean): void {
  try {
    if (isEmpty) localStorage.setItem(EMPTY_KEY, 'yes')
    else localStorage.removeItem(EMPTY_KEY)
  } catch {
    // Ignore the failure. The first frame then waits for the database.
  }
}

function isKnownEmpty(): boolean {
  try {
    return localStorage.getItem(EMPTY_KEY) !== null
  } catch {
    return false
  }
}

function readUnfinishedWrites(): string {
  try {
    return sessionStorage.getItem(UNFINISHED_WRITES_KEY) ?? ''
  } catch {
    return ''
  }
}

const resultOf = ({ result }: IDBRequest<unknown>) => result

const toTextMap = (keys: readonly unknown[], texts: readonly unknown[]): TextChangesByKey =>
  new Map(
    keys.map((key, index) => {
      const text = texts[index]
      return [String(key), typeof text === 'string' ? text : null]
    }),
  )

/** Each window holds a lock with its name until it is closed. This doesn't work on plain HTTP. */
function createBrowserWindowRegistry(): BrowserWindowRegistry {
  const own = `${Date.now()}.${Math.random()}`
  const lockName = (name: string) => `${DATABASE_NAME}.window.${name}`
  const { locks } = navigator
  locks?.request(lockName(own), () => new Promise(() => {})).catch(() => {})
  return {
    own,
    // Without locks, another window may take over a message at once. It first checks whether the message has arrived.
    whenClosed: async name => void (await locks?.request(lockName(name), () => {})),
    async isAlone() {
      const heldLocks = (await locks?.query())?.held
      return (
        heldLocks !== undefined &&
        !heldLocks.some(({ name = '' }) => name.startsWith(lockName('')) && name !== lockName(own))
      )
    },
  }
}

/** Set by `public/index.html`, which starts to read the texts before the app is loaded. Not set in tests. */
const { tarnWords } = globalThis as { tarnWords?: Promise<OpenedDatabase> }

export const crossWindowTextStorage: CrossWindowTextStorage | null = tarnWords
  ? new IndexedDbStorage(tarnWords)
  : null
/** Only used in tests, where `crossWindowTextStorage` is null. */
export const unsentTextStore: KeyValueStore = createMemoryStore()
export const browserWindowRegistry: BrowserWindowRegistry = crossWindowTextStorage
  ? createBrowserWindowRegistry()
  : { own: '', whenClosed: async () => {}, isAlone: async () => true }
export const whenUnsentTextsLoaded: Promise<unknown> = Promise.resolve(crossWindowTextStorage?.initialTexts)
/** The first frame waits for this. Undefined if nothing is stored. */
export const whenStoredDraftsLoaded: Promise<unknown> | undefined = isKnownEmpty()
  ? undefined
  : whenUnsentTextsLoaded.catch(() => {})

// The browser's twin. Its database outlives a killed browser, where local storage is written late, and has room for
// far more.
import { createMemoryStore, type KeyValueStore } from './store.web'
import type { BrowserWindowTracker, CrossWindowTextStorage, StoredTextChanges } from './userTextStore'

export type {
  BrowserWindowTracker as BrowserWindows,
  CrossWindowTextStorage as SharedStorage,
  StoredTextChanges as TextChanges,
}

const DATABASE_NAME = 'tarn-words'
const OBJECT_STORE = 'words'
const UNFINISHED_WRITES_KEY = 'tarn-words.left'
/** Stands where it can be read at once while the shelf is known to be empty. */
const EMPTY_KEY = 'tarn-words.empty'

interface OpenedDatabase {
  database: IDBDatabase
  keys: IDBValidKey[]
  texts: unknown[]
}

interface FrameWait {
  promise: Promise<void>
  come: () => void
}

class IndexedDbStorage implements CrossWindowTextStorage {
  readonly initialTexts: Promise<StoredTextChanges>
  loadedTexts: StoredTextChanges | null = null
  readonly unfinishedWrites = readUnfinishedWrites()
  private readonly channel = new BroadcastChannel(DATABASE_NAME)
  private database: Promise<IDBDatabase>
  /** Of all that wait for the frame. */
  private frameWait: FrameWait | null = null

  /** The page has begun to read before the app was there. */
  constructor(begun: Promise<OpenedDatabase>) {
    this.database = begun.then(({ database }) => database)
    this.initialTexts = begun.then(({ keys, texts }) => {
      this.loadedTexts = toTextMap(keys, texts)
      setKnownEmpty(keys.length === 0)
      return this.loadedTexts
    })
    this.initialTexts.catch(() => {})
    // Timers of a page that is hidden or left may never run.
    document.addEventListener(
      'visibilitychange',
      () => document.visibilityState === 'hidden' && this.frameWait?.come(),
    )
    window.addEventListener('pagehide', () => this.frameWait?.come())
  }

  async read(): Promise<StoredTextChanges> {
    let found = (): StoredTextChanges => new Map()
    await this.runTransaction('readonly', (shelf, commit) => {
      const [keys, texts] = [shelf.getAllKeys(), shelf.getAll()]
      found = () => toTextMap(keys.result, texts.result)
      commit()
    })
    return found()
  }

  async write(
    own: StoredTextChanges,
    joined: (theirs: StoredTextChanges) => StoredTextChanges,
    canWait: boolean,
  ): Promise<void> {
    const keys = [...own.keys()]
    let left: IDBRequest<number> | undefined
    await this.runTransaction('readwrite', (shelf, commit) => {
      setKnownEmpty(false)
      const put = (changes: StoredTextChanges) => {
        for (const [key, text] of changes) text === null ? shelf.delete(key) : shelf.put(text, key)
        left = shelf.count()
        commit()
      }
      // Who reads now waits for this. Later there may be nobody left here to tell of it.
      this.channel.postMessage(null)
      if (document.visibilityState === 'hidden' && !canWait) return put(own)
      const texts = keys.map(key => shelf.get(key))
      const last = texts.at(-1)
      if (last) last.onsuccess = () => put(joined(toTextMap(keys, texts.map(resultOf))))
    })
    setKnownEmpty(left?.result === 0)
    this.channel.postMessage(null)
  }

  onOtherWindowWrite(listener: () => void): void {
    this.channel.onmessage = listener
    // What another window wrote before this one could listen, or while it slept, was told to nobody here.
    this.initialTexts.then(listener).catch(() => {})
    document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && listener())
  }

  /** Before the frame: a page whose process ends right behind "Send" leaves nothing else of the message. */
  saveUnfinishedWrites(text: string): void {
    try {
      if (text) sessionStorage.setItem(UNFINISHED_WRITES_KEY, text)
      else sessionStorage.removeItem(UNFINISHED_WRITES_KEY)
    } catch {
      // Without room there the words are only as safe as their write.
    }
  }

  /**
   * Resolves once it is on the disk. Without `commit` after the last request, a page that closes then would take the
   * last words with it.
   */
  private async runTransaction(
    mode: IDBTransactionMode,
    work: (shelf: IDBObjectStore, commit: () => void) => void,
  ): Promise<void> {
    const transaction = await this.beginTransaction(mode)
    return new Promise((resolve, reject) => {
      transaction.oncomplete = () => resolve()
      transaction.onabort = () => reject(transaction.error)
      work(transaction.objectStore(OBJECT_STORE), () => transaction.commit?.())
    })
  }

  /**
   * A browser draws what a touch has changed before it runs a timer, and to begin here takes part of the time that a
   * message has for that. All of them keep their order.
   */
  private afterFrame(): Promise<void> {
    const wait = this.frameWait ?? this.startFrameWait()
    if (document.visibilityState === 'hidden') wait.come()
    return wait.promise
  }

  private startFrameWait(): FrameWait {
    let come = () => {}
    const promise = new Promise<void>(resolve => {
      come = resolve
    })
    const wait = { promise, come }
    this.frameWait = wait
    setTimeout(come)
    promise.then(() => {
      if (this.frameWait === wait) this.frameWait = null
    })
    return wait
  }

  private async beginTransaction(mode: IDBTransactionMode): Promise<IDBTransaction> {
    await this.afterFrame()
    const begun = (database: IDBDatabase) => database.transaction(OBJECT_STORE, mode)
    try {
      return begun(await this.database)
    } catch {
      // Phones' browsers let go of it while the page sleeps.
      this.database = new Promise((resolve, reject) => {
        const opening = indexedDB.open(DATABASE_NAME, 1)
        opening.onsuccess = () => resolve(opening.result)
        opening.onerror = () => reject(opening.error)
      })
      return begun(await this.database)
    }
  }
}

/**
 * What was read may have changed since, and two windows may say so at once. Words that the first frame doesn't wait for
 * stand there a moment later.
 */
function setKnownEmpty(isEmpty: boolean): void {
  try {
    if (isEmpty) localStorage.setItem(EMPTY_KEY, 'yes')
    else localStorage.removeItem(EMPTY_KEY)
  } catch {
    // The first frame then waits, as it does for words.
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

const toTextMap = (keys: readonly unknown[], texts: readonly unknown[]): StoredTextChanges =>
  new Map(
    keys.map((key, place) => {
      const text = texts[place]
      return [String(key), typeof text === 'string' ? text : null]
    }),
  )

/** A window holds a lock with its name for as long as it lives. Pages without encryption have none. */
function createWindowTracker(): BrowserWindowTracker {
  const own = `${Date.now()}.${Math.random()}`
  const lockName = (name: string) => `${DATABASE_NAME}.window.${name}`
  const { locks } = navigator
  locks?.request(lockName(own), () => new Promise(() => {})).catch(() => {})
  return {
    own,
    // Without locks a message may be sent by two windows. The computer takes it once.
    whenClosed: async name => void (await locks?.request(lockName(name), () => {})),
    async isAlone() {
      const held = (await locks?.query())?.held
      return (
        held !== undefined &&
        !held.some(({ name = '' }) => name.startsWith(lockName('')) && name !== lockName(own))
      )
    },
  }
}

const { tarnWords } = globalThis as { tarnWords?: Promise<OpenedDatabase> }

export const crossWindowTextStorage: CrossWindowTextStorage | null = tarnWords
  ? new IndexedDbStorage(tarnWords)
  : null
export const userTextStore: KeyValueStore = createMemoryStore()
export const browserWindowTracker: BrowserWindowTracker = crossWindowTextStorage
  ? createWindowTracker()
  : { own: '', whenClosed: async () => {}, isAlone: async () => true }
export const whenUserTextsLoaded: Promise<void> = Promise.resolve(crossWindowTextStorage?.initialTexts).then(
  () => {},
  () => {},
)
/** What the first frame waits for: nothing when nothing lies there. */
export const whenFirstFrameTextsLoaded: Promise<void> | undefined = isKnownEmpty()
  ? undefined
  : whenUserTextsLoaded

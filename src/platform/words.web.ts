// The browser's twin. Its database outlives a killed browser, where local storage is written late, and has room for
// far more. It is read whole at the start, so that reads wait for nothing.
import { memoryStore } from './store.web'
import type { Join, Windows, WordChanges, WordStore } from './words'

export type { Join, Windows, WordChanges, WordStore }

const NAME = 'tarn-words'
const SHELF = 'words'

const lastWins: Join = (_, { own }) => own

interface Begun {
  database: IDBDatabase
  keys: IDBValidKey[]
  texts: unknown[]
}

class BrowserWords implements WordStore {
  readonly ready: Promise<void>
  private readonly held = memoryStore()
  private readonly listeners = new Set<(before: WordChanges) => void>()
  private readonly otherWindows = new BroadcastChannel(NAME)
  private database: Promise<IDBDatabase>
  private writes = 0
  private readonly lastWrites = new Map<string, number>()

  /** The page has begun to read before the app was there. What comes late joins what was written meanwhile. */
  constructor(begun: Promise<Begun>) {
    this.database = begun.then(({ database }) => database)
    this.ready = begun.then(
      ({ keys, texts }) => this.take(new Map(keys.map((key, place) => [String(key), texts[place]]))),
      () => {},
    )
    this.otherWindows.onmessage = ({ data }: MessageEvent<string[]>) => void this.read(data).catch(() => {})
    // What another window wrote before this one could listen, or while it slept, was told to nobody here.
    const lookAgain = () => void this.readAll().catch(() => {})
    this.ready.then(lookAgain)
    document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && lookAgain())
  }

  get = (key: string): string | null => this.held.get(key)
  keys = (): string[] => this.held.keys()
  set = (key: string, text: string): void => void this.write(new Map([[key, text]]), lastWins).catch(() => {})
  remove = (key: string): void => void this.write(new Map([[key, null]]), lastWins).catch(() => {})

  async write(wanted: WordChanges, join: Join): Promise<void> {
    // Most drafts that are emptied were never written down.
    const isNothing = (key: string) => this.get(key) === null && !this.lastWrites.has(key)
    const changes = [...wanted].filter(([key, text]) => text !== null || !isNothing(key))
    if (changes.length === 0) return
    const write = ++this.writes
    const before = new Map(changes.map(([key]) => [key, this.get(key)]))
    for (const [key, text] of changes) {
      this.lastWrites.set(key, write)
      this.hold(key, text)
    }
    const joined = new Map<string, string | null>()
    await this.transact('readwrite', (shelf, commit) => {
      let left = changes.length
      for (const [key, own] of changes) {
        const put = (text: string | null) => {
          if (text === null) shelf.delete(key)
          else shelf.put(text, key)
          left--
          if (left === 0) commit()
        }
        // A page that is being left hears no answer any more.
        if (document.visibilityState === 'hidden') {
          put(own)
          continue
        }
        const there = shelf.get(key)
        there.onsuccess = () => {
          const theirs = textOf(there.result)
          const known = before.get(key) ?? null
          const text = theirs === known ? own : join(key, { before: known, theirs, own })
          if (text !== own) joined.set(key, text)
          put(text)
        }
      }
    })
    this.otherWindows.postMessage(changes.map(([key]) => key))
    this.take(joined, write)
  }

  onOther(listener: (before: WordChanges) => void): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  private async readAll(): Promise<void> {
    let keys: IDBRequest<IDBValidKey[]> | undefined
    await this.transact('readonly', (shelf, commit) => {
      keys = shelf.getAllKeys()
      commit()
    })
    await this.read([...new Set([...this.keys(), ...(keys?.result ?? []).map(String)])])
  }

  private async read(keys: readonly string[]): Promise<void> {
    if (keys.length === 0) return
    const { writes } = this
    const found = new Map<string, IDBRequest<unknown>>()
    await this.transact('readonly', (shelf, commit) => {
      for (const key of keys) found.set(key, shelf.get(key))
      commit()
    })
    this.take(new Map([...found].map(([key, { result }]) => [key, result])), writes)
  }

  /** What this window wrote since the given write is newer than what was read. */
  private take(found: ReadonlyMap<string, unknown>, since = Number.POSITIVE_INFINITY): void {
    const before = new Map<string, string | null>()
    for (const [key, value] of found) {
      const text = textOf(value)
      const held = this.get(key)
      if (text === held || (this.lastWrites.get(key) ?? 0) > since) continue
      before.set(key, held)
      this.hold(key, text)
    }
    if (before.size > 0) for (const listener of [...this.listeners]) listener(before)
  }

  private hold(key: string, text: string | null): void {
    if (text === null) this.held.remove(key)
    else this.held.set(key, text)
  }

  /**
   * Resolves once it is on the disk. Without `commit` after the last request, a page that closes then would take the
   * last words with it.
   */
  private async transact(
    mode: IDBTransactionMode,
    work: (shelf: IDBObjectStore, commit: () => void) => void,
  ): Promise<void> {
    const transaction = await this.begin(mode)
    return new Promise((resolve, reject) => {
      transaction.oncomplete = () => resolve()
      transaction.onabort = () => reject(transaction.error)
      work(transaction.objectStore(SHELF), () => transaction.commit?.())
    })
  }

  private async begin(mode: IDBTransactionMode): Promise<IDBTransaction> {
    const begun = (database: IDBDatabase) => database.transaction(SHELF, mode)
    try {
      return begun(await this.database)
    } catch {
      // Phones' browsers let go of it while the page sleeps.
      this.database = new Promise((resolve, reject) => {
        const opening = indexedDB.open(NAME, 1)
        opening.onsuccess = () => resolve(opening.result)
        opening.onerror = () => reject(opening.error)
      })
      return begun(await this.database)
    }
  }
}

const textOf = (value: unknown): string | null => (typeof value === 'string' ? value : null)

/** A window holds a lock with its name for as long as it lives. Pages without encryption have none. */
function browserWindows(): Windows {
  const own = `${Date.now()}.${Math.random()}`
  const lockOf = (name: string) => `${NAME}.window.${name}`
  const { locks } = navigator
  locks?.request(lockOf(own), () => new Promise(() => {})).catch(() => {})
  return {
    own,
    // Without locks a message may be sent by two windows. The computer takes it once.
    whenClosed: async name => void (await locks?.request(lockOf(name), () => {})),
    async isAlone() {
      const held = (await locks?.query())?.held
      return (
        held !== undefined &&
        !held.some(({ name = '' }) => name.startsWith(lockOf('')) && name !== lockOf(own))
      )
    },
  }
}

const { tarnWords } = globalThis as { tarnWords?: Promise<Begun> }
const inBrowser = tarnWords ? new BrowserWords(tarnWords) : null

export const words: WordStore = inBrowser ?? memoryStore()
export const windows: Windows = inBrowser
  ? browserWindows()
  : { own: '', whenClosed: async () => {}, isAlone: async () => true }
export const wordsRead: Promise<void> = inBrowser?.ready ?? Promise.resolve()

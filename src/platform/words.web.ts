// The browser's twin. Its database outlives a killed browser, where local storage is written late, and has room for
// far more.
import { type KeyValueStore, memoryStore } from './store.web'
import type { Shelf, Windows, WordChanges } from './words'

export type { Shelf, Windows, WordChanges }

const NAME = 'tarn-words'
const SHELF = 'words'
const LEFT = 'tarn-words.left'
/** Stands where it can be read at once while the shelf is known to be empty. */
const EMPTY = 'tarn-words.empty'

interface Begun {
  database: IDBDatabase
  keys: IDBValidKey[]
  texts: unknown[]
}

interface Turn {
  promise: Promise<void>
  come: () => void
}

class BrowserShelf implements Shelf {
  readonly begun: Promise<WordChanges>
  found: WordChanges | null = null
  readonly left = leftHere()
  private readonly otherWindows = new BroadcastChannel(NAME)
  private database: Promise<IDBDatabase>
  /** Of all that wait for the frame. */
  private turn: Turn | null = null

  /** The page has begun to read before the app was there. */
  constructor(begun: Promise<Begun>) {
    this.database = begun.then(({ database }) => database)
    this.begun = begun.then(({ keys, texts }) => {
      this.found = foundUnder(keys, texts)
      noteEmpty(keys.length === 0)
      return this.found
    })
    this.begun.catch(() => {})
    // Timers of a page that is hidden or left may never run.
    document.addEventListener(
      'visibilitychange',
      () => document.visibilityState === 'hidden' && this.turn?.come(),
    )
    window.addEventListener('pagehide', () => this.turn?.come())
  }

  async read(): Promise<WordChanges> {
    let found = (): WordChanges => new Map()
    await this.transact('readonly', (shelf, commit) => {
      const [keys, texts] = [shelf.getAllKeys(), shelf.getAll()]
      found = () => foundUnder(keys.result, texts.result)
      commit()
    })
    return found()
  }

  async write(
    own: WordChanges,
    joined: (theirs: WordChanges) => WordChanges,
    canWait: boolean,
  ): Promise<void> {
    const keys = [...own.keys()]
    let left: IDBRequest<number> | undefined
    await this.transact('readwrite', (shelf, commit) => {
      noteEmpty(false)
      const put = (changes: WordChanges) => {
        for (const [key, text] of changes) text === null ? shelf.delete(key) : shelf.put(text, key)
        left = shelf.count()
        commit()
      }
      // Who reads now waits for this. Later there may be nobody left here to tell of it.
      this.otherWindows.postMessage(null)
      if (document.visibilityState === 'hidden' && !canWait) return put(own)
      const texts = keys.map(key => shelf.get(key))
      const last = texts.at(-1)
      if (last) last.onsuccess = () => put(joined(foundUnder(keys, texts.map(resultOf))))
    })
    noteEmpty(left?.result === 0)
    this.otherWindows.postMessage(null)
  }

  onTold(listener: () => void): void {
    this.otherWindows.onmessage = listener
    // What another window wrote before this one could listen, or while it slept, was told to nobody here.
    this.begun.then(listener).catch(() => {})
    document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && listener())
  }

  /** Before the frame: a page whose process ends right behind "Send" leaves nothing else of the message. */
  leave(text: string): void {
    try {
      if (text) sessionStorage.setItem(LEFT, text)
      else sessionStorage.removeItem(LEFT)
    } catch {
      // Without room there the words are only as safe as their write.
    }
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

  /**
   * A browser draws what a touch has changed before it runs a timer, and to begin here takes part of the time that a
   * message has for that. All of them keep their order.
   */
  private afterFrame(): Promise<void> {
    const turn = this.turn ?? this.newTurn()
    if (document.visibilityState === 'hidden') turn.come()
    return turn.promise
  }

  private newTurn(): Turn {
    let come = () => {}
    const promise = new Promise<void>(resolve => {
      come = resolve
    })
    const turn = { promise, come }
    this.turn = turn
    setTimeout(come)
    promise.then(() => {
      if (this.turn === turn) this.turn = null
    })
    return turn
  }

  private async begin(mode: IDBTransactionMode): Promise<IDBTransaction> {
    await this.afterFrame()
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

/**
 * What was read may have changed since, and two windows may say so at once. Words that the first frame doesn't wait for
 * stand there a moment later.
 */
function noteEmpty(isEmpty: boolean): void {
  try {
    if (isEmpty) localStorage.setItem(EMPTY, 'yes')
    else localStorage.removeItem(EMPTY)
  } catch {
    // The first frame then waits, as it does for words.
  }
}

function isKnownEmpty(): boolean {
  try {
    return localStorage.getItem(EMPTY) !== null
  } catch {
    return false
  }
}

function leftHere(): string {
  try {
    return sessionStorage.getItem(LEFT) ?? ''
  } catch {
    return ''
  }
}

const resultOf = ({ result }: IDBRequest<unknown>) => result

const foundUnder = (keys: readonly unknown[], texts: readonly unknown[]): WordChanges =>
  new Map(
    keys.map((key, place) => {
      const text = texts[place]
      return [String(key), typeof text === 'string' ? text : null]
    }),
  )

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

export const shelf: Shelf | null = tarnWords ? new BrowserShelf(tarnWords) : null
export const words: KeyValueStore = memoryStore()
export const windows: Windows = shelf
  ? browserWindows()
  : { own: '', whenClosed: async () => {}, isAlone: async () => true }
export const wordsRead: Promise<void> = Promise.resolve(shelf?.begun).then(
  () => {},
  () => {},
)
/** What the first frame waits for: nothing when nothing lies there. */
export const firstWords: Promise<void> | undefined = isKnownEmpty() ? undefined : wordsRead

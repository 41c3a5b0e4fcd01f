// Records that belong together change together, and what the user wrote is never given up for want of room.
import type { Stop } from '../clock'
import { Listeners } from '../listeners'
import type { Claims, Join, KeyValueStore, WordChanges, WordStore } from '../stores'

const JOURNAL = 'tarn.mobile.journal'

export class WholeStore implements KeyValueStore {
  private readonly store: WordStore
  private readonly makeRoom: () => void
  private open: Map<string, string | null> | null = null
  private claims = new Map<string, string | null>()
  private next: (() => void)[] = []
  /** What there was no room for. Every write tries it again. */
  private unkept = new Map<string, string | null>()
  private latest: Promise<unknown> = Promise.resolve()
  /** So many writes the disk has done. */
  written = 0
  private readonly listeners = new Listeners()

  /** `makeRoom` gives up what can be had again. */
  constructor(store: WordStore, makeRoom: () => void = () => {}) {
    this.store = store
    this.makeRoom = makeRoom
    finishJournal(store)
  }

  /** Everything written by `work`, which must not wait for anything, counts as one write. */
  readonly together = <Result>(work: () => Result): Result => {
    if (this.open) return work()
    const changes = new Map<string, string | null>()
    this.open = changes
    try {
      return work()
    } finally {
      const { claims, next } = this
      this.open = null
      this.claims = new Map()
      this.next = []
      if (changes.size > 0) this.write(changes, claims)
      for (const each of next) each()
    }
  }

  /** For what must not hold or fail with what is being written together now. */
  afterwards(work: () => void): void {
    if (this.open) this.next.push(work)
    else work()
  }

  /**
   * What two windows take out of a record is taken once. What is written together with this holds only if no other
   * window has changed the record meanwhile, or with what is left of the given words.
   */
  claim(key: string, words: string | null = null): void {
    this.claims.set(key, words)
  }

  get(key: string): string | null {
    for (const changes of [this.open, this.unkept]) {
      const changed = changes?.get(key)
      if (changed !== undefined) return changed
    }
    return this.store.get(key)
  }

  set(key: string, text: string): void {
    this.together(() => this.open?.set(key, text))
  }

  remove(key: string): void {
    this.together(() => this.open?.set(key, null))
  }

  keys(): string[] {
    return this.store.keys()
  }

  /** Hears what another window of a browser changed: the keys, with what was there before. */
  onOther(listener: (before: WordChanges) => void): Stop {
    return this.store.onOther?.(listener) ?? (() => {})
  }

  /** What two windows write at the same time is kept as `join` says. Without it, the later one wins. */
  joinWith(join: Join): void {
    this.store.joinWith?.(join)
  }

  /** Something that was written would be gone with the app. */
  readonly isFull = (): boolean => this.unkept.size > 0
  readonly onFull = (listener: () => void): Stop => this.listeners.add(listener)

  /** True once all that was written so far is safe. */
  async isKept(): Promise<boolean> {
    // What is being written together is handed to the store right after.
    if (this.open) await null
    await this.latest
    return !this.isFull()
  }

  private write(changes: WordChanges, claims: Claims): void {
    // What finds room now must not depend on a claim of something else.
    const all = claims.size > 0 ? changes : new Map([...this.unkept, ...changes])
    if (this.store.write) {
      this.latest = this.store.write(all, claims).then(
        () => this.note(all, true),
        () => this.writeAgain(all, claims),
      )
      return
    }
    let isKept = wroteWhole(this.store, all)
    if (!isKept) {
      this.makeRoom()
      isKept = wroteWhole(this.store, all)
    }
    this.note(all, isKept)
  }

  private async writeAgain(changes: WordChanges, claims: Claims): Promise<void> {
    this.makeRoom()
    const isKept = await this.store.write?.(changes, claims).then(
      () => true,
      () => false,
    )
    this.note(changes, isKept === true)
  }

  private note(changes: WordChanges, isKept: boolean): void {
    this.written++
    const wasFull = this.isFull()
    for (const [key, text] of changes) {
      // Another write may have been quicker.
      const latest = this.store.write ? this.store.get(key) : text
      if (!isKept && latest === text) this.unkept.set(key, text)
      else if (this.unkept.get(key) === text || this.unkept.get(key) !== latest) this.unkept.delete(key)
    }
    if (wasFull !== this.isFull()) this.listeners.tell()
  }
}

/** The app can be killed between any two writes; what was begun is finished when it starts again. */
function wroteWhole(store: KeyValueStore, changes: WordChanges): boolean {
  try {
    if (changes.size > 1) store.set(JOURNAL, JSON.stringify([...changes]))
    apply(store, changes)
    return true
  } catch {
    // Half of it stands. At the next start it would undo what comes now.
    if (changes.size > 1) forgetJournal(store)
    return false
  }
}

function forgetJournal(store: KeyValueStore): void {
  try {
    store.remove(JOURNAL)
  } catch {}
}

export function finishJournal(store: KeyValueStore): void {
  try {
    const begun = store.get(JOURNAL)
    if (begun === null) return
    apply(store, new Map(JSON.parse(begun)))
  } catch {
    // A damaged one was never begun.
  }
  forgetJournal(store)
}

/** A message that finds no room in the outbox must not have left its draft. */
function apply(store: KeyValueStore, changes: WordChanges): void {
  for (const [key, text] of changes) if (text !== null) store.set(key, text)
  for (const [key, text] of changes) if (text === null) store.remove(key)
  if (changes.size > 1) store.remove(JOURNAL)
}

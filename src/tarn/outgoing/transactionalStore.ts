// Records that belong together change together, and what the user wrote is never given up for want of room.
import type { Stop } from '../clock'
import { Listeners } from '../listeners'
import type {
  KeyValueStore,
  MergeConflictingTexts,
  TextChangesByKey,
  TextRemovalsByKey,
  TextStore,
} from '../storageInterfaces'

const JOURNAL_KEY = 'tarn.mobile.journal'

export class TransactionalStore implements KeyValueStore {
  private readonly store: TextStore
  private readonly freeSpace: () => void
  private openChanges: Map<string, string | null> | null = null
  private removals = new Map<string, string | null>()
  private afterCommit: (() => void)[] = []
  /** What there was no room for. Every write tries it again. */
  private unsaved = new Map<string, string | null>()
  private lastWrite: Promise<unknown> = Promise.resolve()
  /** So many writes the disk has done. */
  writeCount = 0
  private readonly listeners = new Listeners()

  /** `freeSpace` gives up what can be had again. */
  constructor(store: TextStore, freeSpace: () => void = () => {}) {
    this.store = store
    this.freeSpace = freeSpace
    finishInterruptedTransaction(store)
  }

  /** Everything written by `work`, which must not wait for anything, counts as one write. */
  readonly transaction = <Result>(work: () => Result): Result => {
    if (this.openChanges) return work()
    const changes = new Map<string, string | null>()
    this.openChanges = changes
    try {
      return work()
    } finally {
      const { removals, afterCommit } = this
      this.openChanges = null
      this.removals = new Map()
      this.afterCommit = []
      if (changes.size > 0) this.write(changes, removals)
      for (const each of afterCommit) each()
    }
  }

  /** For what must not hold or fail with what is being written together now. */
  runAfterTransaction(work: () => void): void {
    if (this.openChanges) this.afterCommit.push(work)
    else work()
  }

  /**
   * What two windows take out of a record is taken once. What is written together with this holds only if no other
   * window has changed the record meanwhile, or with what is left of the given words.
   */
  abortIfTextChangedElsewhere(key: string, movedText: string | null = null): void {
    this.removals.set(key, movedText)
  }

  get(key: string): string | null {
    for (const changes of [this.openChanges, this.unsaved]) {
      const changed = changes?.get(key)
      if (changed !== undefined) return changed
    }
    return this.store.get(key)
  }

  set(key: string, text: string): void {
    this.transaction(() => this.openChanges?.set(key, text))
  }

  remove(key: string): void {
    this.transaction(() => this.openChanges?.set(key, null))
  }

  keys(): string[] {
    return this.store.keys()
  }

  /** Hears what another window of a browser changed: the keys, with what was there before. */
  onOtherWindowChange(listener: (before: TextChangesByKey) => void): Stop {
    return this.store.onOtherWindowChange?.(listener) ?? (() => {})
  }

  /** What two windows write at the same time is kept as `mergeConflict` says. Without it, the later one wins. */
  setTextMerger(mergeConflict: MergeConflictingTexts): void {
    this.store.setTextMerger?.(mergeConflict)
  }

  /** Something that was written would be gone with the app. */
  readonly isFull = (): boolean => this.unsaved.size > 0
  readonly onFullChange = (listener: () => void): Stop => this.listeners.add(listener)

  /** True once all that was written so far is safe. */
  async whenSaved(): Promise<boolean> {
    // What is being written together is handed to the store right after.
    if (this.openChanges) await null
    await this.lastWrite
    return !this.isFull()
  }

  private write(changes: TextChangesByKey, removals: TextRemovalsByKey): void {
    // What finds room now must not depend on a claim of something else.
    const all = removals.size > 0 ? changes : new Map([...this.unsaved, ...changes])
    if (this.store.write) {
      this.lastWrite = this.store.write(all, removals).then(
        () => this.recordWriteResult(all, true),
        () => this.retryWrite(all, removals),
      )
      return
    }
    let isSaved = tryWriteAll(this.store, all)
    if (!isSaved) {
      this.freeSpace()
      isSaved = tryWriteAll(this.store, all)
    }
    this.recordWriteResult(all, isSaved)
  }

  private async retryWrite(changes: TextChangesByKey, removals: TextRemovalsByKey): Promise<void> {
    this.freeSpace()
    const isSaved = await this.store.write?.(changes, removals).then(
      () => true,
      () => false,
    )
    this.recordWriteResult(changes, isSaved === true)
  }

  private recordWriteResult(changes: TextChangesByKey, isSaved: boolean): void {
    this.writeCount++
    const wasFull = this.isFull()
    for (const [key, text] of changes) {
      // Another write may have been quicker.
      const latest = this.store.write ? this.store.get(key) : text
      if (!isSaved && latest === text) this.unsaved.set(key, text)
      else if (this.unsaved.get(key) === text || this.unsaved.get(key) !== latest) this.unsaved.delete(key)
    }
    if (wasFull !== this.isFull()) this.listeners.notify()
  }
}

/** The app can be killed between any two writes; what was begun is finished when it starts again. */
function tryWriteAll(store: KeyValueStore, changes: TextChangesByKey): boolean {
  try {
    if (changes.size > 1) store.set(JOURNAL_KEY, JSON.stringify([...changes]))
    applyChanges(store, changes)
    return true
  } catch {
    // Half of it stands. At the next start it would undo what comes now.
    if (changes.size > 1) deleteJournal(store)
    return false
  }
}

function deleteJournal(store: KeyValueStore): void {
  try {
    store.remove(JOURNAL_KEY)
  } catch {}
}

export function finishInterruptedTransaction(store: KeyValueStore): void {
  try {
    const begun = store.get(JOURNAL_KEY)
    if (begun === null) return
    applyChanges(store, new Map(JSON.parse(begun)))
  } catch {
    // A damaged one was never begun.
  }
  deleteJournal(store)
}

/** A message that finds no room in the outbox must not have left its draft. */
function applyChanges(store: KeyValueStore, changes: TextChangesByKey): void {
  for (const [key, text] of changes) if (text !== null) store.set(key, text)
  for (const [key, text] of changes) if (text === null) store.remove(key)
  if (changes.size > 1) store.remove(JOURNAL_KEY)
}

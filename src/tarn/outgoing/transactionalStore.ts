// Writes related records in one transaction. If the storage is full, the user's texts stay in memory, and each write
// tries to store them again. They are lost if the app ends before that.
import type { Stop } from '../clock'
import { ListenerSet } from '../listeners'
import type {
  KeyValueStore,
  MergeConflictingTexts,
  MovedTextBySourceKey,
  TextChangesByKey,
  UnsentTextStore,
} from '../storageInterfaces'

const JOURNAL_KEY = 'tarn.mobile.journal'

export class TransactionalStore implements KeyValueStore {
  private readonly store: UnsentTextStore
  private readonly freeSpace: () => void
  private openChanges: Map<string, string | null> | null = null
  private movedTexts = new Map<string, string | null>()
  private afterCommit: (() => void)[] = []
  /** Texts that couldn't be stored because the storage was full. Every write tries to store them again. */
  private unsaved = new Map<string, string | null>()
  private lastWrite: Promise<unknown> = Promise.resolve()
  /** The number of writes that have ended, including failed ones. Shows whether the disk still makes progress. */
  writeCount = 0
  private readonly listeners = new ListenerSet()
  private readonly changeListeners = new Set<(before: TextChangesByKey) => void>()

  /** `freeSpace` deletes cached data when the storage is full. */
  constructor(store: UnsentTextStore, freeSpace: () => void = () => {}) {
    this.store = store
    this.freeSpace = freeSpace
    finishInterruptedTransaction(store)
  }

  /**
   * Combines everything that `work` writes into a single write. `work` has to write synchronously. If `work` throws,
   * the changes that it has made until then are still written.
   */
  readonly transaction = <Result>(work: () => Result): Result => {
    if (this.openChanges) return work()
    const changes = new Map<string, string | null>()
    this.openChanges = changes
    try {
      return work()
    } finally {
      const { movedTexts, afterCommit } = this
      this.openChanges = null
      this.movedTexts = new Map()
      this.afterCommit = []
      if (changes.size > 0) this.write(changes, movedTexts)
      for (const each of afterCommit) each()
    }
  }

  /**
   * Calls `work` after the current transaction, or at once if there is none. This keeps `work` out of the transaction,
   * so that it can't fail together with it.
   */
  runAfterTransaction(work: () => void): void {
    if (this.openChanges) this.afterCommit.push(work)
    else work()
  }

  /**
   * Call this if the current transaction moves text out of a record. If another window has changed the record, the
   * transaction is dropped. With `movedText`, it continues with what is left of this text.
   */
  abortIfChangedByOtherWindow(key: string, movedText: string | null = null): void {
    this.movedTexts.set(key, movedText)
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

  /** Called when another window of the browser has changed texts. The map has their keys and previous values. */
  onOtherWindowChange(listener: (before: TextChangesByKey) => void): Stop {
    this.changeListeners.add(listener)
    const stop = this.store.onOtherWindowChange?.(listener)
    return () => {
      this.changeListeners.delete(listener)
      stop?.()
    }
  }

  /** `mergeConflict` merges texts that two windows write at the same time. Without it, the later write wins. */
  setTextMerger(mergeConflict: MergeConflictingTexts): void {
    this.store.setTextMerger?.(mergeConflict)
  }

  /** True if some texts couldn't be stored, and would be lost when the app ends. */
  readonly isFull = (): boolean => this.unsaved.size > 0
  readonly onFullChange = (listener: () => void): Stop => this.listeners.add(listener)

  /** Resolves with true once everything written so far is stored, and with false if the storage is full. */
  async whenSaved(): Promise<boolean> {
    // The changes of an open transaction are passed to the store directly after it.
    if (this.openChanges) await null
    await this.lastWrite
    return !this.isFull()
  }

  private write(changes: TextChangesByKey, movedTexts: MovedTextBySourceKey): void {
    // Later writes must not restore the earlier text.
    for (const [key, text] of changes) if (this.unsaved.has(key)) this.unsaved.set(key, text)
    // Don't add texts to this write that couldn't be stored earlier. If the write conflicts with a change by another
    // window, all of its texts are dropped.
    const all = movedTexts.size > 0 ? changes : new Map([...this.unsaved, ...changes])
    if (this.store.write) {
      this.lastWrite = this.store.write(all, movedTexts).then(
        () => this.recordWriteResult(all, true),
        () => this.retryWrite(all, movedTexts),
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

  private async retryWrite(failed: TextChangesByKey, movedTexts: MovedTextBySourceKey): Promise<void> {
    this.freeSpace()
    // Later writes may have changed the texts in the meantime. Don't replace them with the earlier ones.
    const changes = new Map([...failed.keys()].map(key => [key, this.store.get(key)]))
    const isSaved = await this.store.write?.(changes, movedTexts).then(
      () => true,
      () => false,
    )
    this.recordWriteResult(changes, isSaved === true)
  }

  private recordWriteResult(changes: TextChangesByKey, isSaved: boolean): void {
    this.writeCount++
    const wasFull = this.isFull()
    const previouslyUnsaved = new Map(this.unsaved)
    for (const [key, text] of changes) {
      // A later write may have changed the text in the meantime.
      const latest = this.store.write ? this.store.get(key) : text
      if (!isSaved && latest === text) this.unsaved.set(key, text)
      else if (this.unsaved.get(key) === text || this.unsaved.get(key) !== latest) this.unsaved.delete(key)
    }
    // While a text was in `unsaved`, `get` returned it instead of what another window had written.
    const before = new Map([...previouslyUnsaved].filter(([key, text]) => this.get(key) !== text))
    if (before.size > 0) for (const listener of [...this.changeListeners]) listener(before)
    if (wasFull !== this.isFull()) this.listeners.notify()
    // This write has succeeded, so there may be room for the texts that it didn't include.
    if (isSaved && this.isFull()) this.write(new Map(), new Map())
  }
}

/**
 * Writes all changes, or returns false. Several changes are first written to a journal. If the app is killed, the next
 * start completes them.
 */
function tryWriteAll(store: KeyValueStore, changes: TextChangesByKey): boolean {
  try {
    if (changes.size > 1) store.set(JOURNAL_KEY, JSON.stringify([...changes]))
    applyChanges(store, changes)
    return true
  } catch {
    // Only some of the changes were written. Delete the journal, so that the next start doesn't apply it and undo newer
    // changes.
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
    const journal = store.get(JOURNAL_KEY)
    if (journal === null) return
    applyChanges(store, new Map(JSON.parse(journal)))
  } catch {
    // If the journal is damaged, none of its changes were applied yet. If the storage is full, no text was deleted.
  }
  deleteJournal(store)
}

/**
 * Writes texts before it deletes any. If there is no room for a message in the outbox, its text must still be in the
 * draft.
 */
function applyChanges(store: KeyValueStore, changes: TextChangesByKey): void {
  for (const [key, text] of changes) if (text !== null) store.set(key, text)
  for (const [key, text] of changes) if (text === null) store.remove(key)
  if (changes.size > 1) store.remove(JOURNAL_KEY)
}

// The texts that all windows of a browser share, as one window sees them. All texts are in memory, so reading them is
// synchronous. Writes are merged with what other windows have written in the meantime.
import type {
  CrossWindowStorage,
  MergeConflictingTexts,
  MovedTextBySourceKey,
  TextChangesByKey,
  UnsentTextStore,
} from '../storageInterfaces'

const EMPTY: MovedTextBySourceKey = new Map()
const removesEntireRecord = ([, movedText]: readonly [string, string | null]) => movedText === null

/**
 * A write that isn't on the disk yet. For each key, `before` is the text that this window assumed to be the latest, and
 * `own` is the new text. `claims` lists the text that the write moves out of other records, see `MovedTextBySourceKey`.
 */
interface PendingWrite {
  readonly changes: readonly { key: string; before: string | null; own: string | null }[]
  readonly claims: readonly (readonly [key: string, movedText: string | null])[]
}

export class CrossWindowTextStore implements UnsentTextStore {
  private readonly texts = new Map<string, string>()
  private readonly listeners = new Set<(before: TextChangesByKey) => void>()
  private readonly storage: CrossWindowStorage
  /** The previous texts of writes that failed because the storage was full. */
  private readonly failedWrites = new Map<string, string | null>()
  private writeCount = 0
  private readonly lastWriteByKey = new Map<string, number>()
  /** Writes that aren't on the disk yet. */
  private readonly pendingWrites = new Set<PendingWrite>()
  /** Resolves once this page knows the result of writes that an earlier page in this window left unfinished. */
  private previousPageFinished: Promise<unknown> = Promise.resolve()
  /** By default, the later of two conflicting writes wins. */
  private merge: MergeConflictingTexts = (_, { own }) => own

  /** Stored texts may arrive late. They are then merged with what was written in the meantime. */
  constructor(storage: CrossWindowStorage) {
    this.storage = storage
    const start = (storedTexts: TextChangesByKey) => {
      this.applyTextsFromStorage(storedTexts)
      this.previousPageFinished = this.replayUnfinishedWrites().catch(() => {})
    }
    if (storage.loadedTexts) start(storage.loadedTexts)
    else storage.initialTexts.then(start, () => start(EMPTY))
    storage.onOtherWindowWrite(() => void this.reloadAllTexts().catch(() => {}))
  }

  get = (key: string): string | null => this.texts.get(key) ?? null
  keys = (): string[] => [...this.texts.keys()]
  set = (key: string, text: string): void => void this.write(new Map([[key, text]])).catch(() => {})
  remove = (key: string): void => void this.write(new Map([[key, null]])).catch(() => {})

  setTextMerger(merge: MergeConflictingTexts): void {
    this.merge = merge
  }

  async write(textChanges: TextChangesByKey, movedTexts = EMPTY): Promise<void> {
    // Leave out deletions of texts that were never stored. This is the case for most cleared drafts.
    const wasNeverStored = (key: string) => this.get(key) === null && !this.lastWriteByKey.has(key)
    const changes = new Map([...textChanges].filter(([key, text]) => text !== null || !wasNeverStored(key)))
    if (changes.size === 0) return
    const writeNumber = ++this.writeCount
    const previousTexts = new Map([...changes.keys()].map(key => [key, this.get(key)]))
    const previousTextOf = (key: string) =>
      (this.failedWrites.has(key) ? this.failedWrites : previousTexts).get(key) ?? null
    for (const [key, text] of changes) {
      this.lastWriteByKey.set(key, writeNumber)
      this.setText(key, text)
    }
    try {
      // Determine `before` only when it is read, because an earlier write of the same key may still fail. Its text would
      // then seem to have been deleted by another window.
      const pendingChanges = [...changes].map(([key, own]) => ({
        key,
        get before() {
          return previousTextOf(key)
        },
        own,
      }))
      const changedByMerge = await this.mergeIntoStorage({
        changes: pendingChanges,
        claims: [...movedTexts],
      })
      for (const key of changes.keys()) this.failedWrites.delete(key)
      this.applyTextsFromStorage(changedByMerge, writeNumber)
      await this.previousPageFinished
    } catch (failure) {
      for (const key of changes.keys()) this.failedWrites.set(key, previousTextOf(key))
      throw failure
    }
  }

  /**
   * Writes to the disk, merged with what other windows have written there. Returns the texts that were changed by the
   * merge.
   */
  private async mergeIntoStorage(pendingWrite: PendingWrite): Promise<TextChangesByKey> {
    const { changes, claims } = pendingWrite
    const changedByMerge = new Map<string, string | null>()
    const mergeWith = (theirs: TextChangesByKey): TextChangesByKey => {
      const conflicts = claims.flatMap(([key, movedText]) => {
        const { before } = changes.find(each => each.key === key) ?? {}
        const theirText = theirs.get(key) ?? null
        return before === undefined || before === theirText
          ? []
          : { key, movedText, before, theirs: theirText }
      })
      const isAborted = conflicts.some(({ movedText }) => movedText === null)
      const result = new Map<string, string | null>()
      for (const { key, before, own } of changes) {
        const theirText = theirs.get(key) ?? null
        const isLatest = theirText === before && conflicts.length === 0
        const text = isAborted
          ? theirText
          : isLatest
            ? own
            : this.merge(key, { before, theirs: theirText, own }, conflicts)
        if (text !== own) changedByMerge.set(key, text)
        if (text !== theirText) result.set(key, text)
      }
      return result
    }
    this.pendingWrites.add(pendingWrite)
    this.savePendingWrites()
    try {
      const ownTexts = new Map(changes.map(each => [each.key, each.own]))
      await this.storage.write(ownTexts, mergeWith, claims.some(removesEntireRecord))
    } finally {
      this.pendingWrites.delete(pendingWrite)
      this.savePendingWrites()
    }
    return changedByMerge
  }

  private savePendingWrites(): void {
    this.storage.saveUnfinishedWrites(
      this.pendingWrites.size > 0 ? JSON.stringify([...this.pendingWrites]) : '',
    )
  }

  /**
   * Completes the writes that an earlier page in this window left unfinished, for example because it was closed while
   * writing.
   */
  private async replayUnfinishedWrites(): Promise<void> {
    const { unfinishedWrites } = this.storage
    if (!unfinishedWrites) return
    const writes: PendingWrite[] = JSON.parse(unfinishedWrites)
    const writesDone = Promise.all(writes.map(write => this.mergeIntoStorage(write)))
    // Apply the writes here before they are on the disk. Otherwise, a field would show text again that was already
    // sent. Skip writes that don't fully apply, because their text could appear in two places.
    const replayedTexts = new Map<string, string | null>()
    const currentTextOf = (key: string) => (replayedTexts.has(key) ? replayedTexts.get(key) : this.get(key))
    for (const { changes } of writes) {
      if (changes.some(({ key, before }) => currentTextOf(key) !== before)) continue
      for (const { key, own } of changes) replayedTexts.set(key, own)
    }
    this.applyTextsFromStorage(replayedTexts)
    await writesDone
    await this.reloadAllTexts()
  }

  onOtherWindowChange(listener: (before: TextChangesByKey) => void): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  /**
   * Reads all texts, not only the changed ones. Otherwise, a new message could appear while its text is still in the
   * draft.
   */
  private async reloadAllTexts(): Promise<void> {
    const { writeCount } = this
    const storedTexts = await this.storage.read()
    const deletedKeys = this.keys().filter(key => !storedTexts.has(key))
    this.applyTextsFromStorage(
      new Map([...storedTexts, ...deletedKeys.map(key => [key, null] as const)]),
      writeCount,
    )
  }

  /**
   * Applies the texts in `storedTexts`, except those that this window wrote after the write with the number
   * `writeNumber`, because they are newer.
   */
  private applyTextsFromStorage(storedTexts: TextChangesByKey, writeNumber = Number.POSITIVE_INFINITY): void {
    const before = new Map<string, string | null>()
    for (const [key, text] of storedTexts) {
      const currentText = this.get(key)
      if (text === currentText || (this.lastWriteByKey.get(key) ?? 0) > writeNumber) continue
      before.set(key, currentText)
      this.setText(key, text)
    }
    if (before.size > 0) for (const listener of [...this.listeners]) listener(before)
  }

  private setText(key: string, text: string | null): void {
    if (text === null) this.texts.delete(key)
    else this.texts.set(key, text)
  }
}

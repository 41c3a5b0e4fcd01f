// Interfaces of the stores that the platform provides: a synchronous one for texts, and a secure one for the phone's
// identity.
import type { Stop } from './clock'

export interface KeyValueStore {
  get(key: string): string | null
  set(key: string, text: string): void
  remove(key: string): void
  keys(): string[]
}

/** New texts by key. Null deletes the key. */
export type TextChangesByKey = ReadonlyMap<string, string | null>

/**
 * Text that a write moves out of other records, by their keys: for example, a sent message from its draft. Null stands
 * for the complete record. Only then, the write is dropped if another window has changed that record.
 */
export type MovedTextBySourceKey = ReadonlyMap<string, string | null>

/** A record from which a write takes text, although another window has changed the record in the meantime. */
export interface RecordChangedByOtherWindow {
  readonly key: string
  readonly movedText: string | null
  readonly before: string | null
  readonly theirs: string | null
}

/**
 * Merges a text that this window writes (`own`) with a newer one from another window (`theirs`). `before` is the text
 * that this window last knew. `moved` lists the records from which this write takes text, if the other window has
 * changed them.
 */
export type MergeConflictingTexts = (
  key: string,
  texts: Readonly<Record<'before' | 'theirs' | 'own', string | null>>,
  moved: readonly RecordChangedByOtherWindow[],
) => string | null

/** Stores what the user has written. In a browser, several windows share this store. */
export interface UnsentTextStore extends KeyValueStore {
  /**
   * Writes all changes or none. If the changes can't be stored, the promise rejects, but this window still reads the
   * new texts.
   */
  write?(changes: TextChangesByKey, movedTexts?: MovedTextBySourceKey): Promise<void>
  setTextMerger?(merge: MergeConflictingTexts): void
  /** Called when another window has changed or merged texts. `before` has the previous text for each key. */
  onOtherWindowChange?(listener: (before: TextChangesByKey) => void): Stop
}

/** The storage that all windows of one browser share. Each window has its own object. */
export interface CrossWindowStorage {
  /** What was stored when this window opened. */
  readonly initialTexts: Promise<TextChangesByKey>
  /** The value of `initialTexts`, once it has been read. */
  readonly loadedTexts: TextChangesByKey | null
  /** Reads everything that is stored now. */
  read(): Promise<TextChangesByKey>
  /**
   * Writes all changes or none, and resolves when they are on the disk. `mergeWithStored` merges them with the stored
   * texts. A hidden window may be closed before that, so it writes `ownChanges` without merging, unless `canWait` is
   * true.
   */
  write(
    ownChanges: TextChangesByKey,
    mergeWithStored: (theirs: TextChangesByKey) => TextChangesByKey,
    canWait: boolean,
  ): Promise<void>
  /** The listener is called when another window writes. */
  onOtherWindowWrite(listener: () => void): void
  /**
   * Synchronously stores the writes that this window hasn't finished, because a reload would interrupt them. The window
   * completes them after the reload.
   */
  saveUnfinishedWrites(text: string): void
  /** The unfinished writes of the previous page in this window. */
  readonly unfinishedWrites: string
}

export interface SecretStore {
  /**
   * Set if the store is deleted together with the app. A phone's keychain keeps its content when the app is deleted.
   */
  readonly endsWithApp?: true
  /** Whether each browser window has its own store, which exists until the window is closed. */
  readonly isPerWindow?: boolean
  /**
   * Returns null only if nothing is stored. Throws if the phone is locked, because the pairing would otherwise seem to
   * be missing.
   */
  read(key: string): Promise<string | null>
  write(key: string, text: string): Promise<void>
  remove(key: string): Promise<void>
}

// The stores that the core is handed: a synchronous one for records, a secure one for the identity.
import type { Stop } from './clock'

export interface KeyValueStore {
  get(key: string): string | null
  set(key: string, text: string): void
  remove(key: string): void
  keys(): string[]
}

/** New texts by their key; null for what goes. */
export type TextChangesByKey = ReadonlyMap<string, string | null>

/**
 * What a write takes out of records, by their keys: the words that it takes, or null where nothing of it holds once
 * another window has changed the record.
 */
export type TextRemovalsByKey = ReadonlyMap<string, string | null>

/** A record out of which words were taken that another window had changed. */
export interface TextRemovalConflict {
  readonly key: string
  readonly words: string | null
  readonly before: string | null
  readonly theirs: string | null
}

/**
 * What is kept under a key where another window has made `theirs` of what this one still takes for the latest, there or
 * in a record out of which the same write took words.
 */
export type MergeConflictingTexts = (
  key: string,
  texts: Readonly<Record<'before' | 'theirs' | 'own', string | null>>,
  moved: readonly TextRemovalConflict[],
) => string | null

/** Where what the user wrote lies. In a browser several windows share it. */
export interface TextStore extends KeyValueStore {
  /** Keeps all of it or nothing. Rejects when it could not be kept; it can be read all the same. */
  write?(changes: TextChangesByKey, claims?: TextRemovalsByKey): Promise<void>
  setTextMerger?(join: MergeConflictingTexts): void
  /** Hears what another window changed, or has joined: the keys, with what this one had under them. */
  onOtherWindowChange?(listener: (before: TextChangesByKey) => void): Stop
}

/** What the windows of one browser share, as each of them reaches it. */
export interface SharedBrowserStorage {
  /** What lay there when this window opened. */
  readonly initialTexts: Promise<TextChangesByKey>
  /** The same, once it was read. */
  readonly loadedTexts: TextChangesByKey | null
  /** All that lies there now. */
  read(): Promise<TextChangesByKey>
  /**
   * Writes all of it or nothing: what `joined` makes of what lies under the keys. Resolves once it is on the disk. A
   * window that is being closed hears no answer any more, and writes `own` as it is, unless it `canWait`. The other
   * windows are told.
   */
  write(
    own: TextChangesByKey,
    joined: (theirs: TextChangesByKey) => TextChangesByKey,
    canWait: boolean,
  ): Promise<void>
  /** Hears that another window writes. */
  onOtherWindowWrite(listener: () => void): void
  /** Keeps at once, for the next page in this window, what this one has not written yet: a reload ends its writes. */
  saveUnfinishedWrites(text: string): void
  /** What the page before this one left. */
  readonly unfinishedWrites: string
}

export interface SecretStore {
  /** What stands in it was written by this installation. A phone's keychain outlives the app that wrote there. */
  readonly endsWithApp?: true
  /** Each window of the browser has its own, until it is closed. */
  readonly isPerWindow?: boolean
  /** Null only when nothing is stored; a locked phone throws, or a pairing would be taken for missing. */
  read(key: string): Promise<string | null>
  write(key: string, text: string): Promise<void>
  remove(key: string): Promise<void>
}

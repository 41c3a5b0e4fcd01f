// Where what the user wrote lies: a store of its own, so that no cache fills it. In a browser several windows share
// it, and their messages.
import { type KeyValueStore, openStore } from './store'

/** Texts by their key; null for what is not there, or goes. */
export type StoredTextChanges = ReadonlyMap<string, string | null>

/** What the windows of one browser share, as each of them reaches it. */
export interface CrossWindowTextStorage {
  /** What lay there when this window opened. */
  readonly initialTexts: Promise<StoredTextChanges>
  /** The same, once it was read. */
  readonly loadedTexts: StoredTextChanges | null
  /** All that lies there now. */
  read(): Promise<StoredTextChanges>
  /**
   * Writes all of it or nothing: what `joined` makes of what lies under the keys. Resolves once it is on the disk. A
   * window that is being closed hears no answer any more, and writes `own` as it is, unless it `canWait`. The other
   * windows are told.
   */
  write(
    own: StoredTextChanges,
    joined: (theirs: StoredTextChanges) => StoredTextChanges,
    canWait: boolean,
  ): Promise<void>
  /** Hears that another window writes. */
  onOtherWindowWrite(listener: () => void): void
  /** Keeps at once, for the next page in this window, what this one has not written yet: a reload ends its writes. */
  saveUnfinishedWrites(text: string): void
  /** What the page before this one left. */
  readonly unfinishedWrites: string
}

export interface BrowserWindowTracker {
  /** Empty where there is only one. */
  readonly own: string
  /** Resolves once the window with this name is closed, however that came. */
  whenClosed(name: string): Promise<void>
  /** Whether this is the only one; false when that can't be known. */
  isAlone(): Promise<boolean>
}

export const userTextStore: KeyValueStore = openStore('tarn-words')
/** Only browsers have one; it then holds the words. */
export const crossWindowTextStorage: CrossWindowTextStorage | null = null
export const browserWindowTracker: BrowserWindowTracker = {
  own: '',
  whenClosed: async () => {},
  isAlone: async () => true,
}
/** Resolves when all of it can be read. */
export const whenUserTextsLoaded: Promise<void> = Promise.resolve()

// Stores what the user has written, such as drafts and unsent messages. It is separate from the other store, so that
// caches can't fill it up.
import { type KeyValueStore, openKeyValueStore } from './store'

/** Texts by key. Null for a text that is missing or to be deleted. */
export type TextChangesByKey = ReadonlyMap<string, string | null>

/** The texts that all windows of one browser share. */
export interface CrossWindowTextStorage {
  /** What was stored when this window opened. */
  readonly initialTexts: Promise<TextChangesByKey>
  /** The value of `initialTexts`, once it has been read. */
  readonly loadedTexts: TextChangesByKey | null
  /** Reads everything that is stored now. */
  read(): Promise<TextChangesByKey>
  /**
   * Writes all changes in `ownChanges` or none, and resolves when they are on the disk. `mergeWithStored` receives the
   * stored texts and returns what to write instead. A hidden window skips this merge, unless `canWait` is true, because
   * it may be closed at any time.
   */
  write(
    ownChanges: TextChangesByKey,
    mergeWithStored: (theirs: TextChangesByKey) => TextChangesByKey,
    canWait: boolean,
  ): Promise<void>
  /** The listener is called when another window writes. */
  onOtherWindowWrite(listener: () => void): void
  /**
   * Stores the writes that a reload would interrupt. This is synchronous. The next page in the same window can then
   * finish them.
   */
  saveUnfinishedWrites(text: string): void
  /** The unfinished writes of the previous page in this window. */
  readonly unfinishedWrites: string
}

export interface BrowserWindowRegistry {
  /**
   * The name of this window. Empty if the app can only have one window. Unlike `currentBrowserWindow.currentWindowId`,
   * it changes when the page is reloaded.
   */
  readonly own: string
  /** Resolves once the window with this name has closed, even if it has crashed. */
  whenClosed(name: string): Promise<void>
  /** Whether no other window is open. False if that is unknown. */
  isAlone(): Promise<boolean>
}

export const unsentTextStore: KeyValueStore = openKeyValueStore('tarn-words')
/** Stores the texts in browsers, instead of `unsentTextStore`. Null on phones. */
export const crossWindowTextStorage: CrossWindowTextStorage | null = null
export const browserWindowRegistry: BrowserWindowRegistry = {
  own: '',
  whenClosed: async () => {},
  isAlone: async () => true,
}
/** Resolves once all texts can be read. Rejects if the browser failed to read them when the app started. */
export const whenUnsentTextsLoaded: Promise<unknown> = Promise.resolve()

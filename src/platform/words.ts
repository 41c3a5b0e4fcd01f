// Where what the user wrote lies: a store of its own, so that no cache fills it. In a browser several windows share
// it, and their messages.
import { type KeyValueStore, openStore } from './store'

/** New texts by their key; null for what goes. */
export type WordChanges = ReadonlyMap<string, string | null>

/** What is kept under a key where another window has made `theirs` of what this one still takes for the latest. */
export type Join = (
  key: string,
  texts: Readonly<Record<'before' | 'theirs' | 'own', string | null>>,
) => string | null

export interface WordStore extends KeyValueStore {
  /** Keeps all of it or nothing. Rejects when it could not be kept; it can be read all the same. */
  write?(changes: WordChanges, join: Join): Promise<void>
  /** Hears what another window changed, or has joined: the keys, with what this one had under them. */
  onOther?(listener: (before: WordChanges) => void): () => void
}

export interface Windows {
  /** Empty where there is only one. */
  readonly own: string
  /** Resolves once the window with this name is closed, however that came. */
  whenClosed(name: string): Promise<void>
  /** Whether this is the only one; false when that can't be known. */
  isAlone(): Promise<boolean>
}

export const words: WordStore = openStore('tarn-words')
export const windows: Windows = { own: '', whenClosed: async () => {}, isAlone: async () => true }
/** Resolves when all of it can be read. */
export const wordsRead: Promise<void> = Promise.resolve()

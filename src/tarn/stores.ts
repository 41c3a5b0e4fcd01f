// The stores that the core is handed: a synchronous one for records, a secure one for the identity.
import type { Stop } from './clock'

export interface KeyValueStore {
  get(key: string): string | null
  set(key: string, text: string): void
  remove(key: string): void
  keys(): string[]
}

/** New texts by their key; null for what goes. */
export type WordChanges = ReadonlyMap<string, string | null>

/** What is kept under a key where another window has made `theirs` of what this one still takes for the latest. */
export type Join = (
  key: string,
  texts: Readonly<Record<'before' | 'theirs' | 'own', string | null>>,
) => string | null

/** Where what the user wrote lies. In a browser several windows share it. */
export interface WordStore extends KeyValueStore {
  /** Keeps all of it or nothing. Rejects when it could not be kept; it can be read all the same. */
  write?(changes: WordChanges, join: Join): Promise<void>
  /** Hears what another window changed, or has joined: the keys, with what this one had under them. */
  onOther?(listener: (before: WordChanges) => void): Stop
}

export interface SecretStore {
  /** What stands in it was written by this installation. A phone's keychain outlives the app that wrote there. */
  readonly endsWithApp?: true
  /** Null only when nothing is stored; a locked phone throws, or a pairing would be taken for missing. */
  read(key: string): Promise<string | null>
  write(key: string, text: string): Promise<void>
  remove(key: string): Promise<void>
}

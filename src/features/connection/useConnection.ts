// The phone's connection to its computer, as every screen reads it.
import { createContext, use } from 'react'
import type { Catalog } from '@/tarn/adapter/records'
import type { Computer } from '@/tarn/pairing/connectionLine'
import type { Pairing, Selection } from '@/tarn/pairing/records'

/** Rebuilt only when one of its members changed; the operations stay the same for the life of the app. */
export interface ConnectionValue {
  /** The stored pairing is still being read; only where the store can't be read at once. */
  restoring: boolean
  /** The paired computer, or none. */
  computers: Computer[]
  computer: Computer | null
  /** Tells one pairing from the next; "no-computer" without one. */
  deviceKey: string
  /** Null while unpaired, and at start until the secure store was read. */
  pairing: Pairing | null
  catalog: Catalog
  /** Null when nothing is hidden. */
  selection: Selection | null
  connected: boolean
  /** When the link was lost; null while connected. */
  lostAt: number | null
  hasEverOpened: boolean
  /** The computer must be updated before this phone can use it. */
  incompatible: boolean
  /** A pairing or a sign-out is running. */
  working: boolean
  error: string | null
  /** A sign-out did not finish; screens offer it again. */
  needsSignOutRetry: boolean
  /** The computer no longer accepts this phone. */
  removed: boolean
  /** The pairing screen is shown over the workspace. */
  pairingOpen: boolean

  openPairing(): void
  closePairing(): void
  rememberName(name: string): void
  /** Pairs through a scanned, pasted or opened text. Never rejects: failures are told in `error`. */
  pair(text: string): Promise<boolean>
  signOut(): Promise<void>
  setError(error: string | null): void
  /** Reads the catalog again. Never rejects. */
  refresh(): Promise<void>
  select(selection: Selection): Promise<void>
  /**
   * One request of the phone's own vocabulary, as "session.rename". A command that is repeated after a failure
   * carries its first id again, so that the computer does it once.
   */
  command(name: string, params?: CommandParams, commandId?: string): Promise<unknown>
}

export type CommandParams = Readonly<Record<string, unknown>>

export const ConnectionContext = createContext<ConnectionValue | null>(null)

export function useConnection(): ConnectionValue {
  const connection = use(ConnectionContext)
  if (!connection) throw new Error('ConnectionProvider is missing')
  return connection
}

/** Whether the computer knows Tarnbots. */
export function useTarnbotTools(): boolean {
  return useConnection().catalog.tarnbotTools === true
}

// The phone's connection to its computer, as every screen reads it.
import { createContext, use, useSyncExternalStore } from 'react'
import type { Catalog, SessionSummary } from '@/tarn/adapter/records'
import type { Stop } from '@/tarn/clock'
import type { RunCommand } from '@/tarn/methods/command'
import type { PairedComputer } from '@/tarn/pairing/connectionLine'
import type { PairingOutcome } from '@/tarn/pairing/incomingPairingLinks'
import type { Pairing, Selection } from '@/tarn/pairing/records'

/** Rebuilt only when one of its members changed; the operations stay the same for the life of the app. */
export interface ConnectionValue extends ConnectionOperations {
  /**
   * What was read of the computer belongs to this object (`cachePerPairing`). Another one begins with each pairing, and when
   * the computer has removed this phone.
   */
  era: object
  /** Whether there is a pairing is still being read: only where its record is missing. */
  restoring: boolean
  /** The paired computer, or none. */
  computers: PairedComputer[]
  computer: PairedComputer | null
  /** Tells one pairing from the next; "no-computer" without one. */
  deviceKey: string
  /** Null while unpaired, and at start until the secure store was read. */
  pairing: Pairing | null
  catalog: Catalog
  /** It was read since the link opened: only what changes from then on is news. */
  catalogIsCurrent: boolean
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
  /** Why the lists of the computer could not be read. */
  error: string | null
  /** Why the last pairing or sign-out has failed. */
  pairingError: string | null
  /** A sign-out did not finish; screens offer it again. */
  needsSignOutRetry: boolean
  /** The computer no longer accepts this phone. */
  removed: boolean
  /** The pairing screen is shown over the workspace. */
  pairingOpen: boolean
}

export interface ConnectionOperations {
  openPairing(): void
  /** Gives up a pairing that is under way there. */
  closePairing(): void
  /** Ends the pairing that is under way, and forgets why the last one has failed. */
  cancelPairing(): void
  rememberName(name: string): void
  /** Pairs through a scanned, pasted or opened text. Never rejects: failures are told in `pairingError`. */
  pair(text: string): Promise<boolean>
  /**
   * The same for a link that the user did not bring: he is asked before the phone leaves its computer. Throws at
   * once when the text is no pairing link.
   */
  redeemIncomingPairing(text: string): Promise<PairingOutcome>
  signOut(): Promise<void>
  /** Tries the link at once. Resolves when it is open, or the try has failed. */
  reconnect(): Promise<void>
  /** Reads the catalog again, with all that was changed until now. Never rejects. */
  refresh(): Promise<void>
  /** Lists this chat from now on also when it isn't among the newest, for as long as the computer has it. */
  keepChatListed(chat: SessionSummary): void
  /** Changes what this phone hides, as it is now in whichever window that was chosen. */
  select(change: (now: Selection) => Selection): Promise<void>
  /**
   * One request of the phone's own vocabulary: `command('session.rename', { conversationId, title })`. What makes something
   * is there once, however often it is asked for after a lost answer.
   */
  command: RunCommand
}

/** What the provider hands down. */
export interface ConnectionStore {
  readonly subscribe: (listener: () => void) => Stop
  readonly value: () => ConnectionValue
}

export const ConnectionContext = createContext<ConnectionStore | null>(null)

export function useConnectionStore(): ConnectionStore {
  const source = use(ConnectionContext)
  if (!source) throw new Error('ConnectionProvider is missing')
  return source
}

export function useConnection(): ConnectionValue {
  const { subscribe, value } = useConnectionStore()
  return useSyncExternalStore(subscribe, value, value)
}

/** Null while unpaired, and where no connection is lent. */
export function useComputerOrigin(): string | null {
  const source = use(ConnectionContext)
  const read = () => source?.value().pairing?.identity.origin.replace(/\/+$/, '') ?? null
  return useSyncExternalStore(source?.subscribe ?? (() => () => {}), read, read)
}

/** Whether the computer knows Tarnbots. */
export function useTarnbotTools(): boolean {
  const { subscribe, value } = useConnectionStore()
  const read = () => value().catalog.tarnbotTools === true
  return useSyncExternalStore(subscribe, read, read)
}

/** Which computer it is, for those who need not be drawn whenever one of its lists changes. */
export function useComputerId(): string | undefined {
  const source = use(ConnectionContext)
  const read = () => source?.value().computer?.id
  return useSyncExternalStore(source?.subscribe ?? neverChanges, read, read)
}

/** For those whom nothing else of the connection concerns. */
export function useIsComputerConnected(): boolean {
  const { subscribe, value } = useConnectionStore()
  const read = () => value().connected
  return useSyncExternalStore(subscribe, read, read)
}

/** For rows that are also drawn where there is no connection, as in the gallery: there nothing is out of reach. */
export function useIsComputerReachable(): boolean {
  const source = use(ConnectionContext)
  const read = () => source?.value().connected ?? true
  return useSyncExternalStore(source?.subscribe ?? neverChanges, read, read)
}

const neverChanges = () => () => {}

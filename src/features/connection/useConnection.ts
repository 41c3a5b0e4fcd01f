// Gives screens access to the phone's connection to its computer.
import { createContext, use, useSyncExternalStore } from 'react'
import type { Catalog, SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import type { Stop } from '@/tarn/clock'
import type { RunCommand } from '@/tarn/methods/command'
import type { PairedComputer } from '@/tarn/pairing/connectionStatus'
import type { PairingOutcome } from '@/tarn/pairing/incomingPairingLinks'
import type { Pairing, Selection } from '@/tarn/pairing/pairedComputerRecords'

/** The state of the connection and its operations. This object is replaced only when one of its members changes. */
export interface ConnectionValue extends ComputerConnectionOperations {
  /**
   * Identifies the pairing, and is replaced when the pairing changes or ends. Caches of the computer's data belong to
   * this object, see `cachePerPairing`.
   */
  era: object
  /**
   * True while the app is finding out whether the phone is paired. This is only necessary if the stored pairing record
   * is missing.
   */
  restoring: boolean
  /** Contains the paired computer, or is empty. */
  computers: PairedComputer[]
  computer: PairedComputer | null
  /** Identifies the pairing; "no-computer" if there is none. */
  deviceKey: string
  /** Null while unpaired, and after the start until the credential has been loaded. */
  pairing: Pairing | null
  catalog: Catalog
  /**
   * True if the lists have been loaded since the link opened. Only later changes count as new, for example for
   * notifications.
   */
  catalogIsCurrent: boolean
  /** Null if nothing is hidden. */
  selection: Selection | null
  connected: boolean
  /** When the link was lost; null while connected. */
  lostAt: number | null
  /** Whether the phone has been connected since the app started, or since the last sign-out. */
  hasEverOpened: boolean
  /** The computer must be updated before this phone can use it. */
  incompatible: boolean
  /** A pairing or a sign-out is running. */
  working: boolean
  /** A sign-out is running. A pairing may already be waiting for it. */
  isSigningOut: boolean
  /** Why the computer's lists couldn't be loaded. */
  error: string | null
  /** Why the last pairing or sign-out failed. */
  pairingError: string | null
  /** A sign-out didn't finish. Screens offer to try it again. */
  needsSignOutRetry: boolean
  /** The computer no longer accepts this phone. */
  removed: boolean
  /** The pairing screen is shown over the workspace. */
  pairingOpen: boolean
}

export interface ComputerConnectionOperations {
  openPairing(): void
  /** Also cancels a pairing attempt that was started on the pairing screen. */
  closePairing(): void
  /** Cancels the current pairing attempt and clears `pairingError`. */
  cancelPairing(): void
  rememberName(name: string): void
  /**
   * Pairs the phone with the code that the user has scanned, pasted or opened. Never rejects: failures are reported in
   * `pairingError`.
   */
  pair(text: string): Promise<boolean>
  /**
   * Like `pair`, for a link from outside the app. The user is asked first, because any web page can open such a link.
   * Throws at once if the text isn't a pairing link.
   */
  redeemIncomingPairing(text: string): Promise<PairingOutcome>
  signOut(): Promise<void>
  /** Tries to connect at once. Resolves when the link is open or the attempt has failed. */
  reconnect(): Promise<void>
  /**
   * Loads the catalog again, with all changes that were made until now. If the link is offline, it also tries to connect
   * at once. Never rejects.
   */
  refresh(): Promise<void>
  /** Keeps this chat in the lists even if it isn't among the newest, until it is deleted or archived. */
  addAlwaysListedChat(chat: SessionSummary): void
  /**
   * Changes what this phone hides. `change` receives the latest selection, which may come from another browser window.
   */
  select(change: (now: Selection) => Selection): Promise<void>
  /**
   * Sends one request, for example `command('session.rename', { conversationId, title })`. A request that creates
   * something can be repeated after a lost response, without creating it twice.
   */
  command: RunCommand
}

/** Provided by `ConnectionProvider`. */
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

/** Null while unpaired, and outside a `ConnectionProvider`. */
export function useComputerWebOrigin(): string | null {
  const source = use(ConnectionContext)
  const read = () => source?.value().pairing?.identity.origin.replace(/\/+$/, '') ?? null
  return useSyncExternalStore(source?.subscribe ?? (() => () => {}), read, read)
}

/** Whether the computer supports Tarnbots. */
export function useTarnbotTools(): boolean {
  const { subscribe, value } = useConnectionStore()
  const read = () => value().catalog.tarnbotTools === true
  return useSyncExternalStore(subscribe, read, read)
}

/**
 * Returns the id of the paired computer. Unlike `useConnection`, doesn't rerender the component whenever one of the
 * computer's lists changes.
 */
export function useComputerId(): string | undefined {
  const source = use(ConnectionContext)
  const read = () => source?.value().computer?.id
  return useSyncExternalStore(source?.subscribe ?? neverChanges, read, read)
}

/** Use this instead of `useConnection` in components that need nothing else from the connection. */
export function useIsComputerConnected(): boolean {
  const { subscribe, value } = useConnectionStore()
  const read = () => value().connected
  return useSyncExternalStore(subscribe, read, read)
}

/**
 * For rows that are also shown without a `ConnectionProvider`, as in the component gallery. Without a provider, this is
 * always true.
 */
export function useIsComputerConnectedOrUnknown(): boolean {
  const source = use(ConnectionContext)
  const read = () => source?.value().connected ?? true
  return useSyncExternalStore(source?.subscribe ?? neverChanges, read, read)
}

const neverChanges = () => () => {}

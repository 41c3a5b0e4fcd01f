// Determines what to tell the user about the connection, depending on how long it has been lost.
import type { LinkState } from '../link/desktopRpcLink'
import type { Desktop } from './pairedComputerRecords'

/** Whether the link is open, or since when it has been lost. */
export interface LinkClock {
  readonly connected: boolean
  /** When the current outage began. Null while connected, and before the first event. */
  readonly lostAt: number | null
  readonly hasEverOpened: boolean
}

export const LINK_CLOCK_START: LinkClock = { connected: false, lostAt: null, hasEverOpened: false }

export type LinkEvent =
  | { kind: 'link'; state: LinkState }
  /** The lists were requested. `linkOpen` says whether the link was open when the request ended. */
  | { kind: 'read'; ok: boolean; linkOpen: boolean }

/** Whether the link is open after this event. */
export function connectedAfter(linkEvent: LinkEvent): boolean {
  return linkEvent.kind === 'link' ? linkEvent.state === 'open' : linkEvent.linkOpen
}

/** Applies an event to the clock. Returns the same object if the event changes nothing. */
export function watchLink(previousClock: LinkClock, linkEvent: LinkEvent, now: number): LinkClock {
  const connected = connectedAfter(linkEvent)
  const lostAt = connected ? null : (previousClock.lostAt ?? now)
  const hasEverOpened = previousClock.hasEverOpened || connected
  const same =
    connected === previousClock.connected &&
    lostAt === previousClock.lostAt &&
    hasEverOpened === previousClock.hasEverOpened
  return same ? previousClock : { connected, lostAt, hasEverOpened }
}

/** The banner shows nothing for shorter outages. */
export const NETWORK_OUTAGE_HOLD_MS = 1500
export const CONNECTING_AFTER_MS = 2000
export const UNREACHABLE_AFTER_MS = 10_000

export type ConnectionLineState =
  'none' | 'removed' | 'incompatible' | 'unreachable' | 'reconnecting' | 'connecting'

export interface ConnectionBannerInput {
  computer: PairedComputer | null
  connected: boolean
  /** The connection reports an error. */
  failed: boolean
  removed: boolean
  incompatible?: boolean
  hasEverOpened?: boolean
  /** How long the link has been lost; 0 while it is open. */
  waitingMs: number
}

/** Which message the connection banner shows. */
export function connectionLine(input: ConnectionBannerInput): ConnectionLineState {
  const { waitingMs } = input
  if (!input.computer) return 'none'
  if (input.removed) return 'removed'
  if (input.incompatible) return 'incompatible'
  if (input.connected || waitingMs < NETWORK_OUTAGE_HOLD_MS) return 'none'
  if (input.failed || waitingMs >= UNREACHABLE_AFTER_MS) return 'unreachable'
  if (input.hasEverOpened) return 'reconnecting'
  return waitingMs >= CONNECTING_AFTER_MS ? 'connecting' : 'none'
}

export interface PairedComputer {
  id: string
  name: string
}

/** The phone can be paired with only one computer, so the list has at most one item. */
export function computerList(pairedDesktop: Desktop | null): {
  computers: PairedComputer[]
  computer: PairedComputer | null
} {
  if (!pairedDesktop) return { computers: [], computer: null }
  const computer = { id: pairedDesktop.fingerprint, name: pairedDesktop.name }
  return { computers: [computer], computer }
}

/** Which of the app's three root screens to show. */
export function shellScreen(rootScreenConditions: {
  restoring: boolean
  pairingOpen: boolean
  computer: PairedComputer | null
}): 'restoring' | 'workspace' | 'pairing' {
  if (rootScreenConditions.restoring) return 'restoring'
  return rootScreenConditions.computer && !rootScreenConditions.pairingOpen ? 'workspace' : 'pairing'
}

/** "localhost", an IPv4 address, or text that looks like an IPv6 address. May end with a port. */
const BARE_ADDRESS = /^(?:localhost|\d{1,3}(?:\.\d{1,3}){3}|\[?[\da-f]*(?::[\da-f]*){2,}\]?)(?::\d+)?$/i

/**
 * Returns the name that the computer reports, or else the stored name. Returns null if the stored name is only an
 * address.
 */
export function computerTitle(reportedName?: string | null, stored?: string | null): string | null {
  const name = reportedName?.trim()
  if (name) return name
  const storedName = stored?.trim()
  return storedName && !BARE_ADDRESS.test(storedName) ? storedName : null
}

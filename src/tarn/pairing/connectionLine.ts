// What to tell of the link: since when it is gone, whether that is worth a word yet, and which word.
import type { LinkState } from '../link/desktopLink'
import type { Desktop } from './records'

export interface LinkClock {
  readonly connected: boolean
  /** The first moment of the present loss; null while connected and before anything happened. */
  readonly lostAt: number | null
  readonly hasEverOpened: boolean
}

export const LINK_CLOCK_START: LinkClock = { connected: false, lostAt: null, hasEverOpened: false }

export type LinkEvent =
  | { kind: 'link'; state: LinkState }
  /** The lists were asked for. `linkOpen` tells how the link was when that ended. */
  | { kind: 'read'; ok: boolean; linkOpen: boolean }

export function connectedAfter(event: LinkEvent): boolean {
  return event.kind === 'link' ? event.state === 'open' : event.linkOpen
}

/** The same clock when the event tells nothing new. */
export function watchLink(clock: LinkClock, event: LinkEvent, now: number): LinkClock {
  const connected = connectedAfter(event)
  const lostAt = connected ? null : (clock.lostAt ?? now)
  const hasEverOpened = clock.hasEverOpened || connected
  const same =
    connected === clock.connected && lostAt === clock.lostAt && hasEverOpened === clock.hasEverOpened
  return same ? clock : { connected, lostAt, hasEverOpened }
}

export const NETWORK_OUTAGE_HOLD_MS = 1500
export const CONNECTING_AFTER_MS = 2000
export const UNREACHABLE_AFTER_MS = 10_000

export type ConnectionLineState =
  'none' | 'removed' | 'incompatible' | 'unreachable' | 'reconnecting' | 'connecting'

export interface ConnectionLook {
  computer: Computer | null
  connected: boolean
  /** The connection reports an error. */
  failed: boolean
  removed: boolean
  incompatible?: boolean
  hasEverOpened?: boolean
  /** Since the link was lost; 0 while it is not. */
  waitingMs: number
}

export function connectionLine(look: ConnectionLook): ConnectionLineState {
  const { waitingMs } = look
  if (!look.computer) return 'none'
  if (look.removed) return 'removed'
  if (look.incompatible) return 'incompatible'
  if (look.connected || waitingMs < NETWORK_OUTAGE_HOLD_MS) return 'none'
  if (look.failed || waitingMs >= UNREACHABLE_AFTER_MS) return 'unreachable'
  if (look.hasEverOpened) return 'reconnecting'
  return waitingMs >= CONNECTING_AFTER_MS ? 'connecting' : 'none'
}

export interface Computer {
  id: string
  name: string
}

export function computerList(desktop: Desktop | null): { computers: Computer[]; computer: Computer | null } {
  if (!desktop) return { computers: [], computer: null }
  const computer = { id: desktop.fingerprint, name: desktop.name }
  return { computers: [computer], computer }
}

/** Which of the app's three faces to show. */
export function shellScreen(look: {
  restoring: boolean
  pairingOpen: boolean
  computer: Computer | null
}): 'restoring' | 'workspace' | 'pairing' {
  if (look.restoring) return 'restoring'
  return look.computer && !look.pairingOpen ? 'workspace' : 'pairing'
}

/** "localhost", an IPv4 address or something like an IPv6 one, perhaps with a port. */
const BARE_ADDRESS = /^(?:localhost|\d{1,3}(?:\.\d{1,3}){3}|\[?[\da-f]*(?::[\da-f]*){2,}\]?)(?::\d+)?$/i

/** What the computer calls itself, else the name it was stored with; null when that is only an address. */
export function computerTitle(reported?: string | null, stored?: string | null): string | null {
  const name = reported?.trim()
  if (name) return name
  const kept = stored?.trim()
  return kept && !BARE_ADDRESS.test(kept) ? kept : null
}

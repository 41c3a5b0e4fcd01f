// What screens see of the connection, and how each step of pairing and signing out changes it.

import { t } from '@/i18n'
import { SIGN_OUT_UNFINISHED } from '@/i18n/failures/signs'
import { LINK_CLOCK_START, type LinkClock } from '@/tarn/pairing/connectionLine'
import { type BootSnapshot, EMPTY_CATALOG } from '@/tarn/pairing/pairingStore'
import type { PairingEvent } from '@/tarn/pairing/phonePairing'
import type { Desktop } from '@/tarn/pairing/records'
import type { ConnectionValue } from './useConnection'

export interface ConnectionState
  extends Pick<
    ConnectionValue,
    | 'era'
    | 'restoring'
    | 'pairing'
    | 'catalog'
    | 'catalogIsCurrent'
    | 'selection'
    | 'incompatible'
    | 'working'
    | 'error'
    | 'pairingError'
    | 'needsSignOutRetry'
    | 'removed'
    | 'pairingOpen'
  > {
  /** The computer to show before its credential has been read. */
  desktop: Desktop | null
  clock: LinkClock
}

const unpaired = () => ({
  era: {},
  restoring: false,
  desktop: null,
  pairing: null,
  catalog: EMPTY_CATALOG,
  catalogIsCurrent: false,
  selection: null,
  clock: LINK_CLOCK_START,
  incompatible: false,
  error: null,
  removed: false,
  pairingOpen: false,
})

/** The first frame already shows the computer and its lists. */
export function connectionAtStart(boot: BootSnapshot): ConnectionState {
  const { desktop, catalog, selection, fence, isOpen } = boot
  return {
    ...unpaired(),
    restoring: isOpen,
    desktop: fence ? null : desktop,
    catalog,
    selection,
    working: false,
    pairingError: fence ? t(SIGN_OUT_UNFINISHED) : null,
    needsSignOutRetry: fence,
  }
}

export function connectionAfter(state: ConnectionState, event: PairingEvent): ConnectionState {
  switch (event.kind) {
    case 'restored':
      return { ...state, desktop: event.pairing.desktop, pairing: event.pairing }
    case 'not restored':
      return {
        ...state,
        ...unpaired(),
        pairingError: event.error ?? state.pairingError,
        needsSignOutRetry: event.needsSignOut,
      }
    case 'pairing':
      return { ...state, working: true, pairingError: null }
    case 'paired':
      return {
        ...state,
        ...unpaired(),
        // The new link's states move it on; starting anew would forget that the phone was ever connected.
        clock: state.clock,
        desktop: event.pairing.desktop,
        pairing: event.pairing,
        selection: event.selection,
        needsSignOutRetry: false,
      }
    case 'not paired':
      return { ...state, pairingError: event.error }
    case 'signing out':
      return { ...state, ...unpaired(), working: true, pairingError: null, needsSignOutRetry: true }
    case 'signed out':
      return { ...state, pairingError: null, needsSignOutRetry: false }
    case 'not signed out':
      return { ...state, pairingError: event.error }
    case 'settled':
      return { ...state, working: false }
  }
}

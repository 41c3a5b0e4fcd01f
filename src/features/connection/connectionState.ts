// The connection's state as screens see it, and how each event of pairing and signing out changes it.

import { t } from '@/i18n'
import { SIGN_OUT_UNFINISHED_TEXT } from '@/i18n/failures/knownFailureMessages'
import { LINK_CLOCK_START, type LinkClock } from '@/tarn/pairing/connectionStatus'
import type { Desktop } from '@/tarn/pairing/pairedComputerRecords'
import type { PairingEvent } from '@/tarn/pairing/pairingManager'
import { type BootSnapshot, EMPTY_WORKSPACE_CATALOG } from '@/tarn/pairing/pairingStore'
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
    | 'isSigningOut'
    | 'error'
    | 'pairingError'
    | 'needsSignOutRetry'
    | 'removed'
    | 'pairingOpen'
  > {
  /** The paired computer. Known before its credential has been loaded. */
  desktop: Desktop | null
  linkClock: LinkClock
}

const unpairedState = () => ({
  era: {},
  restoring: false,
  desktop: null,
  pairing: null,
  catalog: EMPTY_WORKSPACE_CATALOG,
  catalogIsCurrent: false,
  selection: null,
  linkClock: LINK_CLOCK_START,
  incompatible: false,
  error: null,
  removed: false,
  pairingOpen: false,
})

/** Includes the stored computer and its lists, so that the first frame can show them. */
export function initialConnectionState(bootSnapshot: BootSnapshot): ConnectionState {
  // `fence` is true if a sign-out was started but not finished.
  const { desktop, catalog, selection, fence, mayHavePairing } = bootSnapshot
  return {
    ...unpairedState(),
    restoring: mayHavePairing,
    desktop: fence ? null : desktop,
    catalog,
    selection,
    working: false,
    isSigningOut: false,
    pairingError: fence ? t(SIGN_OUT_UNFINISHED_TEXT) : null,
    needsSignOutRetry: fence,
  }
}

export function nextConnectionState(state: ConnectionState, event: PairingEvent): ConnectionState {
  switch (event.kind) {
    case 'restored':
      return { ...state, desktop: event.pairing.desktop, pairing: event.pairing }
    case 'not restored':
      return {
        ...state,
        ...unpairedState(),
        pairingError: event.error ?? state.pairingError,
        needsSignOutRetry: event.needsSignOut,
      }
    case 'pairing':
      return { ...state, working: true, pairingError: null }
    case 'paired':
      return {
        ...state,
        ...unpairedState(),
        // Keep `linkClock`: a new one would say that the phone has never been connected. Events of the new link update
        // it.
        linkClock: state.linkClock,
        desktop: event.pairing.desktop,
        pairing: event.pairing,
        selection: event.selection,
        // A sign-out may have failed while this pairing was waiting for it.
        pairingError: null,
        needsSignOutRetry: false,
      }
    case 'not paired':
      return { ...state, pairingError: event.error }
    case 'signing out':
      return {
        ...state,
        ...unpairedState(),
        working: true,
        isSigningOut: true,
        pairingError: null,
        needsSignOutRetry: true,
      }
    case 'signed out':
      return { ...state, isSigningOut: false, pairingError: null, needsSignOutRetry: false }
    case 'not signed out':
      return { ...state, isSigningOut: false, pairingError: event.error }
    case 'settled':
      return { ...state, working: false }
  }
}

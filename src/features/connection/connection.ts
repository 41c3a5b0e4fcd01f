// The phone's connection to its computer: its state and its operations. Screens access it through `useConnection`.

import { plainFailure } from '@/i18n/failures/plainFailureText'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import { type ComputerAdapterRegistry, NOT_PAIRED_TEXT } from '@/tarn/adapter/adapterRegistry'
import type { Stop } from '@/tarn/clock'
import { ListenerSet, waitUntil } from '@/tarn/listeners'
import type { RunCommand } from '@/tarn/methods/command'
import { computerList, type LinkEvent, watchLink } from '@/tarn/pairing/connectionStatus'
import { NOTHING_HIDDEN } from '@/tarn/pairing/hiddenWorkspaceItems'
import type { Desktop, Pairing } from '@/tarn/pairing/pairedComputerRecords'
import { type PairingDependencies, type PairingEvent, PairingManager } from '@/tarn/pairing/pairingManager'
import { bindPairingScope, pairingScope } from '@/tarn/pairing/pairingStorageScope'
import {
  type BootSnapshot,
  createPairedComputerRecord,
  EMPTY_WORKSPACE_CATALOG,
} from '@/tarn/pairing/pairingStore'
import { type ConnectionState, initialConnectionState, nextConnectionState } from './connectionState'
import { monitorConnection } from './monitorConnection'
import { pairingEndListeners } from './pairingEndListeners'
import { ProjectAndChatListsLoader } from './projectAndChatListsLoader'
import type { ComputerConnectionOperations, ConnectionStore, ConnectionValue } from './useConnection'

export interface ComputerConnectionDependencies
  extends Omit<
    PairingDependencies,
    'whenInForeground' | 'isPhoneRemoved' | 'onEvent' | 'releaseAdapter' | 'refresh'
  > {
  readonly computerAdapters: Pick<
    ComputerAdapterRegistry,
    'adapterFor' | 'connectedSince' | 'releaseAdapter' | 'disposeAdapter'
  >
  readonly app: AppLifecycle
  /** Calls the listener when the phone goes online or switches to another network. */
  onNetworkChange(listener: () => void): Stop
}

/** Whether the app is in the foreground. */
export interface AppLifecycle {
  state(): string
  onChange(listener: (state: string) => void): Stop
}

export class ComputerConnection implements ConnectionStore {
  readonly dependencies: ComputerConnectionDependencies
  readonly pairingManager: PairingManager
  readonly catalogLoader: ProjectAndChatListsLoader
  private readonly bootSnapshot: BootSnapshot
  private readonly listeners = new ListenerSet()
  private state: ConnectionState
  private publishedValue: ConnectionValue
  private stopMonitoring: Stop | null = null

  constructor(dependencies: ComputerConnectionDependencies) {
    this.dependencies = dependencies
    this.catalogLoader = new ProjectAndChatListsLoader(this)
    this.pairingManager = new PairingManager({
      ...dependencies,
      whenInForeground: () =>
        waitUntil(dependencies.app.onChange, () => dependencies.app.state() === 'active'),
      isPhoneRemoved: () => this.state.removed,
      onEvent: event => this.onPairingEvent(event),
      releaseAdapter: pairing => dependencies.computerAdapters.releaseAdapter(pairing),
      refresh: () => this.catalogLoader.refresh(),
    })
    this.bootSnapshot = dependencies.pairingStore.readDataForFirstFrame()
    this.state = initialConnectionState(this.bootSnapshot)
    this.publishedValue = {
      ...stateFields(this.state),
      ...computerFields(this.state.desktop),
      ...createOperations(this),
    }
    const { desktop } = this.state
    bindPairingScope(desktop && pairingScope(desktop))
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  readonly value = (): ConnectionValue => this.publishedValue

  /**
   * Loads the credential of the stored pairing and connects. The returned function ends the pairing's connection and
   * all listeners.
   */
  readonly start = (): Stop => {
    this.pairingManager.restorePairing(this.bootSnapshot)
    return () => {
      this.stopMonitoring?.()
      this.pairingManager.dispose()
    }
  }

  /** Handles a pairing link that was opened outside the app. */
  readonly openLink = (url: string, wasAppRunning: boolean): void => {
    try {
      this.pairingManager.redeemIncomingPairing(url, wasAppRunning)
    } catch (failure) {
      this.updateState({ pairingError: plainFailure(failure) })
    }
  }

  updateState(change: Partial<ConnectionState>): void {
    this.setState({ ...this.state, ...change })
  }

  /** Applies what the user has hidden or shown in another window of the same browser. */
  syncHiddenItemsAcrossWindows(): void {
    const { desktop } = this.state
    const { pairingStore } = this.dependencies
    if (!desktop || !pairingStore.haveHiddenItemsChangedElsewhere(desktop.fingerprint)) return
    this.updateState({ selection: pairingStore.readHiddenWorkspaceItems(desktop.fingerprint) })
  }

  /** Updates whether the phone is connected and, if not, when the connection was lost. */
  updateConnectionStatus(event: LinkEvent): void {
    const linkClock = watchLink(this.state.linkClock, event, this.dependencies.clock.now())
    this.updateState({ linkClock, ...(!linkClock.connected && { catalogIsCurrent: false }) })
  }

  /**
   * Called when the computer has removed this phone. Deletes the computer's data. Keeps what the user has written, and
   * the computer's record for pairing again.
   */
  clearRemovedPairingData(pairing: Pairing): void {
    if (this.pairingManager.current !== pairing) return
    // If another window has paired again, keep the stored data, because it belongs to the new pairing.
    if (this.pairingManager.wasReplacedByOtherWindow(pairing)) {
      this.updateState({ removed: true })
      return
    }
    const { desktop } = pairing
    const isFirstReport = !this.state.removed
    if (isFirstReport) {
      this.stopMonitoring?.()
      this.dependencies.computerAdapters.disposeAdapter(pairing)
      desktop.name = createPairedComputerRecord(desktop.fingerprint, desktop.deviceId).name
    }
    this.dependencies.forgetComputer(desktop.fingerprint, true)
    this.updateState({
      ...(isFirstReport && { era: {}, desktop: { ...desktop } }),
      removed: true,
      error: null,
      catalog: EMPTY_WORKSPACE_CATALOG,
      catalogIsCurrent: false,
    })
    this.dependencies.pairingStore.clearComputerData(desktop.fingerprint)
    try {
      this.pairingManager.savePairedComputer(pairing)
      this.dependencies.pairingStore.writeWorkspaceCatalog(
        desktop.fingerprint,
        JSON.stringify(EMPTY_WORKSPACE_CATALOG),
      )
    } catch {
      // If this fails, the phone finds out again after the next start that it was removed.
    }
    if (isFirstReport) this.stopMonitoring = monitorConnection(this, pairing)
  }

  /** Notifies screens only if something changed. */
  private setState(state: ConnectionState): void {
    const before = this.state
    if (Object.entries(state).every(([field, value]) => Reflect.get(before, field) === value)) return
    this.state = state
    if (state.era !== before.era) pairingEndListeners.notify()
    const hasOtherDesktop = state.desktop !== before.desktop
    this.publishedValue = {
      ...this.publishedValue,
      ...stateFields(state),
      ...(hasOtherDesktop && computerFields(state.desktop)),
    }
    this.listeners.notify()
  }

  private onPairingEvent(event: PairingEvent): void {
    this.setState(nextConnectionState(this.state, event))
    const { pairing } = this.state
    if (event.kind === 'signing out' || event.kind === 'paired') this.stopMonitoring?.()
    if (pairing && (event.kind === 'restored' || event.kind === 'paired')) {
      this.stopMonitoring = monitorConnection(this, pairing)
    }
  }
}

function computerFields(desktop: Desktop | null) {
  return { ...computerList(desktop), deviceKey: desktop?.deviceId || 'no-computer' }
}

function stateFields({ desktop: _, linkClock, ...state }: ConnectionState) {
  return { ...state, ...linkClock }
}

function createOperations(connection: ComputerConnection): ComputerConnectionOperations {
  const { pairingManager, catalogLoader, dependencies } = connection
  const cancelPairing = () => {
    pairingManager.cancelPairing()
    connection.updateState({ pairingError: null })
  }
  return {
    openPairing: () => connection.updateState({ pairingOpen: true }),
    closePairing() {
      cancelPairing()
      connection.updateState({ pairingOpen: false })
    },
    cancelPairing,
    pair: text => pairingManager.pair(text),
    redeemIncomingPairing: text => pairingManager.redeemIncomingPairing(text),
    signOut: () => pairingManager.signOut(),
    reconnect: async () => {
      if (!pairingManager.current) return
      const { link } = dependencies.computerAdapters.adapterFor(pairingManager.current)
      link.wake('long')
      await waitUntil(
        listener => link.onState(listener),
        () => link.currentState !== 'connecting',
      )
    },
    refresh() {
      const { current } = pairingManager
      if (current && !connection.value().removed) {
        const { link } = dependencies.computerAdapters.adapterFor(current)
        // Connect now instead of after the retry delay. Don't restart an attempt that is already running.
        if (link.currentState === 'offline') link.wake()
      }
      return catalogLoader.refreshAfterChange()
    },
    addAlwaysListedChat: chat => catalogLoader.addAlwaysListedChat(chat),
    async select(changeHiddenItems) {
      if (!pairingManager.current) return
      connection.syncHiddenItemsAcrossWindows()
      const selection = changeHiddenItems(connection.value().selection ?? NOTHING_HIDDEN)
      try {
        dependencies.pairingStore.writeHiddenWorkspaceItems(
          pairingManager.current.desktop.fingerprint,
          selection,
        )
      } catch {
        // If the selection can't be saved, it applies until the app is closed.
      }
      connection.updateState({ selection })
      // Load other chats in place of those that are now hidden.
      void catalogLoader.refreshAfterChange()
    },
    rememberName(computerName) {
      const name = computerName.trim()
      const { current } = pairingManager
      if (!current || !name || name === current.desktop.name) return
      // Changes the record in place: a new pairing object would reset everything that belongs to the computer.
      current.desktop.name = name
      connection.updateState({ desktop: { ...current.desktop } })
      try {
        pairingManager.savePairedComputer(current)
      } catch {
        // If this fails, the computer will report its name again.
      }
    },
    // The cast is safe: `request` returns what the method called `name` returns.
    command: (async (name, params, commandId) => {
      const { era } = connection.value()
      // In the first frame, wait until the credential has been loaded. If the pairing changes in the meantime, the
      // request must not go to the other computer.
      const paired = pairingManager.current ?? (await pairingManager.whenRestored())
      if (!paired || connection.value().era !== era) throw new UserFacingError(NOT_PAIRED_TEXT)
      return dependencies.computerAdapters.adapterFor(paired).request(name, params as object, commandId)
    }) as RunCommand,
  }
}

// The phone's one connection to its computer: what screens know of it, from the first frame on, and what they can
// do with it. They read it through `useConnection`.

import { plainFailure } from '@/i18n/failures/plainFailure'
import { UserFacingError } from '@/i18n/failures/userFacingError'
import { type ComputerAdapterRegistry, NOT_PAIRED_TEXT } from '@/tarn/adapter/adapterRegistry'
import type { Stop } from '@/tarn/clock'
import { Listeners, waitUntil } from '@/tarn/listeners'
import type { RunCommand } from '@/tarn/methods/command'
import { computerList, type LinkEvent, watchLink } from '@/tarn/pairing/connectionLine'
import { type PairingEvent, PairingManager, type PairingServices } from '@/tarn/pairing/pairingManager'
import { bindPairingScope, pairingScope } from '@/tarn/pairing/pairingScope'
import {
  type BootSnapshot,
  createPairedComputerRecord,
  EMPTY_WORKSPACE_CATALOG,
} from '@/tarn/pairing/pairingStore'
import type { Desktop, Pairing } from '@/tarn/pairing/records'
import { NOTHING_HIDDEN } from '@/tarn/pairing/selection'
import { type ConnectionState, initialConnectionState, nextConnectionState } from './connectionState'
import { monitorConnection } from './monitorConnection'
import { pairingEndListeners } from './pairingEndListeners'
import type { ConnectionOperations, ConnectionStore, ConnectionValue } from './useConnection'
import { WorkspaceCatalogLoader } from './workspaceCatalogLoader'

export interface ConnectionServices
  extends Omit<PairingServices, 'whenInForeground' | 'onEvent' | 'releaseAdapter' | 'refresh'> {
  readonly adapters: Pick<ComputerAdapterRegistry, 'adapterFor' | 'releaseAdapter' | 'resetAdapter'>
  readonly app: AppStateSource
  /** Tells when the phone has a network again, or another one. */
  onNetworkChange(listener: () => void): Stop
}

/** Whether the app is in front of the user. */
export interface AppStateSource {
  state(): string
  onChange(listener: (state: string) => void): Stop
}

export class ComputerConnection implements ConnectionStore {
  readonly services: ConnectionServices
  readonly pairingManager: PairingManager
  readonly catalogLoader: WorkspaceCatalogLoader
  private readonly bootSnapshot: BootSnapshot
  private readonly listeners = new Listeners()
  private state: ConnectionState
  private publishedValue: ConnectionValue
  private stopMonitoring: Stop | null = null

  constructor(services: ConnectionServices) {
    this.services = services
    this.catalogLoader = new WorkspaceCatalogLoader(this)
    this.pairingManager = new PairingManager({
      ...services,
      whenInForeground: () => waitUntil(services.app.onChange, () => services.app.state() === 'active'),
      onEvent: event => this.onPairingEvent(event),
      releaseAdapter: pairing => services.adapters.releaseAdapter(pairing),
      refresh: () => this.catalogLoader.refresh(),
    })
    this.bootSnapshot = services.pairingStore.readBootSnapshot()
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

  /** Reads the credential of the stored pairing and goes to work. The stop lets go of everything. */
  readonly start = (): Stop => {
    this.pairingManager.restore(this.bootSnapshot)
    return () => {
      this.stopMonitoring?.()
      this.pairingManager.dispose()
    }
  }

  /** A link from outside the app. */
  readonly openLink = (url: string, isOpenedNow: boolean): void => {
    try {
      this.pairingManager.redeemIncomingPairing(url, isOpenedNow)
    } catch (failure) {
      this.updateState({ pairingError: plainFailure(failure) })
    }
  }

  updateState(change: Partial<ConnectionState>): void {
    this.setState({ ...this.state, ...change })
  }

  /** What another window of the browser hides on this phone is hidden here, too. */
  reloadHiddenItems(): void {
    const { desktop } = this.state
    const { pairingStore } = this.services
    if (!desktop || !pairingStore.hasWorkspaceSelectionChanged(desktop.fingerprint)) return
    this.updateState({ selection: pairingStore.readWorkspaceSelection(desktop.fingerprint) })
  }

  /** Keeps the time since which the link is gone. */
  reportLinkEvent(event: LinkEvent): void {
    const clock = watchLink(this.state.linkClock, event, this.services.clock.now())
    this.updateState({ linkClock: clock, ...(!clock.connected && { catalogIsCurrent: false }) })
  }

  /** The computer no longer knows this phone, which keeps nothing of it but the way back and the user's own words. */
  clearRemovedPairing(pairing: Pairing): void {
    if (this.pairingManager.current !== pairing) return
    // What is kept belongs to the new pairing, which this window is about to take up.
    if (this.pairingManager.isReplacedByOtherWindow(pairing)) {
      this.updateState({ removed: true })
      return
    }
    const { desktop } = pairing
    const isFirstReport = !this.state.removed
    if (isFirstReport) {
      this.stopMonitoring?.()
      this.services.adapters.resetAdapter(pairing)
      desktop.name = createPairedComputerRecord(desktop.fingerprint, desktop.deviceId).name
    }
    this.services.forgetComputer(desktop.fingerprint)
    this.updateState({
      ...(isFirstReport && { era: {}, desktop: { ...desktop } }),
      removed: true,
      error: null,
      catalog: EMPTY_WORKSPACE_CATALOG,
      catalogIsCurrent: false,
    })
    this.services.pairingStore.clearComputerData(desktop.fingerprint)
    try {
      this.pairingManager.savePairedComputer(pairing)
      this.services.pairingStore.writeCatalog(desktop.fingerprint, JSON.stringify(EMPTY_WORKSPACE_CATALOG))
    } catch {
      // The next start is told again.
    }
    if (isFirstReport) this.stopMonitoring = monitorConnection(this, pairing)
  }

  /** Tells screens only when something changed. */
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

function createOperations(connection: ComputerConnection): ConnectionOperations {
  const { pairingManager, catalogLoader, services } = connection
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
      const { link } = services.adapters.adapterFor(pairingManager.current)
      link.wake('long')
      await waitUntil(
        listener => link.onState(listener),
        () => link.currentState !== 'connecting',
      )
    },
    refresh: () => catalogLoader.refreshAfterChange(),
    keepChatListed: chat => catalogLoader.keepChatListed(chat),
    async select(updateSelection) {
      if (!pairingManager.current) return
      connection.reloadHiddenItems()
      const selection = updateSelection(connection.value().selection ?? NOTHING_HIDDEN)
      try {
        services.pairingStore.writeWorkspaceSelection(pairingManager.current.desktop.fingerprint, selection)
      } catch {
        // The choice then holds until the app ends.
      }
      connection.updateState({ selection })
      // Others take the place of the newest chats that are hidden now.
      void catalogLoader.refreshAfterChange()
    },
    rememberName(computerName) {
      const name = computerName.trim()
      const { current } = pairingManager
      if (!current || !name || name === current.desktop.name) return
      // In place: a new pairing object would start everything afresh that belongs to the computer.
      current.desktop.name = name
      connection.updateState({ desktop: { ...current.desktop } })
      try {
        pairingManager.savePairedComputer(current)
      } catch {
        // The computer tells its name again.
      }
    },
    // The adapter hands on what the method of this very name gave.
    command: (async (name, params, commandId) => {
      const { era } = connection.value()
      // The first frame asks before the credential was read. The answer to a question is never another computer's.
      const paired = pairingManager.current ?? (await pairingManager.whenRestored())
      if (!paired || connection.value().era !== era) throw new UserFacingError(NOT_PAIRED_TEXT)
      return services.adapters.adapterFor(paired).request(name, params as object, commandId)
    }) as RunCommand,
  }
}

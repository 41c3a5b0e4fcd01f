// The phone's one connection to its computer: what screens know of it, from the first frame on, and what they can
// do with it. They read it through `useConnection`.
import { OwnFailure } from '@/i18n/failures/ownFailure'
import { plainFailure } from '@/i18n/failures/plainFailure'
import { type AdapterRegistry, NOT_PAIRED } from '@/tarn/adapter/registry'
import type { Stop } from '@/tarn/clock'
import { Listeners, until } from '@/tarn/listeners'
import type { Command } from '@/tarn/methods/vocabulary'
import { computerList, type LinkEvent, watchLink } from '@/tarn/pairing/connectionLine'
import { bindPairingScope, pairingScope } from '@/tarn/pairing/pairingScope'
import { type BootSnapshot, EMPTY_CATALOG, newDesktop } from '@/tarn/pairing/pairingStore'
import { type PairingEvent, type PairingNeeds, PhonePairing } from '@/tarn/pairing/phonePairing'
import type { Desktop, Pairing } from '@/tarn/pairing/records'
import { NOTHING_HIDDEN } from '@/tarn/pairing/selection'
import { CatalogReads } from './catalogReads'
import { type ConnectionState, connectionAfter, connectionAtStart } from './connectionState'
import { followComputer } from './following'
import { pairingEnd } from './pairingEnd'
import type { ConnectionOperations, ConnectionSource, ConnectionValue } from './useConnection'

export interface ConnectionFacilities
  extends Omit<PairingNeeds, 'inFront' | 'tell' | 'releaseAdapter' | 'refresh'> {
  readonly adapters: Pick<AdapterRegistry, 'adapterFor' | 'releaseAdapter' | 'forgetAdapter'>
  readonly app: AppInFront
  /** Tells when the phone has a network again, or another one. */
  onNetworkChange(listener: () => void): Stop
}

/** Whether the app is in front of the user. */
export interface AppInFront {
  state(): string
  onChange(listener: (state: string) => void): Stop
}

export class Connection implements ConnectionSource {
  readonly phone: ConnectionFacilities
  readonly pairing: PhonePairing
  readonly reads: CatalogReads
  private readonly boot: BootSnapshot
  private readonly listeners = new Listeners()
  private state: ConnectionState
  private published: ConnectionValue
  private stopFollowing: Stop | null = null

  constructor(phone: ConnectionFacilities) {
    this.phone = phone
    this.reads = new CatalogReads(this)
    this.pairing = new PhonePairing({
      ...phone,
      inFront: () => until(phone.app.onChange, () => phone.app.state() === 'active'),
      tell: event => this.onPairing(event),
      releaseAdapter: pairing => phone.adapters.releaseAdapter(pairing),
      refresh: () => this.reads.refresh(),
    })
    this.boot = phone.stored.readBoot()
    this.state = connectionAtStart(this.boot)
    this.published = { ...shown(this.state), ...computerOf(this.state.desktop), ...operationsOf(this) }
    const { desktop } = this.state
    bindPairingScope(desktop && pairingScope(desktop))
  }

  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)
  readonly value = (): ConnectionValue => this.published

  /** Reads the credential of the stored pairing and goes to work. The stop lets go of everything. */
  readonly start = (): Stop => {
    this.pairing.restore(this.boot)
    return () => {
      this.stopFollowing?.()
      this.pairing.dispose()
    }
  }

  /** A link from outside the app. */
  readonly openLink = (url: string, isOpenedNow: boolean): void => {
    try {
      this.pairing.redeemIncomingPairing(url, isOpenedNow)
    } catch (failure) {
      this.update({ pairingError: plainFailure(failure) })
    }
  }

  update(change: Partial<ConnectionState>): void {
    this.become({ ...this.state, ...change })
  }

  /** What another window of the browser hides on this phone is hidden here, too. */
  followSelection(): void {
    const { desktop } = this.state
    const { stored } = this.phone
    if (!desktop || !stored.hasOtherSelection(desktop.fingerprint)) return
    this.update({ selection: stored.readSelection(desktop.fingerprint) })
  }

  /** Keeps the time since which the link is gone. */
  report(event: LinkEvent): void {
    const clock = watchLink(this.state.clock, event, this.phone.clock.now())
    this.update({ clock, ...(!clock.connected && { catalogIsCurrent: false }) })
  }

  /** The computer no longer knows this phone, which keeps nothing of it but the way back and the user's own words. */
  forgetRemoved(pairing: Pairing): void {
    if (this.pairing.current !== pairing) return
    // What is kept belongs to the new pairing, which this window is about to take up.
    if (this.pairing.isReplaced(pairing)) {
      this.update({ removed: true })
      return
    }
    const { desktop } = pairing
    const isNews = !this.state.removed
    if (isNews) {
      this.stopFollowing?.()
      this.phone.adapters.forgetAdapter(pairing)
      desktop.name = newDesktop(desktop.fingerprint, desktop.deviceId).name
    }
    this.phone.forgetComputer(desktop.fingerprint)
    this.update({
      ...(isNews && { era: {}, desktop: { ...desktop } }),
      removed: true,
      error: null,
      catalog: EMPTY_CATALOG,
      catalogIsCurrent: false,
    })
    this.phone.stored.forgetLists(desktop.fingerprint)
    try {
      this.pairing.saveDesktop(pairing)
      this.phone.stored.writeCatalog(desktop.fingerprint, JSON.stringify(EMPTY_CATALOG))
    } catch {
      // The next start is told again.
    }
    if (isNews) this.stopFollowing = followComputer(this, pairing)
  }

  /** Tells screens only when something changed. */
  private become(state: ConnectionState): void {
    const before = this.state
    if (Object.entries(state).every(([field, value]) => Reflect.get(before, field) === value)) return
    this.state = state
    if (state.era !== before.era) pairingEnd.notify()
    const isOther = state.desktop !== before.desktop
    this.published = { ...this.published, ...shown(state), ...(isOther && computerOf(state.desktop)) }
    this.listeners.tell()
  }

  private onPairing(event: PairingEvent): void {
    this.become(connectionAfter(this.state, event))
    const { pairing } = this.state
    if (event.kind === 'signing out' || event.kind === 'paired') this.stopFollowing?.()
    if (pairing && (event.kind === 'restored' || event.kind === 'paired')) {
      this.stopFollowing = followComputer(this, pairing)
    }
  }
}

function computerOf(desktop: Desktop | null) {
  return { ...computerList(desktop), deviceKey: desktop?.deviceId || 'no-computer' }
}

function shown({ desktop: _, clock, ...state }: ConnectionState) {
  return { ...state, ...clock }
}

function operationsOf(connection: Connection): ConnectionOperations {
  const { pairing, reads, phone } = connection
  const giveUpPairing = () => {
    pairing.giveUp()
    connection.update({ pairingError: null })
  }
  return {
    openPairing: () => connection.update({ pairingOpen: true }),
    closePairing() {
      giveUpPairing()
      connection.update({ pairingOpen: false })
    },
    giveUpPairing,
    pair: text => pairing.pair(text),
    redeemIncomingPairing: text => pairing.redeemIncomingPairing(text),
    signOut: () => pairing.signOut(),
    reconnect: async () => {
      if (!pairing.current) return
      const { link } = phone.adapters.adapterFor(pairing.current)
      link.wake('long')
      await until(
        look => link.onState(look),
        () => link.currentState !== 'connecting',
      )
    },
    refresh: () => reads.readAnew(),
    listAlso: chat => reads.listAlso(chat),
    async select(change) {
      if (!pairing.current) return
      connection.followSelection()
      const selection = change(connection.value().selection ?? NOTHING_HIDDEN)
      try {
        phone.stored.writeSelection(pairing.current.desktop.fingerprint, selection)
      } catch {
        // The choice then holds until the app ends.
      }
      connection.update({ selection })
      // Others take the place of the newest chats that are hidden now.
      void reads.readAnew()
    },
    rememberName(text) {
      const name = text.trim()
      const { current } = pairing
      if (!current || !name || name === current.desktop.name) return
      // In place: a new pairing object would start everything afresh that belongs to the computer.
      current.desktop.name = name
      connection.update({ desktop: { ...current.desktop } })
      try {
        pairing.saveDesktop(current)
      } catch {
        // The computer tells its name again.
      }
    },
    // The adapter hands on what the method of this very name gave.
    command: (async (name, params, commandId) => {
      const { era } = connection.value()
      // The first frame asks before the credential was read. The answer to a question is never another computer's.
      const paired = pairing.current ?? (await pairing.known())
      if (!paired || connection.value().era !== era) throw new OwnFailure(NOT_PAIRED)
      return phone.adapters.adapterFor(paired).request(name, params as object, commandId)
    }) as Command,
  }
}

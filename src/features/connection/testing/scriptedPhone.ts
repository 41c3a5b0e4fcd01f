// A phone without a screen that was paired before, on a clock of the test's own. The test is its computer.
import { randomUuid } from '@/platform/random'
import { memoryStore } from '@/platform/store.web'
import { FEATURE_MODULES } from '@/tarn/methods/featureModules'
import { Outgoing } from '@/tarn/outgoing/outgoing'
import { PairingStore } from '@/tarn/pairing/pairingStore'
import type { Pairing } from '@/tarn/pairing/records'
import { createPlatformHttp } from '@/tarn/platformFetch'
import { settle } from '@/tarn/testing/manualClock'
import { ScriptedComputer } from '@/tarn/testing/scriptedComputer'
import { TurnCache } from '@/tarn/turns/turnCache'
import { WorkspaceStore } from '../../sessions/workspaceStore'
import { type AppInFront, Connection } from '../connection'
import { memoryFiles } from './appRun'

const ORIGIN = 'http://desk:4870'
const pairing: Pairing = {
  desktop: { name: 'desk', fingerprint: ORIGIN, addresses: [], deviceId: 'phone' },
  identity: { origin: ORIGIN, bearer: 'secret' },
}

export class ScriptedPhone {
  readonly computer = new ScriptedComputer(FEATURE_MODULES)
  readonly clock = this.computer.clock
  /** How often something was stored. */
  writes = 0
  readonly store = this.countingStore()
  readonly outgoing = new Outgoing({
    store: this.store,
    files: memoryFiles(),
    clock: this.clock,
    newId: randomUuid,
  })
  readonly connection: Connection
  readonly workspace: WorkspaceStore
  private appState = 'active'
  private readonly appListeners = new Set<(state: string) => void>()

  constructor() {
    const { clock, computer } = this
    const app: AppInFront = {
      state: () => this.appState,
      onChange: listener => {
        this.appListeners.add(listener)
        return () => this.appListeners.delete(listener)
      },
    }
    const secrets = {
      read: async () => JSON.stringify(pairing.identity),
      write: async () => {},
      remove: async () => {},
    }
    this.store.set('tarn.mobile.pairing', JSON.stringify(pairing.desktop))
    this.connection = new Connection({
      clock,
      app,
      http: createPlatformHttp({ clock, standard: fetch, loadNative: async () => null }),
      stored: new PairingStore(this.store, secrets),
      adapters: {
        adapterFor: () => computer.adapter,
        releaseAdapter: () => computer.adapter.dispose(),
        forgetAdapter: () => {},
      },
      newId: () => 'id',
      phoneName: () => null,
      confirmPairing: async () => false,
      appOrigin: null,
      forgetComputer: () => {},
      log: () => {},
      onNetworkChange: () => () => {},
    })
    let ids = 0
    this.workspace = new WorkspaceStore(this.connection, {
      clock,
      app,
      newId: () => `command-${++ids}`,
      turnCache: new TurnCache(this.store),
      scroll: { isListScrolling: () => false, onScrollIdle: () => () => {} },
      openWatch: (_, conversationId, window) => computer.adapter.openWatch(conversationId, window),
      outgoing: this.outgoing,
    })
  }

  /** The result ends it, as when the app is closed. */
  async start(): Promise<() => void> {
    const stops = [this.workspace.start(), this.connection.start()]
    await settle()
    return () => {
      for (const stop of stops) stop()
    }
  }

  show(state: 'active' | 'background'): void {
    this.appState = state
    for (const listener of [...this.appListeners]) listener(state)
  }

  private countingStore() {
    const store = memoryStore()
    const set = (key: string, text: string) => {
      this.writes++
      store.set(key, text)
    }
    return { ...store, set }
  }
}

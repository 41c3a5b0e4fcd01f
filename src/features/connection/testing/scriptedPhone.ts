// A paired phone without a screen, for tests with a manual clock. The test plays the computer.
import { randomUuid } from '@/platform/random'
import { createMemoryStore } from '@/platform/store.web'
import { FEATURE_MODULES } from '@/tarn/methods/featureModules'
import { OutgoingMessageManager } from '@/tarn/outgoing/outgoingMessageManager'
import type { Pairing } from '@/tarn/pairing/pairedComputerRecords'
import { PairingStore } from '@/tarn/pairing/pairingStore'
import { createPlatformHttpClient } from '@/tarn/platformHttpClient'
import { settle } from '@/tarn/testing/manualClock'
import { ScriptedComputer } from '@/tarn/testing/scriptedComputer'
import { TurnCache } from '@/tarn/turns/turnCache'
import { WorkspaceStore } from '../../sessions/workspaceStore'
import { type AppLifecycle, ComputerConnection } from '../connection'
import { createMemoryFileStore } from './appRun'

/**
 * Serves as the computer's fingerprint and as the origin of the identity, so that both halves of
 * the pairing name the same computer.
 */
const ORIGIN = 'http://desk:4870'
const pairing: Pairing = {
  desktop: { name: 'desk', fingerprint: ORIGIN, addresses: [], deviceId: 'phone' },
  identity: { origin: ORIGIN, bearer: 'secret' },
}

/**
 * The constructor wires everything up, but nothing runs until `start` is called. The fields depend
 * on their order: the clock comes from the computer, and the outgoing messages need the store and
 * the clock.
 */
export class ScriptedPhone {
  readonly computer = new ScriptedComputer(FEATURE_MODULES)
  readonly clock = this.computer.clock
  /** How often something was stored on the phone. */
  writeCount = 0
  readonly store = this.createCountingStore()
  readonly outgoing = new OutgoingMessageManager({
    store: this.store,
    files: createMemoryFileStore(),
    clock: this.clock,
    newId: randomUuid,
  })
  readonly connection: ComputerConnection
  readonly workspace: WorkspaceStore
  private appState = 'active'
  private readonly appListeners = new Set<(state: string) => void>()

  constructor() {
    const { clock, computer } = this
    // Reads the state at each call, so the adapter notices `setAppState` without being told.
    computer.adapter.phone.isInBackground = () => this.appState !== 'active'
    const app: AppLifecycle = {
      state: () => this.appState,
      onChange: listener => {
        this.appListeners.add(listener)
        return () => this.appListeners.delete(listener)
      },
    }
    const secrets = {
      // The identity is fixed. Writing or removing secrets has no effect, so a later read still
      // returns it.
      read: async () => JSON.stringify(pairing.identity),
      write: async () => {},
      remove: async () => {},
    }
    // Stored before the connection is created, so that it can find a paired computer. This goes
    // through the counting store, so `writeCount` is already above 0 when a test begins: compare
    // it with an earlier value, not with 0.
    this.store.set('tarn.mobile.pairing', JSON.stringify(pairing.desktop))
    this.connection = new ComputerConnection({
      clock,
      app,
      http: createPlatformHttpClient({ clock, standard: fetch, loadNative: async () => null }),
      pairingStore: new PairingStore(this.store, secrets),
      computerAdapters: {
        // Whatever pairing is asked for, the answer is the scripted computer's one adapter.
        adapterFor: () => computer.adapter,
        connectedSince: () => 0,
        releaseAdapter: () => computer.adapter.dispose(),
        disposeAdapter: () => {},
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
      // Counts up, so a test can predict the ids: `command-1`, then `command-2`.
      newId: () => `command-${++ids}`,
      turnCache: new TurnCache(this.store),
      scroll: { isListScrolling: () => false, onScrollIdle: () => () => {} },
      openWatch: (_, conversationId, window) => computer.adapter.openWatch(conversationId, window),
      runSettingsOf: () => computer.adapter.runSettings,
      outgoing: this.outgoing,
    })
  }

  /** Returns a function that closes the app. */
  async start(): Promise<() => void> {
    const stops = [this.workspace.start(), this.connection.start()]
    await settle()
    return () => {
      for (const stop of stops) stop()
    }
  }

  setAppState(state: 'active' | 'background'): void {
    this.appState = state
    // Goes through a copy, because a listener may add or remove listeners while it runs. The state
    // is set first, so a listener that asks for it gets the new one.
    for (const listener of [...this.appListeners]) listener(state)
  }

  private createCountingStore() {
    const store = createMemoryStore()
    const set = (key: string, text: string) => {
      this.writeCount++
      store.set(key, text)
    }
    // `set` must come after the spread to replace the original. Removals go to the memory store
    // directly and aren't counted.
    return { ...store, set }
  }
}

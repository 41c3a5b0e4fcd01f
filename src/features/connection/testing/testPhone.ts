// A phone without a screen, for tests in Node. Uses the real network, and the real clock unless a test passes its own.
// Its stores are in memory and survive a restart of the app.
import { randomUuid } from '@/platform/random'
import { canSendSocketHeaders, openSocket } from '@/platform/socket'
import { createMemoryStore } from '@/platform/store.web'
import { ComputerAdapterRegistry } from '@/tarn/adapter/adapterRegistry'
import { type Clock, systemClock } from '@/tarn/clock'
import { TarnLink } from '@/tarn/link/TarnLink'
import { FEATURE_MODULES } from '@/tarn/methods/featureModules'
import { OutgoingMessageManager } from '@/tarn/outgoing/outgoingMessageManager'
import { PairingStore } from '@/tarn/pairing/pairingStore'
import { ComputerStores } from '@/tarn/perComputerStorage'
import { createPlatformHttpClient } from '@/tarn/platformHttpClient'
import { SimulatedBrowser } from '@/tarn/testing/outgoingPhone'
import { TurnCache } from '@/tarn/turns/turnCache'
import type { WorkspaceDependencies } from '../../sessions/sharedWorkspaceServices'
import { WorkspaceStore } from '../../sessions/workspaceStore'
import { ComputerConnection, type ComputerConnectionDependencies } from '../connection'
import type { ConnectionValue } from '../useConnection'
import { AppRun, createMemoryFileStore, NetworkSwitch, TrafficMonitor } from './appRun'

/** What the windows of one browser share. */
export class TestBrowser {
  readonly store = createMemoryStore()
  readonly files = createMemoryFileStore()
  readonly secrets = new Map<string, string>()
  readonly sharedOutgoing = new SimulatedBrowser()
}

/**
 * Each launch builds a new run, connection, outgoing manager and workspace over the same stores,
 * files, secrets and network. Tests should therefore read `connection`, `workspace` and `run` from
 * the phone again after a restart, because older references belong to the run before.
 */
export class TestPhone {
  readonly store
  readonly files
  readonly secrets
  /** True simulates a browser without HTTPS, which can't store secrets. */
  isSecretStorePerWindow = false
  private readonly browser: TestBrowser | null
  /**
   * Empty until the first launch in a shared browser assigns a name. Later launches pass that name
   * on, so that the phone reopens as the same window.
   */
  private window = ''
  /** The hosts that the user was asked to pair with. */
  readonly pairingRequests: string[] = []
  connection!: ComputerConnection
  workspace!: WorkspaceStore
  outgoing!: OutgoingMessageManager
  readonly traffic: TrafficMonitor
  /** Stays the same when the app restarts. */
  readonly network = new NetworkSwitch()
  /**
   * Replaced at each launch. A test can set `writesLeft` on it: with 2, two writes succeed and the
   * third kills the app instead of being stored.
   */
  run = new AppRun()
  private appState = 'active'
  private readonly appListeners = new Set<(state: string) => void>()
  private deviceKey = ''
  private readonly clock: Clock
  private stop = () => {}

  /** With a `browser`, this is one of its windows. */
  constructor(
    clock: Clock = systemClock,
    traffic = new TrafficMonitor(),
    browser: TestBrowser | null = null,
  ) {
    // Without a browser, the stores come from a new one that nobody else has. `this.browser` stays
    // null, so the outgoing messages aren't shared between windows either.
    const { store, files, secrets } = browser ?? new TestBrowser()
    this.store = store
    this.files = files
    this.secrets = secrets
    this.browser = browser
    this.clock = clock
    this.traffic = traffic
    this.launch()
  }

  get now(): ConnectionValue {
    return this.connection.value()
  }

  /** Resolves when `find` returns a result. Calls it after every change, and never uses a timer. */
  until<Found>(find: (now: ConnectionValue) => Found | null | undefined | false): Promise<Found> {
    return untilChange(this.connection.subscribe, () => find(this.now))
  }

  /**
   * Listens to the workspace that is mounted now. If another pairing or a restart replaces it, the
   * promise doesn't follow to the new one.
   */
  untilWorkspace<Found>(find: () => Found | null | undefined | false): Promise<Found> {
    return untilChange(this.workspace.subscribe, find)
  }

  restart(): void {
    // An orderly end: the old run is stopped but not marked as killed, so work that it still has
    // under way can reach the stores.
    this.stop()
    this.launch()
  }

  /** Kills the app without any cleanup, and opens it again. */
  killAndRelaunch(): void {
    // Must come before `restart`, whose stop functions would otherwise clean up like an orderly
    // exit. Once the run is killed, what they try to write to its store is dropped.
    this.run.kill()
    this.browser?.sharedOutgoing.close(this.window)
    this.restart()
  }

  setAppState(state: 'active' | 'inactive' | 'background'): void {
    this.appState = state
    for (const listener of [...this.appListeners]) listener(state)
  }

  close(): void {
    this.stop()
  }

  private launch(): void {
    // Traffic and network belong to the phone, so an offline phone is still offline after the
    // restart.
    this.run = new AppRun(this.traffic, this.network)
    const dependencies = this.createConnectionDependencies(this.run)
    const { clock, newId } = dependencies
    const outgoingOptions = this.browser?.sharedOutgoing.open(clock, this.window)
    this.window = outgoingOptions?.windows.own ?? ''
    const store = this.run.store(this.store)
    this.outgoing = new OutgoingMessageManager({
      store,
      files: this.run.files(this.files),
      clock,
      newId,
      ...outgoingOptions,
    })
    const connection = new ComputerConnection(dependencies)
    const stopConnection = connection.start()
    let stopWorkspace = () => {}
    // The app's shell also creates a new workspace for each pairing.
    const mount = () => {
      // Runs after each change of the connection, but most changes keep the pairing. While the
      // connection's key is still empty, no workspace is created.
      if (this.deviceKey === connection.value().deviceKey) return
      // Noted before the workspace is built and started, so that a change reported during that
      // time doesn't mount a second one for the same key.
      this.deviceKey = connection.value().deviceKey
      stopWorkspace()
      this.workspace = new WorkspaceStore(connection, this.createWorkspaceDependencies(dependencies))
      stopWorkspace = this.workspace.start()
    }
    this.connection = connection
    // Forgets the key of the previous run. Otherwise a restart with the same pairing would keep
    // the old workspace, which is tied to the stopped connection.
    this.deviceKey = ''
    // Mounts once by hand, because the connection has already started and its key may be known
    // without a further change.
    mount()
    const stopMounting = connection.subscribe(mount)
    this.stop = () => {
      // Comes first, so that a change reported while the rest is stopping can't mount a new
      // workspace.
      stopMounting()
      stopWorkspace()
      stopConnection()
    }
  }

  private createWorkspaceDependencies({
    clock,
    app,
    newId,
    computerAdapters,
  }: ComputerConnectionDependencies): WorkspaceDependencies {
    return {
      clock,
      app,
      newId,
      outgoing: this.outgoing,
      turnCache: new TurnCache(this.run.store(this.store)),
      scroll: { isListScrolling: () => false, onScrollIdle: () => () => {} },
      // Uses the registry that the connection also has, so both work with the adapters of the same
      // run.
      openWatch: (pairing, id, window) => computerAdapters.adapterFor(pairing).openWatch(id, window),
      runSettingsOf: pairing => computerAdapters.adapterFor(pairing).runSettings,
    }
  }

  private createConnectionDependencies(run: AppRun): ComputerConnectionDependencies {
    const { secrets } = this
    // Clock, requests, sockets and stores all pass through the run, so that killing it cuts them
    // off together. The stores are wrapped several times, but all wrappers use up the same
    // `writesLeft`.
    const clock = run.clock(this.clock)
    const { fetch } = run
    const computerStores = new ComputerStores(run.store(this.store))
    const http = createPlatformHttpClient({ clock, standard: fetch, loadNative: async () => null })
    const network = {
      clock,
      http,
      openSocket: run.openSocket(openSocket),
      canSendSocketHeaders,
      clientBuild: '1.0.17',
    }
    return {
      clock,
      http,
      newId: randomUuid,
      phoneName: () => 'Test phone',
      computerAdapters: new ComputerAdapterRegistry(
        {
          clock,
          newId: randomUuid,
          openLink: credentials => new TarnLink(network, credentials),
          computerStoreOf: origin => computerStores.of(origin),
          fetch,
          async upload({ url, headers, body, signal }) {
            // A body with a `uri` is a stored file, whose data URL is first read back into bytes.
            // Other bodies are sent as they are.
            const bytes = 'uri' in body ? await (await fetch(body.uri)).arrayBuffer() : body
            const reply = await fetch(url, { method: 'POST', headers, body: bytes, signal })
            return { status: reply.status, text: await reply.text() }
          },
        },
        () => FEATURE_MODULES,
      ),
      pairingStore: new PairingStore(run.store(this.store), {
        isPerWindow: this.isSecretStorePerWindow,
        read: async key => secrets.get(key) ?? null,
        write: async (key, text) => void secrets.set(key, text),
        remove: async key => void secrets.delete(key),
      }),
      app: {
        state: () => this.appState,
        onChange: listener => {
          this.appListeners.add(listener)
          return () => this.appListeners.delete(listener)
        },
      },
      onNetworkChange: () => () => {},
      appOrigin: null,
      confirmPairing: async host => {
        // Records the host and declines, so a test can check that the user was asked, without a
        // pairing being made.
        this.pairingRequests.push(host)
        return false
      },
      forgetComputer: (origin, keepsChoices) => computerStores.clear(origin, keepsChoices),
      log: () => {},
    }
  }
}

export function untilChange<Found>(
  subscribe: (listener: () => void) => () => void,
  find: () => Found | null | undefined | false,
): Promise<Found> {
  return new Promise(resolve => {
    // Does nothing yet, in case `subscribe` calls `check` at once, before it has returned the real
    // function. The check below then runs with that function and ends the subscription.
    let stop = () => {}
    const check = () => {
      // A result of 0, an empty string or false counts as not found. There is no time limit, so
      // the promise stays pending if nothing is ever found.
      const found = find()
      if (!found) return
      stop()
      resolve(found)
    }
    stop = subscribe(check)
    // The condition may already hold, and then no further change might come. Subscribing first
    // means that no change is missed in between.
    check()
  })
}

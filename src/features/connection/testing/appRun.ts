// One run of the app on a test's phone. It can be killed between any two writes: what it still does after that
// reaches neither the stores nor the network.
import type { OpenSocketFunction, SocketConnection } from '@/platform/socketEvents'
import type { Clock } from '@/tarn/clock'
import type { FileStore } from '@/tarn/outgoing/fileStore'
import type { KeyValueStore } from '@/tarn/storageInterfaces'

/** Tells when everything that was under way between phone and computer has arrived. */
export class TrafficMonitor {
  private hasNewTraffic = true

  readonly recordTraffic = (): void => {
    this.hasNewTraffic = true
  }

  /**
   * A message between two ends on one machine takes a few turns of the event loop; git, and the thread that turns a
   * document into a page, as long as they take.
   */
  readonly untilIdle = async (): Promise<void> => {
    for (let quietTurns = 0; quietTurns < 12 || hasRunningWorkers(); quietTurns++) {
      if (this.hasNewTraffic) quietTurns = 0
      this.hasNewTraffic = false
      await new Promise(resolve => setImmediate(resolve))
    }
  }
}

const hasRunningWorkers = () =>
  process.getActiveResourcesInfo().some(kind => kind === 'ProcessWrap' || kind === 'MessagePort')

/** Where the phone has no network. What was open before is dead, and whoever asks for more is told so at once. */
export class NetworkSwitch {
  isOffline = false
  private readonly disconnects = new Set<() => void>()
  private lastRequest: { request: string; isDelivered: boolean } | null = null

  goOffline(): void {
    this.isOffline = true
    this.lastRequest = null
    for (const end of this.disconnects) end()
    this.disconnects.clear()
  }

  /** It begins with this request, whose words are looked for. Where the computer has heard it, its answer is lost. */
  goOfflineAtRequest(request: string, isDelivered: boolean): void {
    this.lastRequest = { request, isDelivered }
  }

  goOnline(): void {
    this.isOffline = false
    this.lastRequest = null
  }

  /** Whoever breaks with the network. */
  onOffline(disconnect: () => void): void {
    this.disconnects.add(disconnect)
  }

  /** Sends it, unless the tunnel came first. */
  deliver(text: string, send: () => void): void {
    const isLast = this.lastRequest !== null && text.includes(this.lastRequest.request)
    if (!isLast || this.lastRequest?.isDelivered) send()
    if (isLast) this.goOffline()
  }
}

export class AppRun {
  isKilled = false
  /** How many more writes this run gets to make. */
  writesLeft = Number.POSITIVE_INFINITY
  private readonly killCallbacks = new Set<() => void>()
  private readonly traffic: TrafficMonitor
  private readonly network: NetworkSwitch

  constructor(traffic = new TrafficMonitor(), network = new NetworkSwitch()) {
    this.traffic = traffic
    this.network = network
  }

  kill(): void {
    this.isKilled = true
    for (const end of this.killCallbacks) end()
  }

  private write(work: () => void): void {
    if (!this.isKilled && this.writesLeft-- <= 0) this.kill()
    if (!this.isKilled) work()
  }

  store(store: KeyValueStore): KeyValueStore {
    return {
      get: key => store.get(key),
      set: (key, text) => this.write(() => store.set(key, text)),
      remove: key => this.write(() => store.remove(key)),
      keys: () => store.keys(),
    }
  }

  files(files: FileStore): FileStore {
    const ifAlive = async <Result>(work: () => Promise<Result>): Promise<Result> => {
      if (this.isKilled) return new Promise<never>(() => {})
      return work()
    }
    return {
      save: (name, uri) => ifAlive(() => files.save(name, uri)),
      uriOf: name => ifAlive(() => files.uriOf(name)),
      remove: name => ifAlive(() => files.remove(name)),
      names: () => ifAlive(() => files.names()),
    }
  }

  clock(clock: Clock): Clock {
    const ifAlive = (run: () => void) => () => {
      if (!this.isKilled) run()
    }
    return {
      now: () => clock.now(),
      after: (ms, run) => clock.after(ms, ifAlive(run)),
      every: (ms, run) => clock.every(ms, ifAlive(run)),
    }
  }

  openSocket(open: OpenSocketFunction): OpenSocketFunction {
    return (url, headers, events) => {
      if (this.isKilled) return closedSocket
      const { traffic, network } = this
      const { recordTraffic } = traffic
      const reportClosed = () => queueMicrotask(() => !this.isKilled && events.closed(1006))
      if (network.isOffline) {
        reportClosed()
        return closedSocket
      }
      const recordThen =
        <Args extends unknown[]>(tell: (...args: Args) => void) =>
        (...args: Args) => {
          recordTraffic()
          tell(...args)
        }
      recordTraffic()
      const socket = open(url, headers, {
        opened: recordThen(() => events.opened()),
        received: recordThen(text => events.received(text)),
        receivedBytes: recordThen(bytes => events.receivedBytes?.(bytes)),
        closed: recordThen(code => events.closed(code)),
      })
      this.killCallbacks.add(() => socket.close())
      network.onOffline(() => {
        if (!socket.isOpen) return
        socket.close()
        reportClosed()
      })
      return {
        get isOpen() {
          return socket.isOpen
        },
        send: text => {
          recordTraffic()
          if (!this.isKilled) network.deliver(text, () => socket.send(text))
        },
        close: () => socket.close(),
      }
    }
  }

  /** Never answers a dead app, and breaks off what it was asking for. */
  fetch: typeof fetch = async (input, init) => {
    if (this.isKilled) return new Promise<never>(() => {})
    const controller = new AbortController()
    const abort = () => controller.abort()
    this.killCallbacks.add(abort)
    this.network.onOffline(abort)
    this.traffic.recordTraffic()
    const signals = [controller.signal, init?.signal].filter(signal => signal != null)
    try {
      if (this.network.isOffline && !String(input).startsWith('data:')) abort()
      return await fetch(input, { ...init, signal: AbortSignal.any(signals) })
    } catch (failure) {
      throw this.network.isOffline ? new TypeError('fetch failed') : failure
    } finally {
      this.killCallbacks.delete(abort)
      this.traffic.recordTraffic()
    }
  }
}

const closedSocket: SocketConnection = { isOpen: false, send() {}, close() {} }

/** Files in memory, read through addresses that hold their content. */
export function createMemoryFileStore(): FileStore {
  const contents = new Map<string, string>()
  return {
    async save(name, uri) {
      const answer = await fetch(uri)
      const content = Buffer.from(await answer.arrayBuffer()).toString('base64')
      contents.set(name, `data:application/octet-stream;base64,${content}`)
    },
    uriOf: async name => contents.get(name) ?? null,
    async remove(name) {
      contents.delete(name)
    },
    names: async () => [...contents.keys()],
  }
}

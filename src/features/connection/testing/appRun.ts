// One run of the app on a test phone. A test can kill it between any two writes. After that, nothing that the app still
// does reaches the stores or the network.
import type { OpenSocketFunction, SocketConnection } from '@/platform/socketEvents'
import type { Clock } from '@/tarn/clock'
import type { FileStore } from '@/tarn/outgoing/fileStore'
import type { KeyValueStore } from '@/tarn/storageInterfaces'

/** Detects when everything that was sent between phone and computer has arrived. */
export class TrafficMonitor {
  private hasNewTraffic = true

  readonly recordTraffic = (): void => {
    this.hasNewTraffic = true
  }

  /**
   * Resolves when nothing was sent for 12 turns of the event loop: even on one machine, a message takes a few turns to
   * arrive. Also waits for running git processes and for the worker thread that converts documents.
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

/** Simulates a phone that loses its network. Open connections break, and new requests fail at once. */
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

  /**
   * Goes offline with the request that contains this text. If `isDelivered`, the computer still receives the request,
   * but its response is lost.
   */
  goOfflineAtRequest(request: string, isDelivered: boolean): void {
    this.lastRequest = { request, isDelivered }
  }

  goOnline(): void {
    this.isOffline = false
    this.lastRequest = null
  }

  /** Registers a function that ends a connection when the phone goes offline. */
  onOffline(disconnect: () => void): void {
    this.disconnects.add(disconnect)
  }

  /** Sends a message, unless the phone is supposed to go offline before it. */
  deliver(text: string, send: () => void): void {
    const isLast = this.lastRequest !== null && text.includes(this.lastRequest.request)
    if (!isLast || this.lastRequest?.isDelivered) send()
    if (isLast) this.goOffline()
  }
}

export class AppRun {
  isKilled = false
  /** How many more times this run can write before it is killed. */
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
      sizeOf: uri => ifAlive(() => files.sizeOf(uri)),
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
        <Args extends unknown[]>(callback: (...args: Args) => void) =>
        (...args: Args) => {
          recordTraffic()
          callback(...args)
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

  /**
   * Requests of a killed app never resolve. Those that were running are aborted, except for data URLs: they stand for
   * files on the phone, and Node.js can throw an uncaught error if reading one is aborted.
   */
  fetch: typeof fetch = async (input, init) => {
    if (this.isKilled) return new Promise<never>(() => {})
    const controller = new AbortController()
    const abort = () => controller.abort()
    const isFile = String(input).startsWith('data:')
    if (!isFile) {
      this.killCallbacks.add(abort)
      this.network.onOffline(abort)
    }
    this.traffic.recordTraffic()
    const signals = [controller.signal, init?.signal].filter(signal => signal != null)
    try {
      if (this.network.isOffline && !isFile) abort()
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

/** Keeps files in memory. Their URIs are data URLs that contain the content. */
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
    sizeOf: async uri => (await (await fetch(uri)).arrayBuffer()).byteLength,
  }
}

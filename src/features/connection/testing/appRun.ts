// One run of the app on a test's phone. It can be killed between any two writes: what it still does after that
// reaches neither the stores nor the network.
import type { OpenedSocket, OpenSocket } from '@/platform/socketEvents'
import type { Clock } from '@/tarn/clock'
import type { KeptFiles } from '@/tarn/outgoing/keptFiles'
import type { KeyValueStore } from '@/tarn/stores'

/** Tells when everything that was under way between phone and computer has arrived. */
export class Traffic {
  private moved = true

  readonly note = (): void => {
    this.moved = true
  }

  /**
   * A message between two ends on one machine takes a few turns of the event loop; git, and the thread that turns a
   * document into a page, as long as they take.
   */
  readonly calm = async (): Promise<void> => {
    for (let quietTurns = 0; quietTurns < 12 || isMachineAtWork(); quietTurns++) {
      if (this.moved) quietTurns = 0
      this.moved = false
      await new Promise(resolve => setImmediate(resolve))
    }
  }
}

const isMachineAtWork = () =>
  process.getActiveResourcesInfo().some(kind => kind === 'ProcessWrap' || kind === 'MessagePort')

/** Where the phone has no network. What was open before is dead, and whoever asks for more is told so at once. */
export class Tunnel {
  isIn = false
  private readonly breaks = new Set<() => void>()
  private last: { request: string; isHeard: boolean } | null = null

  enter(): void {
    this.isIn = true
    this.last = null
    for (const end of this.breaks) end()
    this.breaks.clear()
  }

  /** It begins with this request, whose words are looked for. Where the computer has heard it, its answer is lost. */
  enterWith(request: string, isHeard: boolean): void {
    this.last = { request, isHeard }
  }

  leave(): void {
    this.isIn = false
    this.last = null
  }

  /** Whoever breaks with the network. */
  breakWith(end: () => void): void {
    this.breaks.add(end)
  }

  /** Sends it, unless the tunnel came first. */
  carry(text: string, send: () => void): void {
    const isLast = this.last !== null && text.includes(this.last.request)
    if (!isLast || this.last?.isHeard) send()
    if (isLast) this.enter()
  }
}

export class AppRun {
  isOver = false
  /** How many more writes this run gets to make. */
  writesLeft = Number.POSITIVE_INFINITY
  private readonly ends = new Set<() => void>()
  private readonly traffic: Traffic
  private readonly tunnel: Tunnel

  constructor(traffic = new Traffic(), tunnel = new Tunnel()) {
    this.traffic = traffic
    this.tunnel = tunnel
  }

  kill(): void {
    this.isOver = true
    for (const end of this.ends) end()
  }

  private write(work: () => void): void {
    if (!this.isOver && this.writesLeft-- <= 0) this.kill()
    if (!this.isOver) work()
  }

  store(store: KeyValueStore): KeyValueStore {
    return {
      get: key => store.get(key),
      set: (key, text) => this.write(() => store.set(key, text)),
      remove: key => this.write(() => store.remove(key)),
      keys: () => store.keys(),
    }
  }

  files(files: KeptFiles): KeptFiles {
    const alive = async <Result>(work: () => Promise<Result>): Promise<Result> => {
      if (this.isOver) return new Promise<never>(() => {})
      return work()
    }
    return {
      keep: (name, uri) => alive(() => files.keep(name, uri)),
      uriOf: name => alive(() => files.uriOf(name)),
      remove: name => alive(() => files.remove(name)),
      names: () => alive(() => files.names()),
    }
  }

  clock(clock: Clock): Clock {
    const living = (run: () => void) => () => {
      if (!this.isOver) run()
    }
    return {
      now: () => clock.now(),
      after: (ms, run) => clock.after(ms, living(run)),
      every: (ms, run) => clock.every(ms, living(run)),
    }
  }

  openSocket(open: OpenSocket): OpenSocket {
    return (url, headers, events) => {
      if (this.isOver) return deadSocket
      const { traffic, tunnel } = this
      const { note } = traffic
      const breakOff = () => queueMicrotask(() => !this.isOver && events.closed(1006))
      if (tunnel.isIn) {
        breakOff()
        return deadSocket
      }
      const heard =
        <Args extends unknown[]>(tell: (...args: Args) => void) =>
        (...args: Args) => {
          note()
          tell(...args)
        }
      note()
      const socket = open(url, headers, {
        opened: heard(() => events.opened()),
        received: heard(text => events.received(text)),
        receivedBytes: heard(bytes => events.receivedBytes?.(bytes)),
        closed: heard(code => events.closed(code)),
      })
      this.ends.add(() => socket.close())
      tunnel.breakWith(() => {
        if (!socket.isOpen) return
        socket.close()
        breakOff()
      })
      return {
        get isOpen() {
          return socket.isOpen
        },
        send: text => {
          note()
          if (!this.isOver) tunnel.carry(text, () => socket.send(text))
        },
        close: () => socket.close(),
      }
    }
  }

  /** Never answers a dead app, and breaks off what it was asking for. */
  fetch: typeof fetch = async (input, init) => {
    if (this.isOver) return new Promise<never>(() => {})
    const dying = new AbortController()
    const end = () => dying.abort()
    this.ends.add(end)
    this.tunnel.breakWith(end)
    this.traffic.note()
    const signals = [dying.signal, init?.signal].filter(signal => signal != null)
    try {
      if (this.tunnel.isIn && !String(input).startsWith('data:')) end()
      return await fetch(input, { ...init, signal: AbortSignal.any(signals) })
    } catch (failure) {
      throw this.tunnel.isIn ? new TypeError('fetch failed') : failure
    } finally {
      this.ends.delete(end)
      this.traffic.note()
    }
  }
}

const deadSocket: OpenedSocket = { isOpen: false, send() {}, close() {} }

/** Files in memory, read through addresses that hold their content. */
export function memoryFiles(): KeptFiles {
  const contents = new Map<string, string>()
  return {
    async keep(name, uri) {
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

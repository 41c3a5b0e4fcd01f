// Caches the requests that screens send to the computer, each with its last response. Screens that send the same
// request share one `CachedQuery`.
import type { Stop } from '@/tarn/clock'
import { coalesceCalls } from '@/tarn/coalesceCalls'
import { isConnectionError } from '@/tarn/link/requestErrors'
import { ListenerSet } from '@/tarn/listeners'
import type { CommandParams, CommandResult, ComputerCommandName, RunCommand } from '@/tarn/methods/command'
import { structuralEqual } from '@/tarn/structuralEqual'
import { replaceUnavailableParts } from '@/tarn/unavailableResponseParts'
import { connectionDependencies } from './connectionDependencies'
import { cachePerPairing } from './pairingCache'

/**
 * Maximum number of cached queries, because some responses are large. Queries on screen are never removed, even above
 * this limit.
 */
const MAX_CACHED_QUERIES = 60
/**
 * Automatic requests pause for this many times as long as the last response took. This leaves a slow connection or a
 * busy computer time for other work.
 */
const COOLDOWN_FACTOR = 4
export const MAX_QUERY_COOLDOWN_MS = 60_000

/**
 * How long automatic requests pause after a response that has just arrived. Time before the current connection doesn't
 * count, because the request may have waited for a network.
 */
export function queryCooldownMs(startedAt: number): number {
  const sentAt = Math.max(startedAt, connectionDependencies.computerAdapters.connectedSince())
  return Math.min(COOLDOWN_FACTOR * (Date.now() - sentAt), MAX_QUERY_COOLDOWN_MS)
}

export interface QueryState<Reply> {
  /** Null before the first response. Later failures don't clear it. */
  data: Reply | null
  /** Null unless the last request failed. */
  failure: unknown
  /** A request is running, or will start as soon as the query is shown. */
  isFetching: boolean
}

type Send<Reply> = (more: object) => Promise<Reply>

export class CachedQuery<Reply> {
  private state: QueryState<Reply>
  private currentRequest: Promise<void> | null = null
  /** Additional parameters for the next request. */
  private extraParams: object = {}
  /** The next request doesn't set `isFetching`, so no loading indicator appears. */
  private isQuietReload = false
  private cooldownEndsAt = 0
  /** Number of calls to `set`. If it changes during a request, the response must not overwrite the newer data. */
  private setCount = 0
  private readonly listeners = new ListenerSet()
  private readonly send: Send<Reply> | null

  /** `data` is shown until the first response. If `send` is null, no request is ever made. */
  constructor(send: Send<Reply> | null, data: Reply | null = null) {
    this.send = send
    this.state = { data, failure: null, isFetching: this.isEnabled }
  }

  get isEnabled(): boolean {
    return this.send !== null
  }

  get hasSubscribers(): boolean {
    return this.listeners.count > 0
  }

  readonly snapshot = (): QueryState<Reply> => this.state
  /**
   * When the last subscriber leaves, the failure is cleared. The next subscriber then starts with the last response and
   * without an error.
   */
  readonly subscribe = (listener: () => void): Stop => {
    const stop = this.listeners.add(listener)
    return () => {
      stop()
      if (!this.hasSubscribers) this.state = { ...this.state, failure: null, isFetching: this.isEnabled }
    }
  }

  /** Loads the data, or waits for a request that is already running. Never rejects. */
  readonly load = (): Promise<void> => this.currentRequest ?? this.startRequest()

  /**
   * Reloads without a loading indicator when the user returns to a page. The page changes only if the response differs.
   */
  readonly reloadQuietly = (): Promise<void> => {
    this.isQuietReload = !this.currentRequest
    return this.load()
  }

  /** How long automatic requests still have to wait, in milliseconds. */
  readonly remainingCooldownMs = (): number => Math.max(0, this.cooldownEndsAt - Date.now())

  /**
   * Sends a new request even if one is already running, so that the response includes all changes made until now.
   * `more` contains additional parameters. Never rejects.
   */
  readonly refresh = (more?: object): Promise<void> => {
    this.extraParams = { ...this.extraParams, ...more }
    this.updateState({ failure: null })
    return this.startRequest()
  }

  /**
   * Like `refresh`, but an error stays until the next response. For automatic reloads, because the message would
   * otherwise disappear for a moment with each change.
   */
  readonly reloadAfterChange = (): Promise<void> => this.startRequest()

  /** Shows data that came from elsewhere, such as the response to a change. */
  readonly set = (data: Reply): void => {
    this.setCount++
    this.updateState({ data, failure: null, isFetching: false })
  }

  private startRequest(): Promise<void> {
    const running = this.sendRequest()
    this.currentRequest = running
    running.then(() => {
      if (this.currentRequest === running) this.currentRequest = null
    })
    return running
  }

  private readonly sendRequest = coalesceCalls(async () => {
    if (!this.send) return
    const { extraParams, setCount, isQuietReload } = this
    this.extraParams = {}
    this.isQuietReload = false
    if (!isQuietReload) this.updateState({ isFetching: true })
    // The connection works again, so the data can still arrive. Other errors stay until the next response, because the
    // message would disappear for a moment whenever the page polls.
    if (this.state.data === null && isConnectionError(this.state.failure)) this.updateState({ failure: null })
    const startedAt = Date.now()
    const result = await this.send(extraParams).then(
      data => ({ data: replaceUnavailableParts(data, this.state.data), failure: null }),
      (failure: unknown) => ({ failure: failure ?? '' }),
    )
    this.cooldownEndsAt = Date.now() + queryCooldownMs(startedAt)
    if (setCount === this.setCount) this.updateState({ ...result, isFetching: false })
  })

  /** Keeps the previous `data` object if the new one is equal, so that nothing rerenders. */
  private updateState(change: Partial<QueryState<Reply>>): void {
    const { data } = this.state
    this.state = { ...this.state, ...change }
    if (structuralEqual(data, this.state.data)) this.state.data = data
    this.listeners.notify()
  }
}

class QueryCache {
  // biome-ignore lint/suspicious/noExplicitAny: the type of each response depends on its method
  private readonly queries = new Map<string, CachedQuery<any>>()
  private readonly command: RunCommand

  constructor(command: RunCommand) {
    this.command = command
  }

  get<Name extends ComputerCommandName>(
    method: Name,
    params: CommandParams<Name> | null,
  ): CachedQuery<CommandResult<Name>> {
    const send = (more: object) => this.command(method, Object.assign({}, params, more))
    return this.getOrCreate(`${method}\n${JSON.stringify(params)}`, () => new CachedQuery(params && send))
  }

  /**
   * Returns the cached query for `key`, or calls `create` and caches the result. For queries with their own `send`
   * function.
   */
  getOrCreate<Reply>(key: string, create: () => CachedQuery<Reply>): CachedQuery<Reply> {
    const query: CachedQuery<Reply> = this.queries.get(key) ?? create()
    this.queries.delete(key)
    for (const [oldKey, { hasSubscribers }] of this.queries) {
      if (this.queries.size < MAX_CACHED_QUERIES) break
      if (!hasSubscribers) this.queries.delete(oldKey)
    }
    this.queries.set(key, query)
    return query
  }
}

export const queryCacheOf = cachePerPairing(({ command }) => new QueryCache(command))

// The questions that screens have asked the computer, each with its last answer. All who ask the same share it.
import type { Stop } from '@/tarn/clock'
import { coalesceCalls } from '@/tarn/coalesceCalls'
import { Listeners } from '@/tarn/listeners'
import type { CommandParams, CommandResult, ComputerCommandName, RunCommand } from '@/tarn/methods/command'
import { structuralEqual } from '@/tarn/structuralEqual'
import { replaceUnavailableParts } from '@/tarn/unavailableParts'
import { cachePerPairing } from './pairingCache'

/** Some answers are as long as all that changed in a project. What is shown is never too old. */
const MAX_CACHED_QUERIES = 60
/** For each second that an answer took: a slow link, and a computer with much to compare, have other work too. */
const COOLDOWN_FACTOR = 4
export const MAX_COOLDOWN_MS = 60_000

/** So long nothing asks the same again by itself. */
export const queryCooldownMs = (requestMs: number) => Math.min(COOLDOWN_FACTOR * requestMs, MAX_COOLDOWN_MS)

export interface QueryState<Reply> {
  /** Null before the first answer. A later failure leaves it. */
  data: Reply | null
  /** Null unless the last reading failed. */
  failure: unknown
  /** It is under way, or will be as soon as it is shown. */
  isFetching: boolean
}

type Send<Reply> = (more: object) => Promise<Reply>

export class CachedQuery<Reply> {
  private state: QueryState<Reply>
  private currentRequest: Promise<void> | null = null
  /** What the next reading says besides. */
  private extraParams: object = {}
  /** The next reading gives no sign that it runs. */
  private isQuietReload = false
  private cooldownEndsAt = 0
  /** How often an answer came another way. */
  private setCount = 0
  private readonly listeners = new Listeners()
  private readonly send: Send<Reply> | null

  /** `data` is what is known before it is asked. Without `send` it never is. */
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
  /** Whoever shows it again begins anew, with the last answer. */
  readonly subscribe = (listener: () => void): Stop => {
    const stop = this.listeners.add(listener)
    return () => {
      stop()
      if (!this.hasSubscribers) this.state = { ...this.state, failure: null, isFetching: this.isEnabled }
    }
  }

  /** Whoever asks while it is under way waits for that answer. Never rejects. */
  readonly load = (): Promise<void> => this.currentRequest ?? this.startRequest()

  /** For those who come back to what is shown: what they have before them stays as it is until it is another. */
  readonly reloadQuietly = (): Promise<void> => {
    this.isQuietReload = !this.currentRequest
    return this.load()
  }

  /** How long it is still left alone by those who come back. */
  readonly remainingCooldownMs = (): number => Math.max(0, this.cooldownEndsAt - Date.now())

  /** Settles with an answer that knows of all that has happened until now. `more` is said besides. Never rejects. */
  readonly refresh = (more?: object): Promise<void> => {
    this.extraParams = { ...this.extraParams, ...more }
    this.updateState({ failure: null })
    return this.startRequest()
  }

  /** Shows an answer that came another way, as that of a change. */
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
    const startedAt = Date.now()
    const result = await this.send(extraParams).then(
      data => ({ data: replaceUnavailableParts(data, this.state.data), failure: null }),
      (failure: unknown) => ({ failure: failure ?? '' }),
    )
    this.cooldownEndsAt = Date.now() + queryCooldownMs(Date.now() - startedAt)
    if (setCount === this.setCount) this.updateState({ ...result, isFetching: false })
  })

  /** An answer that says the same as the last one stays that one. */
  private updateState(change: Partial<QueryState<Reply>>): void {
    const { data } = this.state
    this.state = { ...this.state, ...change }
    if (structuralEqual(data, this.state.data)) this.state.data = data
    this.listeners.notify()
  }
}

class QueryCache {
  // biome-ignore lint/suspicious/noExplicitAny: each answer has the type of its method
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

  /** For one that is asked in a way of its own. */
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

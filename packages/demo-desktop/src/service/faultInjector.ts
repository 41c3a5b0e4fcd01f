// Simulates problems between phones and the desktop. Tests can add faults for single requests, or start random faults
// with a seed.
import type { Clock, Stop } from '../clock.ts'
import type { RequestErrorDetails } from './requestError.ts'

/**
 * A problem with one request. HTTP routes ignore "twice", "garbage" and "held". Subscriptions ignore them, too, and
 * start late if their fault is "late".
 */
export type SimulatedFault =
  /** The connection breaks before the desktop has read the request. */
  | { kind: 'unheard' }
  /** The request is executed, but the connection breaks before the response is sent. */
  | { kind: 'unanswered' }
  /** Half of the response arrives, then the connection breaks. */
  | { kind: 'cut' }
  /** The response arrives twice. */
  | { kind: 'twice' }
  /** Invalid JSON arrives just before the response. */
  | { kind: 'garbage' }
  /** The request is executed immediately, but the response is sent only after this delay. */
  | { kind: 'late'; ms: number }
  /** The desktop starts to execute the request only after this delay. */
  | { kind: 'held'; ms: number }
  /** The desktop neither reads nor sends anything during this time. */
  | { kind: 'stall'; ms: number }
  /** The desktop closes and opens again, as after an update. */
  | { kind: 'restart' }
  | { kind: 'refused'; message: string; details: RequestErrorDetails }

interface FaultRule {
  tag: string | null
  times: number
  fault: SimulatedFault
}

export interface RandomFaultOptions {
  seed: number
  /** On average, one of this many requests has a fault. Defaults to 8. */
  oneIn?: number
  /** The longest delay and stall. Defaults to 2000. */
  upToMs?: number
}

export class FaultInjector {
  private readonly clock: Clock
  private rules: FaultRule[] = []
  private randomFaults: { random: () => number; oneIn: number; upToMs: number } | null = null
  private stalledCallbacks: (() => void)[] = []
  private isStalled = false
  private stopStallTimer: Stop = () => {}
  private pendingDelays = new Map<() => void, readonly string[]>()
  /** How long it takes to create a git worktree. */
  worktreeDelayMs = 0
  /** Restarts the desktop. Set by the code that has started it. */
  restart: () => void = () => {}

  constructor(clock: Clock) {
    this.clock = clock
  }

  /**
   * Adds a fault for a request ("git.status"), a command ("thread.create") or an HTTP route ("POST /api/auth/logout").
   * A null `tag` matches all requests.
   */
  addFault(requestTag: string | null, fault: SimulatedFault, times = Number.POSITIVE_INFINITY): void {
    this.rules.push({ tag: requestTag, fault, times })
  }

  startRandomFaults({ seed, oneIn = 8, upToMs = 2000 }: RandomFaultOptions): void {
    this.randomFaults = { random: seededRandom(seed), oneIn, upToMs }
  }

  /**
   * Removes all faults, ends a stall, and finishes all delays immediately. With `requestTag`, only removes the faults
   * and delays with this tag.
   */
  clearFaults(requestTag?: string): void {
    this.rules = this.rules.filter(rule => requestTag !== undefined && rule.tag !== requestTag)
    for (const [finish, delayTags] of this.pendingDelays)
      if (requestTag === undefined || delayTags.includes(requestTag)) finish()
    if (requestTag !== undefined) return
    this.randomFaults = null
    this.worktreeDelayMs = 0
    this.resumeConnections()
  }

  /** Lasts until `resumeConnections` is called, or for `ms`. Replaces an earlier stall. */
  stallConnections(ms?: number): void {
    this.stopStallTimer()
    this.isStalled = true
    if (ms !== undefined) this.stopStallTimer = this.clock.after(ms, () => this.resumeConnections())
  }

  resumeConnections(): void {
    this.stopStallTimer()
    this.isStalled = false
    // One of these callbacks can start the next stall, which then also holds the others.
    while (!this.isStalled && this.stalledCallbacks.length) this.stalledCallbacks.shift()!()
  }

  /** Calls `callback` immediately, or after the simulated stall if there is one. Callbacks keep their order. */
  whenNotStalled(callback: () => void): void {
    if (this.isStalled) this.stalledCallbacks.push(callback)
    else callback()
  }

  /**
   * Returns the fault for a request, or null. Stalls and restarts begin here; the caller has to simulate all other
   * faults. All commands have the same `requestTag`, so faults for one type of command are found by `commandType`.
   */
  takeNextFault(requestTag: string, commandType?: string): SimulatedFault | null {
    const rule = this.rules.find(each => each.times > 0 && [null, requestTag, commandType].includes(each.tag))
    if (rule) rule.times--
    const fault = rule?.fault ?? this.pickRandomFault()
    if (fault?.kind === 'restart') this.restart()
    if (fault?.kind === 'stall') this.stallConnections(fault.ms)
    return fault
  }

  private pickRandomFault(): SimulatedFault | null {
    if (!this.randomFaults) return null
    const { random, oneIn, upToMs } = this.randomFaults
    if (random() * oneIn >= 1) return null
    const ms = random() * upToMs
    const faults: SimulatedFault[] = [
      { kind: 'unheard' },
      { kind: 'unanswered' },
      { kind: 'cut' },
      { kind: 'twice' },
      { kind: 'garbage' },
      { kind: 'late', ms },
      { kind: 'stall', ms },
      { kind: 'restart' },
      { kind: 'refused', message: 'Busy, try again.', details: { retryable: true, retryAfterMs: 50 } },
    ]
    return faults[Math.floor(random() * faults.length)]!
  }

  /** Resolves after this time, or as soon as the faults are cleared. */
  simulateRequestDelay(ms: number, requestTag: string, commandType = requestTag): Promise<void> {
    return new Promise(resolve => {
      const finish = () => {
        this.pendingDelays.delete(finish)
        resolve()
      }
      this.pendingDelays.set(finish, [requestTag, commandType])
      this.clock.after(ms, finish)
    })
  }
}

/**
 * Returns a random number generator. It produces the same numbers for the same seed, so that a failed test can be
 * repeated.
 */
export function seededRandom(seed: number): () => number {
  let state = seed >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

// Everything that can go wrong between a phone and its computer, on request: single faults by the tag they
// hit, or a seeded run of all of them.
import type { Clock } from '../clock.ts'
import type { RequestErrorDetails } from './requestError.ts'

export type SimulatedFault =
  /** The link breaks before the desktop has read the request. */
  | { kind: 'unheard' }
  /** The work is done, then the link breaks before the answer is out. */
  | { kind: 'unanswered' }
  /** Half of the answer arrives, then the link breaks. */
  | { kind: 'cut' }
  | { kind: 'twice' }
  /** Nonsense arrives just before the answer. */
  | { kind: 'garbage' }
  | { kind: 'late'; ms: number }
  /** It takes so long until the desktop reads the request. */
  | { kind: 'held'; ms: number }
  /** The whole desktop says nothing for a while. */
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
  /** One request in so many meets a fault; 8 when left out. */
  oneIn?: number
  /** Longest delay and stall; 2000 when left out. */
  upToMs?: number
}

export class FaultInjector {
  private readonly clock: Clock
  private rules: FaultRule[] = []
  private randomFaults: { random: () => number; oneIn: number; upToMs: number } | null = null
  private stalledCallbacks: (() => void)[] = []
  private isStalled = false
  private pendingDelays = new Map<() => void, string>()
  /** How long git takes to copy a project. */
  worktreeDelayMs = 0
  /** Set by whoever can restart the desktop. */
  restart: () => void = () => {}

  constructor(clock: Clock) {
    this.clock = clock
  }

  /**
   * A tag is a request's ("git.status"), a command's ("thread.create") or a route's ("POST /api/auth/logout"); null hits
   * everything.
   */
  addFault(tag: string | null, fault: SimulatedFault, times = Number.POSITIVE_INFINITY): void {
    this.rules.push({ tag, fault, times })
  }

  startRandomFaults({ seed, oneIn = 8, upToMs = 2000 }: RandomFaultOptions): void {
    this.randomFaults = { random: seededRandom(seed), oneIn, upToMs }
  }

  /** Takes every fault back and lets go of what was held; with a tag, only what has it. */
  clearFaults(requestTag?: string): void {
    this.rules = this.rules.filter(rule => requestTag !== undefined && rule.tag !== requestTag)
    for (const [finish, delayTag] of this.pendingDelays)
      if (requestTag === undefined || delayTag === requestTag) finish()
    if (requestTag !== undefined) return
    this.randomFaults = null
    this.worktreeDelayMs = 0
    this.resumeConnections()
  }

  stallConnections(): void {
    this.isStalled = true
  }

  resumeConnections(): void {
    this.isStalled = false
    for (const callback of this.stalledCallbacks.splice(0)) callback()
  }

  /** Runs `callback` now, or once the desktop is no longer stalled; order is kept. */
  whenNotStalled(callback: () => void): void {
    if (this.isStalled) this.stalledCallbacks.push(callback)
    else callback()
  }

  /** `commandType` is the type of one that is dispatched. */
  takeNextFault(requestTag: string, commandType?: unknown): SimulatedFault | null {
    const rule = this.rules.find(each => each.times > 0 && [null, requestTag, commandType].includes(each.tag))
    if (rule) rule.times--
    const fault = rule?.fault ?? this.pickRandomFault()
    if (fault?.kind === 'restart') this.restart()
    if (fault?.kind === 'stall') {
      this.stallConnections()
      this.clock.after(fault.ms, () => this.resumeConnections())
    }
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

  /** What is late comes at once when the trouble ends. */
  delay(ms: number, requestTag: string): Promise<void> {
    return new Promise(resolve => {
      const finish = () => {
        this.pendingDelays.delete(finish)
        resolve()
      }
      this.pendingDelays.set(finish, requestTag)
      this.clock.after(ms, finish)
    })
  }
}

/** The same numbers for the same seed, so that a failing run can be played again. */
export function seededRandom(seed: number): () => number {
  let state = seed >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

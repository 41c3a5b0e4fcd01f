// Everything that can go wrong between a phone and its computer, on request: single faults by the tag they
// hit, or a seeded run of all of them.
import type { Clock } from '../clock.ts'
import type { RefusalDetails } from './refusal.ts'

export type Fault =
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
  | { kind: 'refused'; message: string; details: RefusalDetails }

interface Rule {
  tag: string | null
  times: number
  fault: Fault
}

export interface FaultRun {
  seed: number
  /** One request in so many meets a fault; 8 when left out. */
  oneIn?: number
  /** Longest delay and stall; 2000 when left out. */
  upToMs?: number
}

export class Trouble {
  private readonly clock: Clock
  private rules: Rule[] = []
  private run: { random: () => number; oneIn: number; upToMs: number } | null = null
  private waiting: (() => void)[] = []
  private stalled = false
  private late = new Map<() => void, string>()
  /** How long git takes to copy a project. */
  copyMs = 0
  /** Set by whoever can restart the desktop. */
  restart: () => void = () => {}

  constructor(clock: Clock) {
    this.clock = clock
  }

  /**
   * A tag is a request's ("git.status"), a command's ("thread.create") or a route's ("POST /api/auth/logout"); null hits
   * everything.
   */
  add(tag: string | null, fault: Fault, times = Number.POSITIVE_INFINITY): void {
    this.rules.push({ tag, fault, times })
  }

  start({ seed, oneIn = 8, upToMs = 2000 }: FaultRun): void {
    this.run = { random: randomFrom(seed), oneIn, upToMs }
  }

  /** Takes every fault back and lets go of what was held; with a tag, only what has it. */
  end(tag?: string): void {
    this.rules = this.rules.filter(rule => tag !== undefined && rule.tag !== tag)
    for (const [answer, itsTag] of this.late) if (tag === undefined || itsTag === tag) answer()
    if (tag !== undefined) return
    this.run = null
    this.copyMs = 0
    this.resume()
  }

  stall(): void {
    this.stalled = true
  }

  resume(): void {
    this.stalled = false
    for (const go of this.waiting.splice(0)) go()
  }

  /** Runs `go` now, or once the desktop is no longer stalled; order is kept. */
  whenAwake(go: () => void): void {
    if (this.stalled) this.waiting.push(go)
    else go()
  }

  /** `command` is the type of one that is dispatched. */
  next(tag: string, command?: unknown): Fault | null {
    const rule = this.rules.find(each => each.times > 0 && [null, tag, command].includes(each.tag))
    if (rule) rule.times--
    const fault = rule?.fault ?? this.random()
    if (fault?.kind === 'restart') this.restart()
    if (fault?.kind === 'stall') {
      this.stall()
      this.clock.after(fault.ms, () => this.resume())
    }
    return fault
  }

  private random(): Fault | null {
    if (!this.run) return null
    const { random, oneIn, upToMs } = this.run
    if (random() * oneIn >= 1) return null
    const ms = random() * upToMs
    const faults: Fault[] = [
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
  wait(ms: number, tag: string): Promise<void> {
    return new Promise(resolve => {
      const answer = () => {
        this.late.delete(answer)
        resolve()
      }
      this.late.set(answer, tag)
      this.clock.after(ms, answer)
    })
  }
}

/** The same numbers for the same seed, so that a failing run can be played again. */
export function randomFrom(seed: number): () => number {
  let state = seed >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

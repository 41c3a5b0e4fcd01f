// How a value moves by itself. An animation is made for one journey: it learns where it starts, and is asked on
// every frame where it has come to.
import { Easing, type EasingFunction } from './easing'
import { isReduced, type ReduceMotion } from './reducedMotion'

type OnEnd = (finished: boolean) => void

export abstract class Animation {
  to: number
  at = 0
  ended = false
  /** Hears false when something else took the value over. */
  onEnd: OnEnd | undefined

  constructor(to: number, onEnd?: OnEnd) {
    this.to = to
    this.onEnd = onEnd
  }

  /** `before` is the one that it interrupts. */
  abstract start(from: number, now: number, before: Animation | null): void
  abstract step(now: number): void

  /** There is no way to go, or motion is reduced: it stands at its end at once. */
  protected arrives(from: number, wish?: ReduceMotion): boolean {
    this.ended = from === this.to || isReduced(wish)
    this.at = this.ended ? this.to : from
    return this.ended
  }
}

export interface WithTimingConfig {
  /** In milliseconds; default 300. */
  duration?: number
  easing?: EasingFunction
  reduceMotion?: ReduceMotion
}

const GENTLE = Easing.inOut(Easing.quad)

class Timing extends Animation {
  private readonly config: WithTimingConfig
  private from = 0
  private began = 0

  constructor(to: number, config: WithTimingConfig, onEnd?: OnEnd) {
    super(to, onEnd)
    this.config = config
  }

  override start(from: number, now: number, before: Animation | null) {
    if (this.arrives(from, this.config.reduceMotion)) return
    // Asked for the same again, it goes on: whoever asks on every word must not hold it back.
    const goesOn = before instanceof Timing && before.to === this.to
    this.from = goesOn ? before.from : from
    this.began = goesOn ? before.began : now
  }

  override step(now: number) {
    const { duration = 300, easing = GENTLE } = this.config
    // A frame carries the time at which it began, which may lie before the start.
    this.began = Math.min(this.began, now)
    const part = (now - this.began) / duration
    this.ended = !(part < 1)
    this.at = this.ended ? this.to : this.from + (this.to - this.from) * easing(part)
  }
}

interface WithSpringConfig {
  /** Default 4. */
  mass?: number
  /** Default 900. */
  stiffness?: number
  /** Default 120. */
  damping?: number
  /** Stops at its end instead of swinging beyond. */
  overshootClamping?: boolean
  /** What it starts with, in units a second. */
  velocity?: number
  reduceMotion?: ReduceMotion
}

/** So little of its energy is left when a spring counts as still. */
const STILL = 6e-9
/** After a longer break it goes on where it was, instead of jumping. */
const LONGEST_STEP_MS = 64

class Spring extends Animation {
  private readonly config: WithSpringConfig
  private readonly mass: number
  private readonly stiffness: number
  /** Its swings in a second, in radians, and how soon they die away: from 1 on there are none. */
  private readonly frequency: number
  private readonly damping: number
  private velocity = 0
  private energy = 0
  private side = 0
  private last = 0

  constructor(to: number, config: WithSpringConfig, onEnd?: OnEnd) {
    super(to, onEnd)
    const { mass = 4, stiffness = 900, damping = 120 } = config
    this.config = config
    this.mass = mass
    this.stiffness = stiffness
    this.frequency = Math.sqrt(stiffness / mass)
    this.damping = damping / (2 * Math.sqrt(stiffness * mass))
  }

  override start(from: number, now: number, before: Animation | null) {
    if (this.arrives(from, this.config.reduceMotion)) return
    this.side = Math.sign(from - this.to)
    this.velocity = this.config.velocity ?? 0
    this.last = now
    if (before instanceof Spring) {
      this.velocity += before.velocity
      this.last = before.last
    }
    // Thrown the wrong way, it would first run off from where it shall go.
    if (this.velocity * this.side > 0) this.velocity = 0
    this.energy = this.energyNow()
  }

  override step(now: number) {
    this.swing(Math.min(Math.max(now - this.last, 0), LONGEST_STEP_MS) / 1000)
    this.last = now
    const isBeyond = (this.at - this.to) * this.side < 0
    this.ended = (isBeyond && this.config.overshootClamping) || this.energyNow() <= STILL * this.energy
    if (this.ended) this.at = this.to
  }

  /** The solution of the damped oscillator for `t` seconds from now. */
  private swing(t: number) {
    const { frequency, damping, velocity } = this
    const away = this.at - this.to
    const decay = Math.min(damping, 1) * frequency
    const pull = velocity + decay * away
    const rate = damping < 1 ? frequency * Math.sqrt(1 - damping ** 2) : 0
    const [sine, cosine] = rate > 0 ? [Math.sin(rate * t) / rate, Math.cos(rate * t)] : [t, 1]
    const fading = Math.exp(-decay * t)
    const left = fading * (away * cosine + pull * sine)
    this.at = this.to + left
    this.velocity = fading * (pull * cosine - away * rate ** 2 * sine) - decay * left
  }

  private energyNow() {
    return this.stiffness * (this.at - this.to) ** 2 + this.mass * this.velocity ** 2
  }
}

class Delay extends Animation {
  private readonly next: Animation
  private readonly ms: number
  private before: Animation | null = null
  private began = 0
  private waits = true

  constructor(ms: number, next: Animation) {
    super(next.to, next.onEnd)
    this.ms = ms
    this.next = next
  }

  override start(from: number, now: number, before: Animation | null) {
    this.at = from
    this.before = before
    this.began = now
  }

  override step(now: number) {
    const { next, before } = this
    if (this.waits && now - this.began < this.ms && !isReduced()) {
      // What was under way goes on meanwhile.
      if (!before || before.ended) return
      before.step(now)
      this.at = before.at
      return
    }
    if (this.waits) next.start(this.at, now, before)
    this.waits = false
    if (!next.ended) next.step(now)
    this.at = next.at
    this.ended = next.ended
  }
}

class Repeat extends Animation {
  private readonly lap: Animation
  private readonly turns: boolean
  private left: number
  private from = 0

  constructor(lap: Animation, times: number, turns: boolean) {
    super(lap.to, lap.onEnd)
    this.lap = lap
    this.left = times
    this.turns = turns
  }

  override start(from: number, now: number, before: Animation | null) {
    const { lap } = this
    this.from = from
    lap.start(from, now, before)
    // Motion is reduced: there and back again is where it was.
    this.ended = lap.ended
    this.at = lap.ended && this.turns ? from : lap.at
  }

  override step(now: number) {
    const { lap, from } = this
    lap.step(now)
    this.at = lap.at
    if (!lap.ended) return
    this.left--
    if (this.left === 0) {
      this.ended = true
      return
    }
    if (this.turns) {
      this.from = lap.to
      lap.to = from
    }
    lap.start(this.from, now, null)
    this.ended = lap.ended
  }
}

export function withTiming(to: number, config: WithTimingConfig = {}, onEnd?: OnEnd): Animation {
  return new Timing(to, config, onEnd)
}

export function withSpring(to: number, config: WithSpringConfig = {}, onEnd?: OnEnd): Animation {
  return new Spring(to, config, onEnd)
}

export function withDelay(ms: number, next: Animation): Animation {
  return new Delay(ms, next)
}

/** Without end unless `times` is positive. With `turns`, every second lap leads back. */
export function withRepeat(lap: Animation, times = 2, turns = false): Animation {
  return new Repeat(lap, times, turns)
}

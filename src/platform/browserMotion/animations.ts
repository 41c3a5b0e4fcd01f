// Animations of numeric values. Each object animates one change: `start` receives the initial value, and `step`
// computes the current value for each frame.
import { Easing, type EasingFunction } from './easing'
import { isMotionReduced, type ReduceMotion } from './reducedMotion'

type OnEnd = (finished: boolean) => void

export abstract class Animation {
  toValue: number
  currentValue = 0
  isFinished = false
  /** Called with false if another value or animation has replaced this one. */
  onEnd: OnEnd | undefined

  constructor(toValue: number, onEnd?: OnEnd) {
    this.toValue = toValue
    this.onEnd = onEnd
  }

  /** The last argument is the running animation that this one replaces. */
  abstract start(from: number, now: number, previous: Animation | null): void
  abstract step(now: number): void

  /** If there is nothing to animate or motion is reduced, sets the final value immediately and returns true. */
  protected skipAnimationIfUnneeded(from: number, reduceMotion?: ReduceMotion): boolean {
    this.isFinished = from === this.toValue || isMotionReduced(reduceMotion)
    this.currentValue = this.isFinished ? this.toValue : from
    return this.isFinished
  }
}

export interface WithTimingConfig {
  /** In milliseconds; default 300. */
  duration?: number
  easing?: EasingFunction
  reduceMotion?: ReduceMotion
}

const DEFAULT_EASING = Easing.inOut(Easing.quad)

class Timing extends Animation {
  private readonly config: WithTimingConfig
  private from = 0
  private startTime = 0

  constructor(toValue: number, config: WithTimingConfig, onEnd?: OnEnd) {
    super(toValue, onEnd)
    this.config = config
  }

  override start(from: number, now: number, previous: Animation | null) {
    if (this.skipAnimationIfUnneeded(from, this.config.reduceMotion)) return
    // If the target is still the same, continue the running animation. Some callers set the same target with every word
    // of a reply, and the animation would never finish.
    const isSameTarget = previous instanceof Timing && previous.toValue === this.toValue
    this.from = isSameTarget ? previous.from : from
    this.startTime = isSameTarget ? previous.startTime : now
  }

  override step(now: number) {
    const { duration = 300, easing = DEFAULT_EASING } = this.config
    // The timestamp of a frame is the time at which the frame began, which can be before `start` was called.
    this.startTime = Math.min(this.startTime, now)
    const progress = (now - this.startTime) / duration
    this.isFinished = !(progress < 1)
    this.currentValue = this.isFinished
      ? this.toValue
      : this.from + (this.toValue - this.from) * easing(progress)
  }
}

interface WithSpringConfig {
  /** Default 4. */
  mass?: number
  /** Default 900. */
  stiffness?: number
  /** Default 120. */
  damping?: number
  /** Stops at the target instead of overshooting it. */
  overshootClamping?: boolean
  /** Initial velocity, in units per second. */
  velocity?: number
  reduceMotion?: ReduceMotion
}

/** A spring counts as being at rest when only this fraction of its initial energy is left. */
const REST_ENERGY_RATIO = 6e-9
/**
 * Maximum time between two steps. After a longer pause, for example in a hidden tab, the animation continues where it
 * was.
 */
const MAX_STEP_MS = 64

class Spring extends Animation {
  private readonly config: WithSpringConfig
  private readonly mass: number
  private readonly stiffness: number
  /**
   * `frequency` is the undamped angular frequency, in radians per second. `damping` is the damping ratio: from 1 on,
   * the spring doesn't oscillate.
   */
  private readonly frequency: number
  private readonly damping: number
  private velocity = 0
  private energy = 0
  private startSide = 0
  private lastStepTime = 0

  constructor(toValue: number, config: WithSpringConfig, onEnd?: OnEnd) {
    super(toValue, onEnd)
    const { mass = 4, stiffness = 900, damping = 120 } = config
    this.config = config
    this.mass = mass
    this.stiffness = stiffness
    this.frequency = Math.sqrt(stiffness / mass)
    this.damping = damping / (2 * Math.sqrt(stiffness * mass))
  }

  override start(from: number, now: number, previous: Animation | null) {
    if (this.skipAnimationIfUnneeded(from, this.config.reduceMotion)) return
    this.startSide = Math.sign(from - this.toValue)
    this.velocity = this.config.velocity ?? 0
    this.lastStepTime = now
    if (previous instanceof Spring) {
      this.velocity += previous.velocity
      this.lastStepTime = previous.lastStepTime
    }
    // Ignore a velocity that points away from the target. Otherwise, the value would first move in the wrong direction.
    if (this.velocity * this.startSide > 0) this.velocity = 0
    this.energy = this.springEnergy()
  }

  override step(now: number) {
    this.advanceSpring(Math.min(Math.max(now - this.lastStepTime, 0), MAX_STEP_MS) / 1000)
    this.lastStepTime = now
    const hasOvershot = (this.currentValue - this.toValue) * this.startSide < 0
    this.isFinished =
      (hasOvershot && this.config.overshootClamping) || this.springEnergy() <= REST_ENERGY_RATIO * this.energy
    if (this.isFinished) this.currentValue = this.toValue
  }

  /** Advances the spring by `seconds` seconds, with the exact solution for a damped oscillator. */
  private advanceSpring(seconds: number) {
    const { frequency, damping, velocity } = this
    const offset = this.currentValue - this.toValue
    const decay = Math.min(damping, 1) * frequency
    const pull = velocity + decay * offset
    const rate = damping < 1 ? frequency * Math.sqrt(1 - damping ** 2) : 0
    const [sine, cosine] =
      rate > 0 ? [Math.sin(rate * seconds) / rate, Math.cos(rate * seconds)] : [seconds, 1]
    const decayFactor = Math.exp(-decay * seconds)
    const remainingOffset = decayFactor * (offset * cosine + pull * sine)
    this.currentValue = this.toValue + remainingOffset
    this.velocity = decayFactor * (pull * cosine - offset * rate ** 2 * sine) - decay * remainingOffset
  }

  private springEnergy() {
    return this.stiffness * (this.currentValue - this.toValue) ** 2 + this.mass * this.velocity ** 2
  }
}

class Delay extends Animation {
  private readonly next: Animation
  private readonly delayMs: number
  private interrupted: Animation | null = null
  private startTime = 0
  private isWaiting = true

  constructor(delayMs: number, next: Animation) {
    super(next.toValue, next.onEnd)
    this.delayMs = delayMs
    this.next = next
  }

  override start(from: number, now: number, previous: Animation | null) {
    this.currentValue = from
    this.interrupted = previous
    this.startTime = now
  }

  override step(now: number) {
    const { next, interrupted } = this
    if (this.isWaiting && now - this.startTime < this.delayMs && !isMotionReduced()) {
      // During the delay, the replaced animation continues.
      if (!interrupted || interrupted.isFinished) return
      interrupted.step(now)
      this.currentValue = interrupted.currentValue
      return
    }
    if (this.isWaiting) next.start(this.currentValue, now, interrupted)
    this.isWaiting = false
    if (!next.isFinished) next.step(now)
    this.currentValue = next.currentValue
    this.isFinished = next.isFinished
  }
}

class Repeat extends Animation {
  private readonly animation: Animation
  private readonly reverse: boolean
  private remainingRuns: number
  private from = 0

  constructor(animation: Animation, times: number, reverse: boolean) {
    super(animation.toValue, animation.onEnd)
    this.animation = animation
    this.remainingRuns = times
    this.reverse = reverse
  }

  override start(from: number, now: number, previous: Animation | null) {
    const { animation } = this
    this.from = from
    animation.start(from, now, previous)
    // If motion is reduced, the animation has already finished. With `reverse`, the value ends where it started.
    this.isFinished = animation.isFinished
    this.currentValue = animation.isFinished && this.reverse ? from : animation.currentValue
  }

  override step(now: number) {
    const { animation, from } = this
    animation.step(now)
    this.currentValue = animation.currentValue
    if (!animation.isFinished) return
    this.remainingRuns--
    if (this.remainingRuns === 0) {
      this.isFinished = true
      return
    }
    if (this.reverse) {
      this.from = animation.toValue
      animation.toValue = from
    }
    animation.start(this.from, now, null)
    this.isFinished = animation.isFinished
  }
}

export function withTiming(toValue: number, config: WithTimingConfig = {}, onEnd?: OnEnd): Animation {
  return new Timing(toValue, config, onEnd)
}

export function withSpring(toValue: number, config: WithSpringConfig = {}, onEnd?: OnEnd): Animation {
  return new Spring(toValue, config, onEnd)
}

export function withDelay(delayMs: number, next: Animation): Animation {
  return new Delay(delayMs, next)
}

/** Repeats forever if `times` is 0 or negative. With `reverse`, every second run goes back to the initial value. */
export function withRepeat(animation: Animation, times = 2, reverse = false): Animation {
  return new Repeat(animation, times, reverse)
}

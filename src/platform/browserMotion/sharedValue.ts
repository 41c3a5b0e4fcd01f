// Observable values for animations. Their watchers run before the browser paints, and only once for several changes at
// the same time.
import { Animation } from './animations'

interface Watcher {
  run: () => void
  /** The `watchers` sets of all values that this watcher has read. Used to remove the watcher from them. */
  watcherSets: Set<Watcher>[]
}

let activeWatcher: Watcher | null = null
const pendingWatchers = new Set<Watcher>()
let isRunScheduled = false

/**
 * Calls `onChange` with the result of `read`, now and whenever a shared value that `read` uses has changed. Returns a
 * function that stops this.
 */
export function watchSharedValues<T>(read: () => T, onChange: (result: T) => void): () => void {
  const watcher: Watcher = {
    watcherSets: [],
    run() {
      activeWatcher = watcher
      let result: T
      try {
        result = read()
      } finally {
        activeWatcher = null
      }
      onChange(result)
    },
  }
  watcher.run()
  return () => {
    pendingWatchers.delete(watcher)
    for (const list of watcher.watcherSets) list.delete(watcher)
  }
}

function runPendingWatchers(): void {
  isRunScheduled = false
  // Watchers that are added during the loop come at the end of the set, and run in this loop as well.
  for (const watcher of pendingWatchers) {
    pendingWatchers.delete(watcher)
    watcher.run()
  }
}

export class SharedValue<T> {
  private current: T
  private animation: Animation | null = null
  private readonly watchers = new Set<Watcher>()

  constructor(current: T) {
    this.current = current
  }

  get(): T {
    if (activeWatcher && !this.watchers.has(activeWatcher)) {
      this.watchers.add(activeWatcher)
      activeWatcher.watcherSets.push(this.watchers)
    }
    return this.current
  }

  /** An animation starts at the current value. A spring also takes over the velocity of the spring that it replaces. */
  set(next: T | Animation): void {
    const previousAnimation = this.animation
    this.animation = null
    animatedValues.delete(this)
    previousAnimation?.onEnd?.(false)
    if (!(next instanceof Animation)) {
      this.setCurrentValue(next)
      return
    }
    const now = performance.now()
    next.start(Number(this.current), now, previousAnimation)
    this.animation = next
    animatedValues.add(this)
    this.stepAnimation(now)
    requestFrame()
  }

  get value(): T {
    return this.get()
  }

  set value(next: T | Animation) {
    this.set(next)
  }

  /** Stops the animation at its current value. */
  stopAnimation(): void {
    this.set(this.current)
  }

  stepAnimation(now: number): void {
    const { animation } = this
    if (!animation) return
    if (!animation.isFinished) animation.step(now)
    this.setCurrentValue(animation.currentValue)
    if (!animation.isFinished) return
    this.animation = null
    animatedValues.delete(this)
    animation.onEnd?.(true)
  }

  private setCurrentValue(next: unknown): void {
    if (next === this.current) return
    // This cast is safe, because only numbers are animated.
    this.current = next as T
    for (const watcher of this.watchers) pendingWatchers.add(watcher)
    if (isRunScheduled || pendingWatchers.size === 0) return
    isRunScheduled = true
    queueMicrotask(runPendingWatchers)
  }
}

/** All values with a running animation. One loop updates them, and pauses while there are none. */
const animatedValues = new Set<Pick<SharedValue<unknown>, 'stepAnimation'>>()
let isFrameRequested = false

function requestFrame(): void {
  if (isFrameRequested || animatedValues.size === 0) return
  isFrameRequested = true
  requestAnimationFrame(runFrame)
}

function runFrame(now: number): void {
  isFrameRequested = false
  try {
    for (const value of animatedValues) value.stepAnimation(now)
  } finally {
    requestFrame()
  }
}

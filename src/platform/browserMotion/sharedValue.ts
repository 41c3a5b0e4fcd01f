// Values that views follow. Whoever looks at one looks again when it has changed: once for all that changed
// together, and before the browser paints.
import { Animation } from './animations'

interface Watcher {
  run: () => void
  /** The lists of all values that it has read. */
  watcherLists: Set<Watcher>[]
}

let activeWatcher: Watcher | null = null
const pendingWatchers = new Set<Watcher>()
let isRunScheduled = false

/** Calls `onChange` with what `look` returns: now, and whenever a value has changed that `look` reads. */
export function watchSharedValues<T>(read: () => T, onChange: (result: T) => void): () => void {
  const watcher: Watcher = {
    watcherLists: [],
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
    for (const list of watcher.watcherLists) list.delete(watcher)
  }
}

function runPendingWatchers(): void {
  isRunScheduled = false
  // What changes meanwhile joins the end of the set, and has its turn too.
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
      activeWatcher.watcherLists.push(this.watchers)
    }
    return this.current
  }

  /** An animation begins where the value stands, with the speed that it has from the one before. */
  set(next: T | Animation): void {
    const before = this.animation
    this.animation = null
    animatedValues.delete(this)
    before?.onEnd?.(false)
    if (!(next instanceof Animation)) {
      this.setCurrentValue(next)
      return
    }
    const now = performance.now()
    next.start(Number(this.current), now, before)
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

  /** Stays where it is. */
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
    // Only numbers are ever animated, so it is of its own type.
    this.current = next as T
    for (const watcher of this.watchers) pendingWatchers.add(watcher)
    if (isRunScheduled || pendingWatchers.size === 0) return
    isRunScheduled = true
    queueMicrotask(runPendingWatchers)
  }
}

/** One loop moves them all, and rests when nothing moves. */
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

// Values that views follow. Whoever looks at one looks again when it has changed: once for all that changed
// together, and before the browser paints.
import { Animation } from './animations'

interface Watcher {
  look: () => void
  /** The lists of all values that it has read. */
  listedIn: Set<Watcher>[]
}

let looking: Watcher | null = null
const due = new Set<Watcher>()
let isAsked = false

/** Calls `then` with what `look` returns: now, and whenever a value has changed that `look` reads. */
export function watch<T>(look: () => T, then: (seen: T) => void): () => void {
  const watcher: Watcher = {
    listedIn: [],
    look() {
      looking = watcher
      let seen: T
      try {
        seen = look()
      } finally {
        looking = null
      }
      then(seen)
    },
  }
  watcher.look()
  return () => {
    due.delete(watcher)
    for (const list of watcher.listedIn) list.delete(watcher)
  }
}

function lookAgain(): void {
  isAsked = false
  // What changes meanwhile joins the end of the set, and has its turn too.
  for (const watcher of due) {
    due.delete(watcher)
    watcher.look()
  }
}

export class SharedValue<T> {
  private now: T
  private animation: Animation | null = null
  private readonly watchers = new Set<Watcher>()

  constructor(now: T) {
    this.now = now
  }

  get(): T {
    if (looking && !this.watchers.has(looking)) {
      this.watchers.add(looking)
      looking.listedIn.push(this.watchers)
    }
    return this.now
  }

  /** An animation begins where the value stands, with the speed that it has from the one before. */
  set(next: T | Animation): void {
    const before = this.animation
    this.animation = null
    moving.delete(this)
    before?.onEnd?.(false)
    if (!(next instanceof Animation)) {
      this.change(next)
      return
    }
    const now = performance.now()
    next.start(Number(this.now), now, before)
    this.animation = next
    moving.add(this)
    this.step(now)
    askForFrame()
  }

  get value(): T {
    return this.get()
  }

  set value(next: T | Animation) {
    this.set(next)
  }

  /** Stays where it is. */
  stop(): void {
    this.set(this.now)
  }

  step(now: number): void {
    const { animation } = this
    if (!animation) return
    if (!animation.ended) animation.step(now)
    this.change(animation.at)
    if (!animation.ended) return
    this.animation = null
    moving.delete(this)
    animation.onEnd?.(true)
  }

  private change(next: unknown): void {
    if (next === this.now) return
    // Only numbers are ever animated, so it is of its own type.
    this.now = next as T
    for (const watcher of this.watchers) due.add(watcher)
    if (isAsked || due.size === 0) return
    isAsked = true
    queueMicrotask(lookAgain)
  }
}

/** One loop moves them all, and rests when nothing moves. */
const moving = new Set<Pick<SharedValue<unknown>, 'step'>>()
let hasFrame = false

function askForFrame(): void {
  if (hasFrame || moving.size === 0) return
  hasFrame = true
  requestAnimationFrame(runFrame)
}

function runFrame(now: number): void {
  hasFrame = false
  try {
    for (const value of moving) value.step(now)
  } finally {
    askForFrame()
  }
}

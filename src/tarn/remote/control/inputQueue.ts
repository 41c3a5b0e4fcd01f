// The one way of everything that a person does on a remote screen: in the order in which it was done, one after the
// other, and nothing late. Moves and scrolls, which come by the hundred, are merged while they wait.
import type { Clock, Stop } from '../../clock'
import { isInputFresh, type RemoteInputEvent } from './inputEvents'
import { retype } from './typedText'

export const INPUT_BATCH_INTERVAL_MS = 33
export const INPUT_QUEUE_MAX_SIZE = 64

export interface RemoteInputQueueOptions {
  clock: Clock
  /**
   * Sends one event; the next one waits for the promise. `isWanted` tells whether control still lasts: what takes
   * several steps, as long texts do, asks before each of them.
   */
  onDispatch: (event: RemoteInputEvent, isWanted: () => boolean) => unknown
  /** The event came too late and isn't sent. */
  onStaleDrop: (event: RemoteInputEvent) => void
  /** Asked just before anything leaves. */
  hasControl: () => boolean
}

export class RemoteInputQueue {
  private waiting: RemoteInputEvent[] = []
  private stopTimer: Stop | null = null
  /** What is being sent, until the next reset; null while nothing is. */
  private batch: RemoteInputEvent[] | null = null
  /** Something waits that may leave as soon as the batch has left. */
  private isDue = false
  /** What is on its way is a move of the cursor. */
  private isMoving = false
  private isDisposed = false
  private readonly options: RemoteInputQueueOptions

  constructor(options: RemoteInputQueueOptions) {
    this.options = options
  }

  get size(): number {
    return this.waiting.length
  }

  /** What is `immediate` leaves within this call, unless something is still on its way. */
  enqueue(event: RemoteInputEvent, { immediate = false } = {}): boolean {
    if (this.isDisposed) return false
    const merged = merge(this.waiting.at(-1), event)
    if (merged) this.waiting[this.waiting.length - 1] = merged
    else {
      if (this.waiting.length >= INPUT_QUEUE_MAX_SIZE) this.makeRoom()
      this.waiting.push(event)
    }
    if (immediate) {
      // Whatever needs the cursor in a place brings that place along.
      if (this.isMoving && this.batch) {
        this.waiting.unshift(...this.batch)
        this.batch = null
      }
      this.flush()
    } else this.stopTimer ??= this.options.clock.after(INPUT_BATCH_INTERVAL_MS, () => this.flush())
    return true
  }

  flush(): void {
    this.stopTimer?.()
    this.stopTimer = null
    this.isDue = this.batch !== null && this.waiting.length > 0
    if (this.batch || this.waiting.length === 0) return
    this.batch = this.waiting
    this.waiting = []
    this.send(this.batch)
  }

  /** Nothing that was done until now leaves any more. */
  reset(): void {
    this.stopTimer?.()
    this.stopTimer = null
    this.waiting = []
    this.batch = null
    this.isDue = false
  }

  dispose(): void {
    this.isDisposed = true
    this.reset()
  }

  private send(batch: RemoteInputEvent[]): void {
    const isWanted = () => this.batch === batch && this.options.hasControl()
    for (let event = batch.shift(); event && isWanted(); event = batch.shift()) {
      if (!isInputFresh(event.sentAtMs, this.options.clock.now())) {
        this.options.onStaleDrop(event)
        continue
      }
      const sent = this.dispatch(event, isWanted)
      if (sent) {
        this.isMoving = event.kind === 'move'
        sent.then(() => this.send(batch))
        return
      }
    }
    // A reset began anew meanwhile, perhaps with a batch of its own.
    if (this.batch !== batch) return
    this.batch = null
    if (this.isDue) this.flush()
  }

  /** A promise that never fails, or null when the event has left already. What failed is not sent again. */
  private dispatch(event: RemoteInputEvent, isWanted: () => boolean): Promise<unknown> | null {
    try {
      const sent = this.options.onDispatch(event, isWanted)
      return sent instanceof Promise ? sent.catch(() => {}) : null
    } catch {
      return null
    }
  }

  /** A lost move is made good by the next one; a lost click isn't. */
  private makeRoom(): void {
    const { waiting } = this
    const move = waiting.findIndex(event => event.kind === 'move')
    const least = move >= 0 ? move : waiting.findIndex(event => event.kind === 'scroll')
    waiting.splice(Math.max(least, 0), 1)
  }
}

/** One event that does what both would, or null when both are needed. */
function merge(last: RemoteInputEvent | undefined, next: RemoteInputEvent): RemoteInputEvent | null {
  if (last?.kind === 'move' && next.kind === 'move') return next
  if (last?.kind === 'scroll' && next.kind === 'scroll') {
    const sentAtMs = Math.min(last.sentAtMs, next.sentAtMs)
    return { ...next, dx: last.dx + next.dx, dy: last.dy + next.dy, sentAtMs }
  }
  if (last?.kind === 'text' && next.kind === 'text' && last.aimedAt === next.aimedAt) {
    return { ...last, ...retype(last, next) }
  }
  return null
}

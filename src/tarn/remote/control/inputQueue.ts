// The one way of everything that a person does on a remote screen: in the order in which it was done, one after the
// other, and nothing late. Moves and scrolls, which come by the hundred, are merged while they wait.
import type { Clock, Stop } from '../../clock'
import { isInputFresh, type RemoteInputEvent } from './inputEvents'
import { mergeTextEdits } from './textEdit'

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
  private queued: RemoteInputEvent[] = []
  private stopTimer: Stop | null = null
  /** What is being sent, until the next reset; null while nothing is. */
  private batch: RemoteInputEvent[] | null = null
  /** Something waits that may leave as soon as the batch has left. */
  private isFlushPending = false
  /** What is on its way is a move of the cursor. */
  private isSendingMove = false
  private isDisposed = false
  private readonly options: RemoteInputQueueOptions

  constructor(options: RemoteInputQueueOptions) {
    this.options = options
  }

  get size(): number {
    return this.queued.length
  }

  /** What is `immediate` leaves within this call, unless something is still on its way. */
  enqueue(event: RemoteInputEvent, { immediate = false } = {}): boolean {
    if (this.isDisposed) return false
    const merged = mergeEvents(this.queued.at(-1), event)
    if (merged) this.queued[this.queued.length - 1] = merged
    else {
      if (this.queued.length >= INPUT_QUEUE_MAX_SIZE) this.dropLeastImportantEvent()
      this.queued.push(event)
    }
    if (immediate) {
      // Whatever needs the cursor in a place brings that place along.
      if (this.isSendingMove && this.batch) {
        this.queued.unshift(...this.batch)
        this.batch = null
      }
      this.flush()
    } else this.stopTimer ??= this.options.clock.after(INPUT_BATCH_INTERVAL_MS, () => this.flush())
    return true
  }

  flush(): void {
    this.stopTimer?.()
    this.stopTimer = null
    this.isFlushPending = this.batch !== null && this.queued.length > 0
    if (this.batch || this.queued.length === 0) return
    this.batch = this.queued
    this.queued = []
    this.send(this.batch)
  }

  /** Nothing that was done until now leaves any more. */
  reset(): void {
    this.stopTimer?.()
    this.stopTimer = null
    this.queued = []
    this.batch = null
    this.isFlushPending = false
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
        this.isSendingMove = event.kind === 'move'
        sent.then(() => this.send(batch))
        return
      }
    }
    // A reset began anew meanwhile, perhaps with a batch of its own.
    if (this.batch !== batch) return
    this.batch = null
    if (this.isFlushPending) this.flush()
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
  private dropLeastImportantEvent(): void {
    const { queued } = this
    const move = queued.findIndex(event => event.kind === 'move')
    const index = move >= 0 ? move : queued.findIndex(event => event.kind === 'scroll')
    queued.splice(Math.max(index, 0), 1)
  }
}

/** One event that does what both would, or null when both are needed. */
function mergeEvents(last: RemoteInputEvent | undefined, next: RemoteInputEvent): RemoteInputEvent | null {
  if (last?.kind === 'move' && next.kind === 'move') return next
  if (last?.kind === 'scroll' && next.kind === 'scroll') {
    const sentAtMs = Math.min(last.sentAtMs, next.sentAtMs)
    return { ...next, dx: last.dx + next.dx, dy: last.dy + next.dy, sentAtMs }
  }
  if (last?.kind === 'text' && next.kind === 'text' && last.target === next.target) {
    return { ...last, ...mergeTextEdits(last, next) }
  }
  return null
}

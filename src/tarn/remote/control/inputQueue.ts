// Queue of the user's input on a remote screen. Sends the events in order and one at a time, and drops events that are
// too old. Moves and scrolls occur by the hundred, so they are merged while they wait.
import type { Clock, Stop } from '../../clock'
import { isInputFresh, type RemoteInputEvent } from './inputEvents'
import { mergeTextEdits } from './remoteTextEdit'

export const INPUT_BATCH_INTERVAL_MS = 33
export const INPUT_QUEUE_MAX_SIZE = 64

export interface RemoteInputQueueOptions {
  clock: Clock
  /**
   * Sends one event. The next event waits for the returned promise. Long texts are sent in steps, and must stop once
   * `isWanted` returns false, for example because control has ended.
   */
  onDispatch: (event: RemoteInputEvent, isWanted: () => boolean) => unknown
  /** Called for an event that is too old to be sent. */
  onStaleDrop: (event: RemoteInputEvent) => void
  /** Checked right before each event is sent. */
  hasControl: () => boolean
}

export class RemoteInputQueue {
  private queued: RemoteInputEvent[] = []
  private stopTimer: Stop | null = null
  /** The events that are being sent. Null if there are none, and after a reset. */
  private batch: RemoteInputEvent[] | null = null
  /** True if other events should be sent as soon as the batch is done. */
  private isFlushPending = false
  /** True if the event that is waiting for its response is a move of the cursor. */
  private isSendingMove = false
  private isDisposed = false
  private readonly options: RemoteInputQueueOptions

  constructor(options: RemoteInputQueueOptions) {
    this.options = options
  }

  get size(): number {
    return this.queued.length
  }

  /** An `immediate` event is sent within this call, unless another event is still waiting for its response. */
  enqueue(event: RemoteInputEvent, { immediate = false } = {}): boolean {
    if (this.isDisposed) return false
    const merged = mergeEvents(this.queued.at(-1), event)
    if (merged) this.queued[this.queued.length - 1] = merged
    else {
      if (this.queued.length >= INPUT_QUEUE_MAX_SIZE) this.dropLeastImportantEvent()
      this.queued.push(event)
    }
    if (immediate) {
      // Don't wait for the response to a cursor move. Later events, such as clicks, include their own position.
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
    this.sendBatch(this.batch)
  }

  /** Discards all events that haven't been sent yet. */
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

  private sendBatch(batch: RemoteInputEvent[]): void {
    const isWanted = () => this.batch === batch && this.options.hasControl()
    for (let event = batch.shift(); event && isWanted(); event = batch.shift()) {
      if (!isInputFresh(event.sentAtMs, this.options.clock.now())) {
        this.options.onStaleDrop(event)
        continue
      }
      const response = this.sendEvent(event, isWanted)
      if (response) {
        this.isSendingMove = event.kind === 'move'
        response.then(() => this.sendBatch(batch))
        return
      }
    }
    // Stop here if `reset` has discarded this batch, or `enqueue` has moved its events back to the queue. Another batch
    // may already be running.
    if (this.batch !== batch) return
    this.batch = null
    if (this.isFlushPending) this.flush()
  }

  /**
   * Sends one event. Returns a promise that never rejects, or null if the next event doesn't have to wait. A failed
   * event isn't sent again.
   */
  private sendEvent(event: RemoteInputEvent, isWanted: () => boolean): Promise<unknown> | null {
    try {
      const result = this.options.onDispatch(event, isWanted)
      return result instanceof Promise ? result.catch(() => {}) : null
    } catch {
      return null
    }
  }

  /**
   * Drops a move if there is one, or else a scroll, or else the oldest event. A lost move does no harm, because the
   * next one corrects the position.
   */
  private dropLeastImportantEvent(): void {
    const { queued } = this
    const move = queued.findIndex(event => event.kind === 'move')
    const index = move >= 0 ? move : queued.findIndex(event => event.kind === 'scroll')
    queued.splice(Math.max(index, 0), 1)
  }
}

/** Returns one event that does what both would do, or null if both are needed. */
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

// One room, read again and again while it is looked at: more often while its members work.
import type { Clock, Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import { roomErrorCode } from '@/tarn/tarnbots/roomErrors'
import type { RoomView } from '@/tarn/tarnbots/rooms'

const RESTING_MS = 5000
const WORKING_MS = 1000

export interface KnownRoom {
  /** Null until it was read. */
  view: RoomView | null
  /** Of the latest reading; what is known still holds. */
  error: unknown
}

export class RoomReader {
  private now: KnownRoom
  private latest: Promise<void> = Promise.resolve()
  private asked = 0
  private follows = false
  /** Nothing was read yet: the room may be gone. */
  private isKept: boolean
  private stopTimer: Stop = () => {}
  private readonly listeners = new Listeners()
  private readonly clock: Clock
  private readonly read: () => Promise<RoomView>

  /** `kept` is what an earlier reading brought. */
  constructor(clock: Clock, read: () => Promise<RoomView>, kept: RoomView | null = null) {
    this.clock = clock
    this.read = read
    this.now = { view: kept, error: null }
    this.isKept = kept !== null
  }

  readonly snapshot = (): KnownRoom => this.now
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  follow(): Stop {
    this.follows = true
    void this.refresh()
    return () => {
      this.follows = false
      this.stopTimer()
    }
  }

  /** Settles when the room was read with all that had happened until now. Never rejects. */
  readonly refresh = (): Promise<void> => {
    this.latest = this.readOnce()
    return this.latest
  }

  private async readOnce(): Promise<void> {
    const mine = ++this.asked
    this.stopTimer()
    const next = await this.read().then(
      (view): KnownRoom => ({ view, error: null }),
      (error: unknown): KnownRoom => ({
        view: this.isKept && roomErrorCode(error) !== null ? null : this.now.view,
        error,
      }),
    )
    // A later question brings a newer answer.
    if (mine !== this.asked) return this.latest
    if (next.error === null) this.isKept = false
    if (next.view !== this.now.view || next.error !== this.now.error) {
      this.now = next
      this.listeners.tell()
    }
    if (!this.follows) return
    this.stopTimer()
    this.stopTimer = this.clock.after(next.view?.working ? WORKING_MS : RESTING_MS, () => void this.refresh())
  }
}

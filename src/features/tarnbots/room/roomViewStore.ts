// One room, read again and again while it is looked at: more often while its members work.
import type { Clock, Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import { roomErrorCode } from '@/tarn/tarnbots/roomErrors'
import type { RoomView } from '@/tarn/tarnbots/tarnbotRooms'

const IDLE_POLL_MS = 5000
const WORKING_POLL_MS = 1000

export interface RoomViewState {
  /** Null until it was read. */
  view: RoomView | null
  /** Of the latest reading; what is known still holds. */
  error: unknown
}

export class RoomViewStore {
  private state: RoomViewState
  private latestRequest: Promise<void> = Promise.resolve()
  private requestCount = 0
  private isPolling = false
  /** Nothing was read yet: the room may be gone. */
  private isStoredView: boolean
  private stopTimer: Stop = () => {}
  private readonly listeners = new Listeners()
  private readonly clock: Clock
  private readonly read: () => Promise<RoomView>

  /** `storedView` is what an earlier reading brought. */
  constructor(clock: Clock, read: () => Promise<RoomView>, storedView: RoomView | null = null) {
    this.clock = clock
    this.read = read
    this.state = { view: storedView, error: null }
    this.isStoredView = storedView !== null
  }

  readonly snapshot = (): RoomViewState => this.state
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  startPolling(): Stop {
    this.isPolling = true
    void this.refresh()
    return () => {
      this.isPolling = false
      this.stopTimer()
    }
  }

  /** Settles when the room was read with all that had happened until now. Never rejects. */
  readonly refresh = (): Promise<void> => {
    this.latestRequest = this.fetchRoomView()
    return this.latestRequest
  }

  private async fetchRoomView(): Promise<void> {
    const requestId = ++this.requestCount
    this.stopTimer()
    const next = await this.read().then(
      (view): RoomViewState => ({ view, error: null }),
      (error: unknown): RoomViewState => ({
        view: this.isStoredView && roomErrorCode(error) !== null ? null : this.state.view,
        error,
      }),
    )
    // A later question brings a newer answer.
    if (requestId !== this.requestCount) return this.latestRequest
    if (next.error === null) this.isStoredView = false
    if (next.view !== this.state.view || next.error !== this.state.error) {
      this.state = next
      this.listeners.notify()
    }
    if (!this.isPolling) return
    this.stopTimer()
    this.stopTimer = this.clock.after(
      next.view?.working ? WORKING_POLL_MS : IDLE_POLL_MS,
      () => void this.refresh(),
    )
  }
}

// Polls one room while it is on the screen, and more often while its members are working.
import type { Clock, Stop } from '@/tarn/clock'
import { ListenerSet } from '@/tarn/listeners'
import type { RoomView } from '@/tarn/tarnbots/chatRoomData'
import { roomErrorCode } from '@/tarn/tarnbots/roomErrors'

const IDLE_POLL_MS = 5000
const WORKING_POLL_MS = 1000

export interface TarnbotRoomState {
  /** Null until the room has loaded. */
  view: RoomView | null
  /**
   * Error of the latest request, or null if it succeeded. After an error, `view` keeps the last known state. But if
   * that state came from the phone's storage, and the computer reports that something is wrong with the room, `view` is
   * null.
   */
  error: unknown
}

export class TarnbotRoomStore {
  private state: TarnbotRoomState
  private latestRequest: Promise<void> = Promise.resolve()
  private requestCount = 0
  private isPolling = false
  /** True while the view comes from the phone's storage. The room may have been deleted since it was stored. */
  private isStoredView: boolean
  private stopTimer: Stop = () => {}
  private readonly listeners = new ListenerSet()
  private readonly clock: Clock
  private readonly fetchRoom: () => Promise<RoomView>

  /** `storedView` is the view that the phone has stored. */
  constructor(clock: Clock, fetchRoom: () => Promise<RoomView>, storedView: RoomView | null = null) {
    this.clock = clock
    this.fetchRoom = fetchRoom
    this.state = { view: storedView, error: null }
    this.isStoredView = storedView !== null
  }

  readonly snapshot = (): TarnbotRoomState => this.state
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  startPolling(): Stop {
    this.isPolling = true
    void this.refresh()
    return () => {
      this.isPolling = false
      this.stopTimer()
    }
  }

  /** Requests the room again. Resolves after the latest request, whether it succeeds or not. */
  readonly refresh = (): Promise<void> => {
    this.latestRequest = this.reloadRoom()
    return this.latestRequest
  }

  /** Requests the room again. Resolves once it has loaded, which may take until the phone is connected again. */
  readonly reloadUntilLoaded = async (): Promise<void> => {
    await this.refresh()
    while (this.state.error !== null)
      await new Promise<void>(resolve => {
        const stop = this.subscribe(() => {
          stop()
          resolve()
        })
      })
  }

  private async reloadRoom(): Promise<void> {
    const requestId = ++this.requestCount
    this.stopTimer()
    const next = await this.fetchRoom().then(
      (view): TarnbotRoomState => ({ view, error: null }),
      (error: unknown): TarnbotRoomState => ({
        view: this.isStoredView && roomErrorCode(error) !== null ? null : this.state.view,
        error,
      }),
    )
    // Ignore this response if a newer request was sent since.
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

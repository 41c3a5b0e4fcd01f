// The rooms of the paired computer, read every few seconds while a screen shows them.
import type { TarnbotRoom } from '@/tarn/adapter/records'
import type { Clock, Stop } from '@/tarn/clock'
import { Listeners } from '@/tarn/listeners'
import type { Command } from '@/tarn/methods/vocabulary'
import { oneAtATime } from '@/tarn/oneAtATime'
import { structuralEqual } from '@/tarn/structuralEqual'

export const ROOMS_POLL_MS = 5000

export interface KnownRooms {
  rooms: readonly TarnbotRoom[]
  /** The computer has told them once. */
  loaded: boolean
}

const NO_ROOMS: KnownRooms = { rooms: [], loaded: false }

interface Needs {
  clock: Clock
  command: Command
  isAppActive: () => boolean
}

/** Of one pairing: the next one begins another. */
export class RoomsStore {
  private now = NO_ROOMS
  private readers = 0
  private stop: Stop = () => {}
  private readonly listeners = new Listeners()
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
  }

  readonly snapshot = (): KnownRooms => this.now
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** As long as anybody reads along, the list is read anew by itself. */
  readAlong(): Stop {
    this.readers++
    void this.refresh()
    if (this.readers === 1) {
      const poll = () => void (this.needs.isAppActive() && this.refresh())
      this.stop = this.needs.clock.every(ROOMS_POLL_MS, poll)
    }
    return () => {
      this.readers--
      if (this.readers === 0) this.stop()
    }
  }

  /** Settles when the list holds everything that was there when it was asked for. Never rejects. */
  readonly refresh = oneAtATime(async () => {
    try {
      const { rooms } = await this.needs.command('tarnbot.rooms', {})
      if (this.now.loaded && structuralEqual(rooms, this.now.rooms)) return
      this.now = { rooms, loaded: true }
      this.listeners.tell()
    } catch {
      // The next reading may succeed; what is known holds.
    }
  })
}

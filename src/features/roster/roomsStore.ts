// The rooms of the paired computer, read every few seconds while a screen shows them.
import type { TarnbotRoom } from '@/tarn/adapter/records'
import type { Clock, Stop } from '@/tarn/clock'
import { coalesceCalls } from '@/tarn/coalesceCalls'
import type { ComputerStore } from '@/tarn/computerStore'
import { Listeners } from '@/tarn/listeners'
import type { RunCommand } from '@/tarn/methods/command'
import { flag, id, list, number, oneOf, optional, or, record, type Shape, text } from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'

export const ROOMS_POLL_MS = 5000

export interface TarnbotRoomListState {
  rooms: readonly TarnbotRoom[]
  /** The computer has told them once. */
  loaded: boolean
}

const STORE_NAME = 'tarnbot rooms'
export const storedRoomMemberShape = record({
  id,
  name: or(text, ''),
  icon: or(text, ''),
  color: or(text, ''),
})
/** The fields of one, as they are kept. */
export const storedRoomFieldShapes = {
  id,
  name: or(text, ''),
  section: or(text, ''),
  responder: or(text, 'lead'),
  members: or(list(storedRoomMemberShape), []),
  working: or(flag, false),
  waiting: or(flag, false),
  lastMessage: or(text, ''),
  lastCarries: or<'photo' | 'file' | null>(oneOf('photo', 'file'), null),
  lastActiveAt: or(number, 0),
  saidAt: optional(number),
}
const storedRoomsShape: Shape<TarnbotRoom[]> = list(record(storedRoomFieldShapes))

interface RoomsStoreOptions {
  clock: Clock
  command: RunCommand
  isAppActive: () => boolean
  /** Where they are kept until the next start. */
  computerStore: Pick<ComputerStore, 'read' | 'write'>
}

/** Of one pairing: the next one begins another. */
export class TarnbotRoomsStore {
  private state: TarnbotRoomListState
  private pollerCount = 0
  private stopPolling: Stop = () => {}
  private readonly listeners = new Listeners()
  private readonly options: RoomsStoreOptions

  constructor(options: RoomsStoreOptions) {
    this.options = options
    this.state = { rooms: options.computerStore.read(STORE_NAME, storedRoomsShape) ?? [], loaded: false }
  }

  readonly snapshot = (): TarnbotRoomListState => this.state
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** As long as anybody reads along, the list is read anew by itself. */
  startPolling(): Stop {
    this.pollerCount++
    void this.refresh()
    if (this.pollerCount === 1) {
      const poll = () => void (this.options.isAppActive() && this.refresh())
      this.stopPolling = this.options.clock.every(ROOMS_POLL_MS, poll)
    }
    return () => {
      this.pollerCount--
      if (this.pollerCount === 0) this.stopPolling()
    }
  }

  /** Settles when the list holds everything that was there when it was asked for. Never rejects. */
  readonly refresh = coalesceCalls(async () => {
    try {
      const { rooms } = await this.options.command('tarnbot.rooms', {})
      if (this.state.loaded && structuralEqual(rooms, this.state.rooms)) return
      this.state = { rooms, loaded: true }
      // Nobody works or waits there as far as the next start knows.
      const idleRooms = rooms.map(room => ({ ...room, working: false, waiting: false }))
      this.options.computerStore.write(STORE_NAME, idleRooms)
      this.listeners.notify()
    } catch {
      // The next reading may succeed; what is known holds.
    }
  })
}

// The rooms of the paired computer, read every few seconds while a screen shows them.
import type { TarnbotRoom } from '@/tarn/adapter/records'
import type { Clock, Stop } from '@/tarn/clock'
import type { Remembered } from '@/tarn/computerMemory'
import { Listeners } from '@/tarn/listeners'
import type { Command } from '@/tarn/methods/vocabulary'
import { oneAtATime } from '@/tarn/oneAtATime'
import { flag, id, list, number, oneOf, optional, or, record, type Shape, text } from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'

export const ROOMS_POLL_MS = 5000

export interface KnownRooms {
  rooms: readonly TarnbotRoom[]
  /** The computer has told them once. */
  loaded: boolean
}

const KEPT_AS = 'tarnbot rooms'
export const keptRoomMember = record({ id, name: or(text, ''), icon: or(text, ''), color: or(text, '') })
/** The fields of one, as they are kept. */
export const keptRoom = {
  id,
  name: or(text, ''),
  section: or(text, ''),
  responder: or(text, 'lead'),
  members: or(list(keptRoomMember), []),
  working: or(flag, false),
  waiting: or(flag, false),
  lastMessage: or(text, ''),
  lastCarries: or<'photo' | 'file' | null>(oneOf('photo', 'file'), null),
  lastActiveAt: or(number, 0),
  saidAt: optional(number),
}
const keptRooms: Shape<TarnbotRoom[]> = list(record(keptRoom))

interface Needs {
  clock: Clock
  command: Command
  isAppActive: () => boolean
  /** Where they are kept until the next start. */
  memory: Pick<Remembered, 'read' | 'keep'>
}

/** Of one pairing: the next one begins another. */
export class RoomsStore {
  private now: KnownRooms
  private readers = 0
  private stop: Stop = () => {}
  private readonly listeners = new Listeners()
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
    this.now = { rooms: needs.memory.read(KEPT_AS, keptRooms) ?? [], loaded: false }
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
      // Nobody works or waits there as far as the next start knows.
      const atRest = rooms.map(room => ({ ...room, working: false, waiting: false }))
      this.needs.memory.keep(KEPT_AS, atRest)
      this.listeners.tell()
    } catch {
      // The next reading may succeed; what is known holds.
    }
  })
}

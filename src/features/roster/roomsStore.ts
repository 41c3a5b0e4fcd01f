// The rooms of the paired computer, requested every few seconds while a component needs them.
import { groupChatNames } from '@/features/sessions/chatDialogTitles'
import { userRequestOf } from '@/tarn/adapter/activityStatus'
import type { TarnbotRoom } from '@/tarn/adapter/workspaceCatalog'
import type { Clock, Stop } from '@/tarn/clock'
import { coalesceCalls } from '@/tarn/coalesceCalls'
import { ListenerSet } from '@/tarn/listeners'
import type { TarnLive } from '@/tarn/live/liveDesktopState'
import type { RunCommand } from '@/tarn/methods/command'
import type { ComputerStore } from '@/tarn/perComputerStorage'
import {
  flag,
  id,
  list,
  number,
  oneOf,
  optional,
  or,
  record,
  type ShapeValidator,
  text,
} from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'

export const ROOMS_POLL_MS = 5000

export interface TarnbotRoomListState {
  rooms: readonly TarnbotRoom[]
  /** The computer has sent the rooms at least once since the app started. */
  loaded: boolean
}

const STORE_NAME = 'tarnbot rooms'
export const storedRoomMemberShape = record({
  id,
  name: or(text, ''),
  icon: or(text, ''),
  color: or(text, ''),
})
/** The fields of a room that are stored on the phone. */
export const storedRoomFieldValidators = {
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
const storedRoomsShape: ShapeValidator<TarnbotRoom[]> = list(record(storedRoomFieldValidators))

interface RoomsStoreOptions {
  clock: Clock
  command: RunCommand
  isAppActive: () => boolean
  /** Stores the rooms on the phone, so that they are known at the next start of the app. */
  computerStore: Pick<ComputerStore, 'read' | 'write'>
}

/** Each pairing has its own store. */
export class TarnbotRoomsStore {
  private state: TarnbotRoomListState
  private pollerCount = 0
  private stopPolling: Stop = () => {}
  private readonly listeners = new ListenerSet()
  private readonly options: RoomsStoreOptions

  constructor(options: RoomsStoreOptions) {
    this.options = options
    const rooms = options.computerStore.read(STORE_NAME, storedRoomsShape) ?? []
    this.state = { rooms, loaded: false }
    for (const { id, name } of rooms) groupChatNames.set(id, name)
  }

  readonly snapshot = (): TarnbotRoomListState => this.state
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** Polls the rooms until every caller has called the returned function. */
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

  /**
   * Refreshes the rooms now and every few seconds, while the app is in the background. Android stops timers there, so
   * this also refreshes them when a chat, which may belong to a room, needs the user or no longer does.
   */
  startPollingInBackground(live: Pick<TarnLive, 'threads' | 'onThreadUpdate'>): Stop {
    const refresh = () => void this.refresh()
    const waitingChatIds = new Set([...live.threads.values()].filter(userRequestOf).map(({ id }) => id))
    refresh()
    const stops = [
      this.options.clock.every(ROOMS_POLL_MS, refresh),
      live.onThreadUpdate(thread => {
        const wasWaiting = waitingChatIds.delete(thread.id)
        const isWaiting = userRequestOf(thread) !== null
        if (isWaiting) waitingChatIds.add(thread.id)
        if (isWaiting || wasWaiting) refresh()
      }),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }

  /**
   * Requests the rooms. Afterwards, the list includes every room that existed at the time of the call. If the request
   * fails, the list stays as it was. Never rejects.
   */
  readonly refresh = coalesceCalls(async () => {
    try {
      const { rooms } = await this.options.command('tarnbot.rooms', {})
      if (this.state.loaded && structuralEqual(rooms, this.state.rooms)) return
      this.state = { rooms, loaded: true }
      for (const { id, name } of rooms) groupChatNames.set(id, name)
      // Store all rooms as idle: after the next start, the app can't know yet whether a member is working or waiting.
      const idleRooms = rooms.map(room => ({ ...room, working: false, waiting: false }))
      this.options.computerStore.write(STORE_NAME, idleRooms)
      this.listeners.notify()
    } catch {
      // Keep the known rooms. The next request may succeed.
    }
  })
}

// The group chats of Tarnbots. Provisional: the phone does not ask the computer for any yet.
import type { TarnbotRoom } from '@/tarn/adapter/records'

export interface TarnbotRoster {
  rooms: readonly TarnbotRoom[]
  /** By id. */
  unreadRooms: ReadonlySet<string>
}

const NO_ROOMS: TarnbotRoster = { rooms: [], unreadRooms: new Set() }

export function useTarnbotRoster(): TarnbotRoster {
  return NO_ROOMS
}

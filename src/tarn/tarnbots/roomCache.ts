// Rooms are asked for again and again, with all that was ever said in them. What is the same keeps its object, so that
// only what changed is drawn.
import type { TarnbotRoom } from '../adapter/records'
import { sameItems, sameList } from '../sameItems'
import type { Shape } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import {
  createRoomDetailShape,
  type DesktopRoomDetail,
  type RoomDelivery,
  type RoomEntry,
  type RoomView,
} from './tarnbotRooms'

const MAX_CACHED_ROOMS = 4

interface CachedRoom {
  readonly shape: Shape<DesktopRoomDetail>
  view: RoomView | null
}

export class RoomCache {
  private rooms: TarnbotRoom[] = []
  /** Those that were looked into last. */
  private readonly recentRooms = new Map<string, CachedRoom>()

  reuseUnchangedRooms(fresh: TarnbotRoom[]): TarnbotRoom[] {
    this.rooms = sameItems(this.rooms, fresh)
    return this.rooms
  }

  /** The shape of the room's next answer. */
  roomDetailShape(roomId: string): Shape<DesktopRoomDetail> {
    return this.getOrCreateCachedRoom(roomId).shape
  }

  reuseUnchangedRoomView(fresh: RoomView): RoomView {
    const room = this.getOrCreateCachedRoom(fresh.id)
    const previous = room.view
    const entries = previous ? sameEntries(previous.entries, fresh.entries) : fresh.entries
    // While nobody knows, the card in which somebody may be typing stays.
    const isAsker = ({ threadId }: RoomDelivery) => threadId === previous?.question?.conversationId
    const keepsQuestion = fresh.question === undefined && previous?.question && fresh.deliveries.some(isAsker)
    const view = { ...fresh, entries, ...(keepsQuestion && { question: previous.question }) }
    const isUnchanged = previous?.entries === entries && structuralEqual(previous, view)
    if (!isUnchanged) room.view = view
    return room.view ?? view
  }

  private getOrCreateCachedRoom(roomId: string): CachedRoom {
    const room = this.recentRooms.get(roomId) ?? { shape: createRoomDetailShape(), view: null }
    this.recentRooms.delete(roomId)
    this.recentRooms.set(roomId, room)
    const [oldest] = this.recentRooms.keys()
    if (this.recentRooms.size > MAX_CACHED_ROOMS && oldest !== undefined) this.recentRooms.delete(oldest)
    return room
  }
}

/** Only replies that are still being written come as new objects. */
function sameEntries(previous: RoomEntry[], fresh: RoomEntry[]): RoomEntry[] {
  const merged = fresh.map((entry, index) => {
    const before = previous[index]
    return before && before !== entry && structuralEqual(before, entry) ? before : entry
  })
  return sameList(previous, merged)
}

// Rooms are asked for again and again, with all that was ever said in them. What is the same keeps its object, so that
// only what changed is drawn.
import type { TarnbotRoom } from '../adapter/records'
import { heldList, sameItems } from '../sameItems'
import type { Shape } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import {
  type DesktopRoomDetail,
  type RoomDelivery,
  type RoomEntry,
  type RoomView,
  repeatedRoomDetail,
} from './rooms'

const MOST_ROOMS = 4

interface HeldRoom {
  readonly shape: Shape<DesktopRoomDetail>
  view: RoomView | null
}

export class HeldRooms {
  private rooms: TarnbotRoom[] = []
  /** Those that were looked into last. */
  private readonly open = new Map<string, HeldRoom>()

  list(fresh: TarnbotRoom[]): TarnbotRoom[] {
    this.rooms = sameItems(this.rooms, fresh)
    return this.rooms
  }

  /** The shape of the room's next answer. */
  shapeOf(roomId: string): Shape<DesktopRoomDetail> {
    return this.roomOf(roomId).shape
  }

  view(fresh: RoomView): RoomView {
    const room = this.roomOf(fresh.id)
    const held = room.view
    const entries = held ? sameEntries(held.entries, fresh.entries) : fresh.entries
    // While nobody knows, the card in which somebody may be typing stays.
    const isAsker = ({ threadId }: RoomDelivery) => threadId === held?.question?.conversationId
    const stays = fresh.question === undefined && held?.question && fresh.deliveries.some(isAsker)
    const view = { ...fresh, entries, ...(stays && { question: held.question }) }
    const isSame = held?.entries === entries && structuralEqual(held, view)
    if (!isSame) room.view = view
    return room.view ?? view
  }

  private roomOf(roomId: string): HeldRoom {
    const room = this.open.get(roomId) ?? { shape: repeatedRoomDetail(), view: null }
    this.open.delete(roomId)
    this.open.set(roomId, room)
    const [oldest] = this.open.keys()
    if (this.open.size > MOST_ROOMS && oldest !== undefined) this.open.delete(oldest)
    return room
  }
}

/** Only replies that are still being written come as new objects. */
function sameEntries(held: RoomEntry[], fresh: RoomEntry[]): RoomEntry[] {
  const merged = fresh.map((entry, place) => {
    const before = held[place]
    return before && before !== entry && structuralEqual(before, entry) ? before : entry
  })
  return heldList(held, merged)
}

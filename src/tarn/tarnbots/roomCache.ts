// Caches rooms, because the phone often requests a room again with all its messages. Unchanged parts keep their
// objects, so that they aren't rendered again.
import type { TarnbotRoom } from '../adapter/workspaceCatalog'
import { sameItems, sameList } from '../reuseUnchangedItems'
import type { ShapeValidator } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import {
  createRoomDetailShape,
  type DesktopRoomDetail,
  type RoomDelivery,
  type RoomEntry,
  type RoomView,
} from './chatRoomData'

const MAX_CACHED_ROOMS = 4

interface CachedRoom {
  readonly shape: ShapeValidator<DesktopRoomDetail>
  view: RoomView | null
}

export class RoomCache {
  private previousRoomList: TarnbotRoom[] = []
  /** The most recently opened rooms. */
  private readonly recentRooms = new Map<string, CachedRoom>()

  reuseUnchangedRooms(fresh: TarnbotRoom[]): TarnbotRoom[] {
    this.previousRoomList = sameItems(this.previousRoomList, fresh)
    return this.previousRoomList
  }

  /** Returns the shape that checks this room's responses. It reuses the results for parts that haven't changed. */
  roomDetailShape(roomId: string): ShapeValidator<DesktopRoomDetail> {
    return this.getOrCreateCachedRoom(roomId).shape
  }

  reuseUnchangedRoomView(fresh: RoomView): RoomView {
    const room = this.getOrCreateCachedRoom(fresh.id)
    const previous = room.view
    const entries = previous ? sameEntries(previous.entries, fresh.entries) : fresh.entries
    // If the response doesn't say whether a member still asks a question, keep showing the question. The user may be
    // typing an answer.
    const isAsker = ({ threadId }: RoomDelivery) => threadId === previous?.question?.conversationId
    const keepsQuestion = fresh.question === undefined && previous?.question && fresh.deliveries.some(isAsker)
    const view = { ...fresh, entries, ...(keepsQuestion && { question: previous.question }) }
    const isUnchanged = previous?.entries === entries && structuralEqual(previous, view)
    if (!isUnchanged) room.view = view
    return room.view ?? view
  }

  /** The thread of the member whose question the room shows. Undefined if the room shows no question. */
  shownAskerThreadId(roomId: string): string | undefined {
    return this.recentRooms.get(roomId)?.view?.question?.conversationId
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

/** Keeps the previous objects of equal entries. Only replies that are still being written arrive as new objects. */
function sameEntries(previous: RoomEntry[], fresh: RoomEntry[]): RoomEntry[] {
  const merged = fresh.map((entry, index) => {
    const before = previous[index]
    return before && before !== entry && structuralEqual(before, entry) ? before : entry
  })
  return sameList(previous, merged)
}

// Rooms are asked for again and again, with all that was ever said in them. What is the same keeps its object, so that
// only what changed is drawn.
import type { TarnbotRoom } from '../adapter/records'
import { sameItems } from '../sameItems'
import { structuralEqual } from '../structuralEqual'
import type { RoomView } from './rooms'

const MOST_VIEWS = 4

export class HeldRooms {
  private rooms: TarnbotRoom[] = []
  private readonly views = new Map<string, RoomView>()

  list(fresh: TarnbotRoom[]): TarnbotRoom[] {
    this.rooms = sameItems(this.rooms, fresh)
    return this.rooms
  }

  view(fresh: RoomView): RoomView {
    const held = this.views.get(fresh.id)
    const merged = held ? { ...fresh, entries: sameItems(held.entries, fresh.entries) } : fresh
    const view = held && structuralEqual(held, merged) ? held : merged
    this.views.delete(fresh.id)
    this.views.set(fresh.id, view)
    const [oldest] = this.views.keys()
    if (this.views.size > MOST_VIEWS && oldest !== undefined) this.views.delete(oldest)
    return view
  }
}

// The rooms that were looked into last, so that they open at once, and without the computer too.

import { keptRoom, keptRoomMember } from '@/features/roster/roomsStore'
import type { RoomMember, TarnbotRoom } from '@/tarn/adapter/records'
import type { Remembered } from '@/tarn/computerMemory'
import { fileEntry } from '@/tarn/files/shapes'
import { flag, id, list, number, or, record, type Shape, text } from '@/tarn/shapes/shapes'
import type { RoomEntry, RoomView } from '@/tarn/tarnbots/rooms'

const KEPT_AS = 'tarnbot room views'
const MOST_ROOMS = 4
const MOST_LINES = 30
/** Of all lines of a room: the phone's store has to take them in one piece. */
const MOST_CHARACTERS = 40_000

type Kept = TarnbotRoom & Pick<RoomView, 'projectId' | 'entries'>

const entry: Shape<RoomEntry> = record({
  id,
  text: or(text, ''),
  at: or(number, 0),
  member: or<RoomMember | null>(keptRoomMember, null),
  own: or(flag, false),
  streaming: or(flag, false),
  files: or(list(fileEntry), []),
})
const kept: Shape<Kept[]> = list(
  record({ ...keptRoom, projectId: or(text, ''), entries: or(list(entry), []) }),
)

/** What can be said of a room while nobody tells what its members do. */
export const atRest = (room: TarnbotRoom & Partial<Kept>): RoomView => ({
  projectId: '',
  entries: [],
  ...room,
  working: false,
  waiting: false,
  deliveries: [],
  held: [],
})

export function readKeptView(memory: Pick<Remembered, 'read'>, roomId: string): RoomView | null {
  const room = memory.read(KEPT_AS, kept)?.find(each => each.id === roomId)
  return room ? atRest(room) : null
}

export function keepView(memory: Pick<Remembered, 'read' | 'keep'>, view: RoomView): void {
  const { deliveries: _, held: __, question: ___, ...room } = view
  const others = memory.read(KEPT_AS, kept)?.filter(({ id: other }) => other !== view.id) ?? []
  const entries = lastLines(view.entries)
  memory.keep(KEPT_AS, [{ ...room, entries }, ...others].slice(0, MOST_ROOMS))
}

function lastLines(entries: readonly RoomEntry[]): RoomEntry[] {
  const last = entries.filter(({ streaming }) => !streaming).slice(-MOST_LINES)
  let room = MOST_CHARACTERS
  const from = last.findLastIndex(({ text: said }) => {
    room -= said.length
    return room < 0
  })
  return last.slice(from + 1)
}

// Stores the rooms that were opened last, so that they open at once, even while the computer is offline.

import { storedRoomFieldValidators, storedRoomMemberShape } from '@/features/roster/roomsStore'
import type { RoomMember, TarnbotRoom } from '@/tarn/adapter/workspaceCatalog'
import { fileEntryShape } from '@/tarn/files/fileShapes'
import type { ComputerStore } from '@/tarn/perComputerStorage'
import { flag, id, list, number, or, record, type ShapeValidator, text } from '@/tarn/shapes/shapes'
import type { RoomEntry, RoomView } from '@/tarn/tarnbots/chatRoomData'

const STORE_NAME = 'tarnbot room views'
const MAX_ROOMS = 4
const MAX_MESSAGES = 30
/** Limit for all messages of a room together, because the phone stores them as one value. */
const MAX_CHARS = 40_000

type StoredRoomView = TarnbotRoom & Pick<RoomView, 'projectId' | 'entries'>

const entryShape: ShapeValidator<RoomEntry> = record({
  id,
  text: or(text, ''),
  at: or(number, 0),
  member: or<RoomMember | null>(storedRoomMemberShape, null),
  own: or(flag, false),
  streaming: or(flag, false),
  files: or(list(fileEntryShape), []),
})
const storedViewsShape: ShapeValidator<StoredRoomView[]> = list(
  record({ ...storedRoomFieldValidators, projectId: or(text, ''), entries: or(list(entryShape), []) }),
)

/** Returns the view of a room in which no member is working. Used while it's unknown what the members are doing. */
export const createIdleRoomView = (room: TarnbotRoom & Partial<StoredRoomView>): RoomView => ({
  projectId: '',
  entries: [],
  ...room,
  working: false,
  waiting: false,
  deliveries: [],
  held: [],
})

export function readStoredRoomView(
  computerStore: Pick<ComputerStore, 'read'>,
  roomId: string,
): RoomView | null {
  const room = computerStore.read(STORE_NAME, storedViewsShape)?.find(each => each.id === roomId)
  return room ? createIdleRoomView(room) : null
}

export function storeRoomViewOnPhone(
  computerStore: Pick<ComputerStore, 'read' | 'write'>,
  view: RoomView,
): void {
  const { deliveries: _, held: __, question: ___, ...room } = view
  const otherViews =
    computerStore.read(STORE_NAME, storedViewsShape)?.filter(({ id: other }) => other !== view.id) ?? []
  const entries = entriesToStore(view.entries)
  computerStore.write(STORE_NAME, [{ ...room, entries }, ...otherViews].slice(0, MAX_ROOMS))
}

/** Returns the newest complete entries that are within the limits. */
function entriesToStore(entries: readonly RoomEntry[]): RoomEntry[] {
  const newestEntries = entries.filter(({ streaming }) => !streaming).slice(-MAX_MESSAGES)
  let charsLeft = MAX_CHARS
  const lastOmittedIndex = newestEntries.findLastIndex(({ text: entryText }) => {
    charsLeft -= entryText.length
    return charsLeft < 0
  })
  return newestEntries.slice(lastOmittedIndex + 1)
}

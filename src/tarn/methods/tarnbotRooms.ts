// What screens can ask of the rooms in which Tarnbots talk. They live on the computer: all that stays here are the files
// of messages that are being sent, and the last answers, so that what is the same keeps its object.
import { t } from '@/i18n'
import { expectAsSeen, expectNothingSaid, JUST_BEFORE } from '../adapter/asSeen'
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import type { SeenChat, TarnbotRoom } from '../adapter/records'
import { afterStops, stopKey, stopsOf } from '../adapter/stops'
import { uploadAll, type WireAttachment } from '../adapter/uploads'
import { inTime } from '../clock'
import { buildConversation } from '../conversation/buildConversation'
import { type AskOptions, type Done, done, doneIf } from '../link/ask'
import { ifUnsupported, TarnRpcError, tooLate, UNSUPPORTED } from '../link/failures'
import type { Thread, UploadedRef } from '../live/records'
import { id, list, record } from '../shapes/shapes'
import { cancelRoom, stopRooms } from '../stopping/stopEverything'
import { stateOf } from '../tarnbots/moduleState'
import {
  desktopRoomInShort,
  phoneRoom,
  phoneRoomView,
  type RoomDelivery,
  type RoomQuestion,
  type RoomView,
} from '../tarnbots/rooms'
import { headOf } from '../tools/payload'

/** Without it, rooms take text only. */
export const ROOM_ATTACHMENTS_CAPABILITY = 'tarnbotRoom.attachments'

const LONGEST_NAME = 100
const MOST_UPLOADS = 8
/** So long the view of a room waits for a question that it can show from the start. */
const QUESTION_MS = 400

interface InRoom {
  roomId: string
}

interface NewRoom {
  /** Blank for the names of its members. */
  name: string
  /** The first one leads. */
  memberIds: string[]
  section?: string
  /** "lead", also when left out, "everyone" or "mentions". */
  responder?: string
}

interface RoomChanges extends InRoom {
  memberIds: string[]
  /** As they were shown: the computer refuses when others are in the room now. */
  expectedMemberIds: string[]
}

export interface RoomMessage extends InRoom {
  /** It already names who was picked: see `addressedText`. */
  text?: string
  /** Members who were picked to answer. */
  picked?: string[]
  attachments?: readonly WireAttachment[]
}

export const tarnbotRoomsModule = {
  methods: {
    /** What is the same as in the last answer is the same object, as in "tarnbot.room". */
    async 'tarnbot.rooms'(computer: Computer): Promise<{ rooms: TarnbotRoom[] }> {
      // Older computers have none.
      return { rooms: stateOf(computer).rooms.list(await roomsOf(computer).catch(ifUnsupported([]))) }
    },

    async 'tarnbot.room'(computer: Computer, { roomId }: InRoom): Promise<RoomView> {
      const { rooms } = stateOf(computer)
      const view = phoneRoomView(await roomOf(computer, roomId))
      const question = await questionIn(computer, view.deliveries)
      return rooms.view({ ...view, question })
    },

    /** The same command id makes the same room. */
    async 'tarnbot.room.create'(
      computer: Computer,
      { name, memberIds = [], section = '', responder = 'lead' }: NewRoom,
      requestId: string,
    ): Promise<{ roomId: string }> {
      const filedUnder = section.trim()
      const wanted = {
        requestId,
        name: name.trim() || (await namesOf(computer, memberIds)),
        memberProjectIds: memberIds,
        ...(filedUnder && { section: filedUnder }),
        responder,
      }
      try {
        return { roomId: (await computer.make('tarnbotRoom.create', wanted, record({ id }))).id }
      } catch (failure) {
        // One of them may be gone: the next list asks for them anew.
        stateOf(computer).agents.changed()
        throw failure
      }
    },

    /** Who answers there stays as it is by now. */
    async 'tarnbot.room.update'(
      computer: Computer,
      { roomId, memberIds, expectedMemberIds }: RoomChanges,
    ): Promise<Done> {
      const responder = (await inShort(computer, roomId, JUST_BEFORE))?.responder
      const wanted = {
        roomId,
        memberProjectIds: memberIds,
        expectedMemberProjectIds: expectedMemberIds,
        responder,
      }
      return computer.replace(
        'tarnbotRoom.update',
        wanted,
        done,
        async now => doneIf(sameIds((await inShort(computer, roomId, now))?.members ?? [], memberIds)),
        async now => expectAsSeen(responder, (await inShort(computer, roomId, now))?.responder),
      )
    },

    /** The same command id says it only once, and uploads its files only once. */
    async 'tarnbot.room.send'(
      computer: Computer,
      { roomId, text = '', picked = [], attachments = [] }: RoomMessage,
      requestId: string,
    ): Promise<Done> {
      const files = attachments.length > 0 ? await uploaded(computer, roomId, attachments, requestId) : []
      const message = {
        roomId,
        requestId,
        text: text.trim(),
        ...(picked.length > 0 && { picked }),
        ...(files.length > 0 && { attachments: files }),
      }
      await afterStops(computer, { isDraftRestored: true })
      return computer.make('tarnbotRoom.send', message, done)
    },

    /** Lets one answer whose answer is held back. */
    async 'tarnbot.room.resumeMember'(
      computer: Computer,
      { roomId, memberProjectId }: InRoom & { memberProjectId: string },
    ) {
      await afterStops(computer)
      return computer.set('tarnbotRoom.resumeMember', { roomId, memberProjectId }, done, async () => {
        const { held } = phoneRoomView(await roomOf(computer, roomId))
        return doneIf(!held.some(({ id }) => id === memberProjectId))
      })
    },
    /** Resolves once the computer has confirmed it, however long that takes. */
    'tarnbot.room.cancel': (
      computer: Computer,
      { roomId, pressedAt = computer.phone.clock.now() }: InRoom & { pressedAt?: number },
    ) =>
      stopsOf(computer).press(stopKey('room', roomId), pressedAt, ({ isLate }) =>
        isLate ? stopRooms(computer, pressedAt, roomId) : cancelRoom(computer, roomId),
      ),
    'tarnbot.room.delete': (computer: Computer, { roomId, seen }: InRoom & { seen: SeenChat }) =>
      computer.replace(
        'tarnbotRoom.delete',
        { roomId },
        done,
        async now => doneIf(!(await inShort(computer, roomId, now))),
        async now => expectNothingSaid(seen, await inShort(computer, roomId, now)),
      ),
  },
} satisfies FeatureModule

const roomOf = (computer: Computer, roomId: string) =>
  computer.ask('tarnbotRoom.get', { roomId }, stateOf(computer).rooms.shapeOf(roomId))

async function roomsOf(computer: Computer, options?: AskOptions): Promise<TarnbotRoom[]> {
  return (await computer.ask('tarnbotRoom.list', {}, list(desktopRoomInShort), options)).map(phoneRoom)
}

const inShort = async (computer: Computer, roomId: string, options: AskOptions) =>
  (await roomsOf(computer, options)).find(({ id }) => id === roomId)

const sameIds = (members: readonly { id: string }[], ids: readonly string[] = []) =>
  members.length === ids.length && members.every(({ id }) => ids.includes(id))

async function namesOf(computer: Computer, memberIds: readonly string[]): Promise<string> {
  const summaries = await stateOf(computer).agents.summaries()
  const names = memberIds.flatMap(
    memberId => summaries.find(({ projectId }) => projectId === memberId)?.coordinatorName || [],
  )
  return headOf(names.join(', '), LONGEST_NAME)
}

// ---- Questions

/**
 * Who waits for an answer comes first: whoever works can still be answered later. Undefined while it isn't known whether
 * somebody asks.
 */
async function questionIn(
  computer: Computer,
  deliveries: readonly RoomDelivery[],
): Promise<RoomQuestion | null | undefined> {
  let isKnown = true
  const inState = (wanted: string) => deliveries.filter(({ state, threadId }) => state === wanted && threadId)
  for (const { threadId } of [...inState('waiting'), ...inState('running')]) {
    const thread = await threadSoon(computer, threadId)
    const prompt = thread && buildConversation(thread, computer.phone.clock.now()).question
    if (prompt) return { conversationId: threadId, prompt }
    isKnown &&= thread !== undefined
  }
  return isKnown ? null : undefined
}

/** What the members said doesn't wait for a thread that comes slowly: the next view has its question. */
function threadSoon(
  { live, phone }: Computer,
  threadId: string,
): Promise<Thread | null | undefined> | Thread {
  return (
    live.cached(threadId) ??
    inTime(phone.clock, QUESTION_MS, live.thread(threadId), tooLate).catch(() => undefined)
  )
}

// ---- Files

const roomProject = record({ room: record({ projectId: id }) })

/** An attempt that is made again waits for the uploads of the first one, or takes what they brought. */
function uploaded(
  computer: Computer,
  roomId: string,
  attachments: readonly WireAttachment[],
  requestId: string,
): Promise<UploadedRef[]> {
  if (!computer.link.hasCapability(ROOM_ATTACHMENTS_CAPABILITY)) {
    const advice = t(
      'Pictures and files in group chats need a newer Tarn on the computer. Update Tarn on the computer, or send text only.',
    )
    return Promise.reject(new TarnRpcError(advice, UNSUPPORTED))
  }
  const { roomUploads } = stateOf(computer)
  const earlier = roomUploads.get(requestId)
  if (earlier) return earlier
  const uploads = computer
    .ask('tarnbotRoom.get', { roomId }, roomProject)
    .then(({ room }) => uploadAll(computer, room.projectId, attachments))
  roomUploads.set(requestId, uploads)
  uploads.catch(() => {
    if (roomUploads.get(requestId) === uploads) roomUploads.delete(requestId)
  })
  const [oldest] = roomUploads.keys()
  if (roomUploads.size > MOST_UPLOADS && oldest !== undefined) roomUploads.delete(oldest)
  return uploads
}

// What screens can ask of the rooms in which Tarnbots talk. They live on the computer: all that stays here are the files
// of messages that are being sent, and the last answers, so that what is the same keeps its object.
import { t } from '@/i18n'
import type { Computer } from '../adapter/computer'
import { expectNoNewMessages, expectUnchanged, SEND_PROMPTLY } from '../adapter/expectUnchanged'
import type { FeatureModule } from '../adapter/featureModule'
import { pendingStopRequestsOf, stopRequestKey, waitForStops } from '../adapter/pendingStops'
import type { TarnbotRoom, WithLastMessageTime } from '../adapter/records'
import { type AttachmentToUpload, uploadAll } from '../adapter/uploads'
import { withTimeout } from '../clock'
import { buildConversation } from '../conversation/buildConversation'
import { done, doneIf, type EmptyResponse, type RequestOptionsWithTimeout } from '../link/checkedLink'
import { fallbackIfUnsupported, TarnRpcError, timeoutError, UNSUPPORTED } from '../link/failures'
import type { Thread, UploadedRef } from '../live/records'
import { id, list, record } from '../shapes/shapes'
import { stopRoomTurn, stopRoomTurns } from '../stopping/stopEverything'
import { stateOf } from '../tarnbots/tarnbotModuleState'
import {
  desktopRoomSummaryShape,
  type PendingRoomQuestion,
  phoneRoom,
  phoneRoomView,
  type RoomDelivery,
  type RoomView,
} from '../tarnbots/tarnbotRooms'
import { firstChars } from '../tools/payloadValues'

/** Without it, rooms take text only. */
export const ROOM_ATTACHMENTS_CAPABILITY = 'tarnbotRoom.attachments'

const MAX_NAME_CHARS = 100
const MAX_CACHED_UPLOADS = 8
/** So long the view of a room waits for a question that it can show from the start. */
const MAX_QUESTION_WAIT_MS = 400

interface RoomParams {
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

interface RoomChanges extends RoomParams {
  memberIds: string[]
  /** As they were shown: the computer refuses when others are in the room now. */
  expectedMemberIds: string[]
}

export interface RoomMessage extends RoomParams {
  /** It already names who was picked: see `addressedText`. */
  text?: string
  /** Members who were picked to answer. */
  picked?: string[]
  attachments?: readonly AttachmentToUpload[]
}

export const tarnbotRoomsModule = {
  methods: {
    /** What is the same as in the last answer is the same object, as in "tarnbot.room". */
    async 'tarnbot.rooms'(computer: Computer): Promise<{ rooms: TarnbotRoom[] }> {
      // Older computers have none.
      return {
        rooms: stateOf(computer).rooms.reuseUnchangedRooms(
          await fetchRooms(computer).catch(fallbackIfUnsupported([])),
        ),
      }
    },

    async 'tarnbot.room'(computer: Computer, { roomId }: RoomParams): Promise<RoomView> {
      const { rooms } = stateOf(computer)
      const view = phoneRoomView(await fetchRoom(computer, roomId))
      const question = await findQuestion(computer, view.deliveries)
      return rooms.reuseUnchangedRoomView({ ...view, question })
    },

    /** The same command id makes the same room. */
    async 'tarnbot.room.create'(
      computer: Computer,
      { name, memberIds = [], section = '', responder = 'lead' }: NewRoom,
      requestId: string,
    ): Promise<{ roomId: string }> {
      const trimmedSection = section.trim()
      const payload = {
        requestId,
        name: name.trim() || (await joinMemberNames(computer, memberIds)),
        memberProjectIds: memberIds,
        ...(trimmedSection && { section: trimmedSection }),
        responder,
      }
      try {
        return { roomId: (await computer.sendWithRetry('tarnbotRoom.create', payload, record({ id }))).id }
      } catch (failure) {
        // One of them may be gone: the next list asks for them anew.
        stateOf(computer).agents.invalidateCache()
        throw failure
      }
    },

    /** Who answers there stays as it is by now. */
    async 'tarnbot.room.update'(
      computer: Computer,
      { roomId, memberIds, expectedMemberIds }: RoomChanges,
    ): Promise<EmptyResponse> {
      const responder = (await fetchRoomSummary(computer, roomId, SEND_PROMPTLY))?.responder
      const payload = {
        roomId,
        memberProjectIds: memberIds,
        expectedMemberProjectIds: expectedMemberIds,
        responder,
      }
      return computer.sendIfUnchanged(
        'tarnbotRoom.update',
        payload,
        done,
        async options =>
          doneIf(
            hasExactMembers((await fetchRoomSummary(computer, roomId, options))?.members ?? [], memberIds),
          ),
        async options =>
          expectUnchanged(responder, (await fetchRoomSummary(computer, roomId, options))?.responder),
      )
    },

    /** The same command id says it only once, and uploads its files only once. */
    async 'tarnbot.room.send'(
      computer: Computer,
      { roomId, text = '', picked = [], attachments = [] }: RoomMessage,
      requestId: string,
    ): Promise<EmptyResponse> {
      const files =
        attachments.length > 0 ? await uploadFilesOnce(computer, roomId, attachments, requestId) : []
      const message = {
        roomId,
        requestId,
        text: text.trim(),
        ...(picked.length > 0 && { picked }),
        ...(files.length > 0 && { attachments: files }),
      }
      await waitForStops(computer, { isDraftRestored: true })
      return computer.sendWithRetry('tarnbotRoom.send', message, done)
    },

    /** Lets one answer whose answer is held back. */
    async 'tarnbot.room.resumeMember'(
      computer: Computer,
      { roomId, memberProjectId }: RoomParams & { memberProjectId: string },
    ) {
      await waitForStops(computer)
      return computer.sendOnce('tarnbotRoom.resumeMember', { roomId, memberProjectId }, done, async () => {
        const { held } = phoneRoomView(await fetchRoom(computer, roomId))
        return doneIf(!held.some(({ id }) => id === memberProjectId))
      })
    },
    /** Resolves once the computer has confirmed it, however long that takes. */
    'tarnbot.room.cancel': (
      computer: Computer,
      { roomId, pressedAt = computer.phone.clock.now() }: RoomParams & { pressedAt?: number },
    ) =>
      pendingStopRequestsOf(computer).requestStop(stopRequestKey('room', roomId), pressedAt, ({ isLate }) =>
        isLate ? stopRoomTurns(computer, pressedAt, roomId) : stopRoomTurn(computer, roomId),
      ),
    'tarnbot.room.delete': (
      computer: Computer,
      { roomId, seen }: RoomParams & { seen: WithLastMessageTime },
    ) =>
      computer.sendIfUnchanged(
        'tarnbotRoom.delete',
        { roomId },
        done,
        async options => doneIf(!(await fetchRoomSummary(computer, roomId, options))),
        async options => expectNoNewMessages(seen, await fetchRoomSummary(computer, roomId, options)),
      ),
  },
} satisfies FeatureModule

const fetchRoom = (computer: Computer, roomId: string) =>
  computer.query('tarnbotRoom.get', { roomId }, stateOf(computer).rooms.roomDetailShape(roomId))

async function fetchRooms(computer: Computer, options?: RequestOptionsWithTimeout): Promise<TarnbotRoom[]> {
  return (await computer.query('tarnbotRoom.list', {}, list(desktopRoomSummaryShape), options)).map(phoneRoom)
}

const fetchRoomSummary = async (computer: Computer, roomId: string, options: RequestOptionsWithTimeout) =>
  (await fetchRooms(computer, options)).find(({ id }) => id === roomId)

const hasExactMembers = (members: readonly { id: string }[], ids: readonly string[] = []) =>
  members.length === ids.length && members.every(({ id }) => ids.includes(id))

async function joinMemberNames(computer: Computer, memberIds: readonly string[]): Promise<string> {
  const summaries = await stateOf(computer).agents.getTarnbotSummaries()
  const names = memberIds.flatMap(
    memberId => summaries.find(({ projectId }) => projectId === memberId)?.coordinatorName || [],
  )
  return firstChars(names.join(', '), MAX_NAME_CHARS)
}

// ---- Questions

/**
 * Who waits for an answer comes first: whoever works can still be answered later. Undefined while it isn't known whether
 * somebody asks.
 */
async function findQuestion(
  computer: Computer,
  deliveries: readonly RoomDelivery[],
): Promise<PendingRoomQuestion | null | undefined> {
  let isKnown = true
  const deliveriesIn = (wantedState: string) =>
    deliveries.filter(({ state, threadId }) => state === wantedState && threadId)
  for (const { threadId } of [...deliveriesIn('waiting'), ...deliveriesIn('running')]) {
    const thread = await getThreadQuickly(computer, threadId)
    const prompt = thread && buildConversation(thread, computer.phone.clock.now()).question
    if (prompt) return { conversationId: threadId, prompt }
    isKnown &&= thread !== undefined
  }
  return isKnown ? null : undefined
}

/** What the members said doesn't wait for a thread that comes slowly: the next view has its question. */
function getThreadQuickly(
  { live, phone }: Computer,
  threadId: string,
): Promise<Thread | null | undefined> | Thread {
  return (
    live.cached(threadId) ??
    withTimeout(phone.clock, MAX_QUESTION_WAIT_MS, live.thread(threadId), timeoutError).catch(() => undefined)
  )
}

// ---- Files

const roomProjectResponse = record({ room: record({ projectId: id }) })

/** An attempt that is made again waits for the uploads of the first one, or takes what they brought. */
function uploadFilesOnce(
  computer: Computer,
  roomId: string,
  attachments: readonly AttachmentToUpload[],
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
    .query('tarnbotRoom.get', { roomId }, roomProjectResponse)
    .then(({ room }) => uploadAll(computer, room.projectId, attachments))
  roomUploads.set(requestId, uploads)
  uploads.catch(() => {
    if (roomUploads.get(requestId) === uploads) roomUploads.delete(requestId)
  })
  const [oldest] = roomUploads.keys()
  if (roomUploads.size > MAX_CACHED_UPLOADS && oldest !== undefined) roomUploads.delete(oldest)
  return uploads
}

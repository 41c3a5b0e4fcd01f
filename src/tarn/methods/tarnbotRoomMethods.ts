// Methods for rooms: group chats of the user with several Tarnbots. The computer stores the rooms and their messages.
import { t } from '@/i18n'
import { type AttachmentToUpload, uploadAll } from '../adapter/attachmentUploads'
import type { ComputerClient } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { computerNow } from '../adapter/computerNow'
import { expectNoNewMessages, expectUnchanged, SEND_PROMPTLY } from '../adapter/expectUnchanged'
import { checkRequestOutcomeWithRetry } from '../adapter/lostResponses'
import { pendingStopRequestsOf, stopRequestKey, waitForStops } from '../adapter/pendingStops'
import type { TarnbotRoom, WithLastMessageTime } from '../adapter/workspaceCatalog'
import { withTimeout } from '../clock'
import { buildConversation } from '../conversation/buildConversation'
import {
  returnFallbackIfRequestUnsupported,
  TarnRpcError,
  timeoutError,
  UNSUPPORTED,
} from '../link/requestErrors'
import { done, doneIf, type EmptyResponse, type RequestOptionsWithTimeout } from '../link/validatedRequests'
import type { Thread, UploadedRef } from '../live/projectAndThreadRecords'
import { id, list, record } from '../shapes/shapes'
import { wasEmergencyStoppedSince } from '../stopping/lastEmergencyStopAt'
import { stopRoomTurn, stopRoomTurns } from '../stopping/stopEverything'
import {
  type PendingRoomQuestion,
  phoneRoom,
  phoneRoomView,
  type RoomDelivery,
  type RoomView,
  receivedRoomSummaryShape,
} from '../tarnbots/chatRoomData'
import { roomErrorCode } from '../tarnbots/roomErrors'
import { stateOf } from '../tarnbots/tarnbotStateByComputer'
import { firstChars } from '../tools/payloadValues'

/** Computers without this capability accept only text in rooms. */
export const ROOM_ATTACHMENTS_CAPABILITY = 'tarnbotRoom.attachments'

const MAX_NAME_CHARS = 100
const MAX_CACHED_UPLOADS = 8
/** How long to wait for the threads of working members, to find out whether a member has a question. */
const MAX_QUESTION_WAIT_MS = 400

interface RoomParams {
  roomId: string
}

interface NewRoom {
  /** If blank, the room is named after its members. */
  name: string
  /** The first member is the lead of the room. */
  memberIds: string[]
  section?: string
  /** "lead" (the default), "everyone" or "mentions". */
  responder?: string
}

interface RoomChanges extends RoomParams {
  memberIds: string[]
  /** The members as the user saw them. The computer refuses the change if the room has other members now. */
  expectedMemberIds: string[]
}

export interface NewRoomMessage extends RoomParams {
  /** Already mentions the picked members, see `addressedText`. */
  text?: string
  /** Members that the user picked to answer. */
  picked?: string[]
  attachments?: readonly AttachmentToUpload[]
  /** Returns false if the user has taken the message back. */
  isWanted?: () => boolean
}

export const tarnbotRoomsModule = {
  methods: {
    /** Unchanged rooms are returned as the same objects as last time. */
    async 'tarnbot.rooms'(computer: ComputerClient): Promise<{ rooms: TarnbotRoom[] }> {
      // Older computers don't have rooms.
      return {
        rooms: stateOf(computer).rooms.reuseUnchangedRooms(
          await fetchRooms(computer).catch(returnFallbackIfRequestUnsupported([])),
        ),
      }
    },

    async 'tarnbot.room'(computer: ComputerClient, { roomId }: RoomParams): Promise<RoomView> {
      const { rooms } = stateOf(computer)
      const view = phoneRoomView(await fetchRoom(computer, roomId))
      const question = await findQuestion(computer, view.deliveries, rooms.shownAskerThreadId(roomId))
      return rooms.reuseUnchangedRoomView({ ...view, question })
    },

    /** The same command id always creates the same room, so a retry can't create a second one. */
    async 'tarnbot.room.create'(
      computer: ComputerClient,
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
        // One of the members may have been deleted, so the list of Tarnbots must be loaded again.
        stateOf(computer).agents.invalidateCache()
        throw failure
      }
    },

    /** Changes only the members. The setting for who answers is sent back as the computer has it. */
    async 'tarnbot.room.update'(
      computer: ComputerClient,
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

    /**
     * Sends a message to a room. If the call is repeated with the same command id, the message isn't sent twice, and
     * its files aren't uploaded again.
     */
    async 'tarnbot.room.send'(
      computer: ComputerClient,
      { roomId, text = '', picked = [], attachments = [], isWanted = () => true }: NewRoomMessage,
      requestId: string,
    ): Promise<EmptyResponse> {
      const requestedAt = computer.phone.clock.now()
      const files =
        attachments.length > 0 ? await uploadFilesOnce(computer, roomId, attachments, requestId) : []
      const message = {
        roomId,
        requestId,
        text: text.trim(),
        ...(picked.length > 0 && { picked }),
        ...(files.length > 0 && { attachments: files }),
      }
      await waitForStops(computer, { requestedAt, isDraftRestored: true })
      // After an emergency stop, don't say that the message wasn't sent, because an earlier attempt may have arrived.
      // The caller finds out before it sends the message again.
      const isNotStopped = () => !wasEmergencyStoppedSince(requestedAt, computer.phone.clock.now())
      const options = { isWanted: () => isNotStopped() && isWanted() }
      try {
        return await computer.sendWithRetry('tarnbotRoom.send', message, done, options)
      } catch (failure) {
        if (roomErrorCode(failure) !== 'message_conflict') throw failure
        // The computer already has a message with this id, probably from an attempt whose response was lost.
        const arrived = await checkRequestOutcomeWithRetry(computer.phone.clock, async () => {
          const { lines } = (await fetchRoom(computer, roomId)).room
          return doneIf(lines.some(line => !line.senderId && line.text === message.text))
        })
        if (!arrived) throw failure
        return arrived
      }
    },

    /** Allows a member to answer if the computer has held back that member's answer. */
    async 'tarnbot.room.resumeMember'(
      computer: ComputerClient,
      { roomId, memberProjectId }: RoomParams & { memberProjectId: string },
    ) {
      const isWanted = await waitForStops(computer)
      const checkOutcome = async () => {
        const { held } = phoneRoomView(await fetchRoom(computer, roomId))
        return doneIf(!held.some(({ id }) => id === memberProjectId))
      }
      const payload = { roomId, memberProjectId }
      return computer.sendOnce('tarnbotRoom.resumeMember', payload, done, checkOutcome, { isWanted })
    },
    /** Resolves once the computer has confirmed the stop, however long that takes. */
    'tarnbot.room.cancel': (
      computer: ComputerClient,
      { roomId, pressedAt = computer.phone.clock.now() }: RoomParams & { pressedAt?: number },
    ) =>
      pendingStopRequestsOf(computer).requestStop(stopRequestKey('room', roomId), pressedAt, ({ isLate }) =>
        isLate ? stopRoomTurns(computer, pressedAt, roomId) : stopRoomTurn(computer, roomId),
      ),
    'tarnbot.room.delete': (
      computer: ComputerClient,
      { roomId, seen }: RoomParams & { seen: WithLastMessageTime },
    ) =>
      computer
        .sendIfUnchanged(
          'tarnbotRoom.delete',
          { roomId },
          done,
          async options => doneIf(!(await fetchRoomSummary(computer, roomId, options))),
          async options => expectNoNewMessages(seen, await fetchRoomSummary(computer, roomId, options)),
        )
        .catch((failure): EmptyResponse => {
          // The room was already deleted, for example at the computer.
          if (roomErrorCode(failure) === 'room_not_found') return {}
          throw failure
        }),
  },
} satisfies FeatureModule

const fetchRoom = (computer: ComputerClient, roomId: string) =>
  computer.query('tarnbotRoom.get', { roomId }, stateOf(computer).rooms.roomDetailShape(roomId))

async function fetchRooms(
  computer: ComputerClient,
  options?: RequestOptionsWithTimeout,
): Promise<TarnbotRoom[]> {
  return (await computer.query('tarnbotRoom.list', {}, list(receivedRoomSummaryShape), options)).map(
    phoneRoom,
  )
}

const fetchRoomSummary = async (
  computer: ComputerClient,
  roomId: string,
  options: RequestOptionsWithTimeout,
) => (await fetchRooms(computer, options)).find(({ id }) => id === roomId)

const hasExactMembers = (members: readonly { id: string }[], ids: readonly string[] = []) =>
  members.length === ids.length && members.every(({ id }) => ids.includes(id))

async function joinMemberNames(computer: ComputerClient, memberIds: readonly string[]): Promise<string> {
  const summaries = await stateOf(computer).agents.getTarnbotSummaries()
  const names = memberIds.flatMap(
    memberId => summaries.find(({ projectId }) => projectId === memberId)?.coordinatorName || [],
  )
  return firstChars(names.join(', '), MAX_NAME_CHARS)
}

// ---- Questions

/**
 * Returns a question that a member of the room is asking. Null if nobody asks, undefined if that isn't known yet.
 * Members that wait for an answer are checked first. Among them, the member whose question is already shown comes
 * first, because the user may be typing an answer.
 */
async function findQuestion(
  computer: ComputerClient,
  deliveries: readonly RoomDelivery[],
  shownAskerThreadId: string | undefined,
): Promise<PendingRoomQuestion | null | undefined> {
  let isKnown = true
  const isShown = (threadId: string) => threadId === shownAskerThreadId
  const threadIdsIn = (wantedState: string) => {
    const ids = deliveries.flatMap(({ state, threadId }) =>
      state === wantedState && threadId ? threadId : [],
    )
    return [...ids.filter(isShown), ...ids.filter(id => !isShown(id))]
  }
  // Request all threads at once, so that their waiting times don't add up.
  const requests = [...threadIdsIn('waiting'), ...threadIdsIn('running')].map(
    threadId => [threadId, getThreadQuickly(computer, threadId)] as const,
  )
  for (const [threadId, request] of requests) {
    const thread = await request
    if (thread === undefined && isShown(threadId)) return undefined
    const prompt = thread && buildConversation(thread, computerNow(computer.phone)).question
    if (prompt) return { conversationId: threadId, prompt }
    isKnown &&= thread !== undefined
  }
  return isKnown ? null : undefined
}

/**
 * Returns the up-to-date thread, or undefined if it doesn't arrive quickly. The room's messages are ready and shouldn't
 * wait for it.
 */
function getThreadQuickly(
  { live, phone }: ComputerClient,
  threadId: string,
): Promise<Thread | null | undefined> | Thread {
  const cached = live.cached(threadId)
  if (cached && live.sync.receivesChanges(threadId)) return cached
  // After a reconnection, a question in the cached thread may already have been answered.
  const request = cached ? live.getSyncedFullThread(threadId) : live.thread(threadId)
  return withTimeout(phone.clock, MAX_QUESTION_WAIT_MS, request, timeoutError).catch(() => undefined)
}

// ---- Files

const roomProjectResponse = record({ room: record({ projectId: id }) })

/** Uploads the files of a message. A retry waits for the uploads of the first attempt, or uses their result. */
function uploadFilesOnce(
  computer: ComputerClient,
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

// Requests for rooms, which are group chats with several Tarnbots.
import { isDeepStrictEqual } from 'node:util'
import type { AgentChatRooms, ChatRoom, RoomResponderRule } from '../companions/agentChatRooms.ts'
import type { ProjectAgentRegistry } from '../companions/projectAgentRegistry.ts'
import { RequestDeduplicator } from '../companions/requestDeduplicator.ts'
import type { DesktopStateStorage } from '../desktopStateStorage.ts'
import type { ApiEndpoints } from '../service/endpoints.ts'
import {
  asJsonObjectOrEmpty,
  type JsonObject,
  readListField,
  readOptionalChoiceField,
  readOptionalTextField,
  readTextField,
} from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import type { AttachmentReference } from '../workspace/workspaceTypes.ts'
import type { AttachmentStore } from './attachments.ts'

const RESPONDERS: readonly RoomResponderRule[] = ['lead', 'everyone', 'mentions']
/**
 * Checked only when a room is created, since "tarnbotRoom.update" doesn't take a name. The error
 * text repeats the number.
 */
const MAX_NAME_LENGTH = 100

export function tarnbotRoomEndpoints(
  rooms: AgentChatRooms,
  projectAgents: ProjectAgentRegistry,
  uploads: AttachmentStore,
  storage: DesktopStateStorage,
): ApiEndpoints {
  // Creating and sending each have their own deduplicator with its own storage name, and each
  // wraps the complete handler, including its checks.
  const createDeduplicator = new RequestDeduplicator(
    storage,
    'created-rooms',
    'This request id belongs to another request.',
  )
  const sendDeduplicator = new RequestDeduplicator(storage, 'sent-into-rooms', 'tarnbot.message_conflict')
  // Wraps each list entry in an object so that readTextField can check it like any other field.
  const readIds = (payload: JsonObject, name: string) =>
    readListField(payload, name).map(id => readTextField({ id }, 'id'))

  // Builds what phones see of a room. Names, icons and colors aren't taken from the room but
  // looked up for each response, so a change to a Tarnbot shows up in its existing rooms.
  const roomResponse = (room: ChatRoom) => {
    const { id, name, section, responder, createdAt, lines, held } = room
    // The first member stands in as the project of the room. A room without members uses its own
    // id, so `projectId` is always set.
    return {
      id,
      name,
      ...(section && { section }),
      responder,
      createdAt,
      lines,
      projectId: room.members[0]?.id ?? id,
      members: room.members.map(member => {
        // A member whose Tarnbot can't be found stays in the list, with an empty name and neither
        // icon nor color.
        const agent = projectAgents.find(member.id)
        return {
          ...member,
          name: agent?.coordinatorName ?? '',
          icon: agent?.coordinatorIcon ?? null,
          color: agent?.coordinatorColor ?? null,
        }
      }),
      deliveries: room.deliveries.map(delivery => ({
        memberId: delivery.memberId,
        state: delivery.state,
        waiting: rooms.isWaitingForUser(room, delivery),
        ...(delivery.error && { error: delivery.error }),
      })),
      held: held.map(({ memberId }) => memberId),
    }
  }

  return {
    requests: {
      'tarnbotRoom.list': () => rooms.allRooms.map(roomResponse),
      'tarnbotRoom.get'(payload) {
        const room = rooms.getRoom(readTextField(payload, 'roomId'))
        // Replies that are still being written aren't part of the room's own fields, so they are
        // sent next to it.
        return { room: roomResponse(room), replies: rooms.streamingReplies(room) }
      },
      'tarnbotRoom.create': payload =>
        createDeduplicator.runOnce('create', payload, () => {
          // A section of only spaces becomes an empty string here and is then left out of the new
          // room's fields.
          const section = readOptionalTextField(payload, 'section')?.trim()
          const name = readTextField(payload, 'name').trim()
          if (name.length > MAX_NAME_LENGTH)
            throw new RequestError('The name of a room has at most 100 characters.')
          const responder = readOptionalChoiceField(payload, 'responder', RESPONDERS) ?? 'lead'
          const fields = { name, ...(section && { section }), responder }
          // Only the id is returned. The other details are available through "tarnbotRoom.get".
          return { id: rooms.createRoom(fields, readIds(payload, 'memberProjectIds')).id }
        }),
      'tarnbotRoom.update'(payload) {
        const roomId = readTextField(payload, 'roomId')
        // A request that only changes the members keeps the current rule for who responds, instead
        // of falling back to "lead" as a new room does.
        const responder =
          readOptionalChoiceField(payload, 'responder', RESPONDERS) ?? rooms.getRoom(roomId).responder
        rooms.update(
          roomId,
          readIds(payload, 'memberProjectIds'),
          readIds(payload, 'expectedMemberProjectIds'),
          responder,
        )
        return {}
      },
      'tarnbotRoom.send': payload =>
        sendDeduplicator.runOnce('send', payload, () => {
          const messageText = readTextField(payload, 'text')
          const files = readListField(payload, 'attachments').map(each => findUpload(uploads, each))
          // Spaces alone don't count as a message, but a file without text does. The text itself
          // is passed on untrimmed.
          if (!messageText.trim() && files.length === 0) throw new RequestError('The message is empty.')
          rooms.sendMessage(readTextField(payload, 'roomId'), messageText, readIds(payload, 'picked'), files)
          return {}
        }),
      'tarnbotRoom.resumeMember'(payload) {
        rooms.resumeHeldReply(readTextField(payload, 'roomId'), readTextField(payload, 'memberProjectId'))
        return {}
      },
      'tarnbotRoom.cancel'(payload) {
        rooms.cancelReplies(readTextField(payload, 'roomId'))
        return {}
      },
      'tarnbotRoom.delete'(payload) {
        rooms.delete(readTextField(payload, 'roomId'))
        return {}
      },
    },
  }
}

/**
 * Finds the uploaded file that a message refers to. Throws if the message changes any of the file's fields, such as its
 * name.
 */
function findUpload(uploads: AttachmentStore, value: unknown): AttachmentReference {
  // The whole object is compared, not just the id. The order of the fields doesn't matter, but an
  // extra, missing or changed field means no match. An unknown file and an altered one therefore
  // lead to the same error.
  const upload = uploads.current.find(each => isDeepStrictEqual(each, asJsonObjectOrEmpty(value)))
  if (!upload)
    throw new RequestError('tarnbot.attachment_unavailable', { code: 'tarnbot.attachment_unavailable' })
  return upload
}

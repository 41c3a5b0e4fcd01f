// Rooms as phones see them and talk in them.
import { isDeepStrictEqual } from 'node:util'
import { DoneOnce } from '../companions/once.ts'
import type { ProjectAgents } from '../companions/projectAgents.ts'
import type { Responder, Room, Rooms } from '../companions/rooms.ts'
import type { Memory } from '../keep.ts'
import type { Area } from '../service/area.ts'
import { type Fields, fieldsOf, list, oneOf, optionalText, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import type { AttachmentRef } from '../workspace/records.ts'
import type { Attachments } from './attachments.ts'

const responders: readonly Responder[] = ['lead', 'everyone', 'mentions']
const LONGEST_NAME = 100

export function tarnbotRoomsArea(
  rooms: Rooms,
  companions: ProjectAgents,
  uploads: Attachments,
  memory: Memory,
): Area {
  const created = new DoneOnce(memory, 'created-rooms', 'This request id belongs to another request.')
  const sent = new DoneOnce(memory, 'sent-into-rooms', 'tarnbot.message_conflict')
  const ids = (payload: Fields, name: string) => list(payload, name).map(id => text({ id }, 'id'))

  const told = (room: Room) => {
    const { id, name, section, responder, createdAt, lines, held } = room
    return {
      id,
      name,
      ...(section && { section }),
      responder,
      createdAt,
      lines,
      projectId: room.members[0]?.id ?? id,
      members: room.members.map(member => {
        const agent = companions.find(member.id)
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
        waiting: rooms.isWaiting(room, delivery),
        ...(delivery.error && { error: delivery.error }),
      })),
      held: held.map(({ memberId }) => memberId),
    }
  }

  return {
    requests: {
      'tarnbotRoom.list': () => rooms.all.map(told),
      'tarnbotRoom.get'(payload) {
        const room = rooms.get(text(payload, 'roomId'))
        return { room: told(room), replies: rooms.replies(room) }
      },
      'tarnbotRoom.create': payload =>
        created.answer('create', payload, () => {
          const section = optionalText(payload, 'section')?.trim()
          const name = text(payload, 'name').trim()
          if (name.length > LONGEST_NAME) throw new Refusal('The name of a room has at most 100 characters.')
          const responder = oneOf(payload, 'responder', responders) ?? 'lead'
          const fields = { name, ...(section && { section }), responder }
          return { id: rooms.create(fields, ids(payload, 'memberProjectIds')).id }
        }),
      'tarnbotRoom.update'(payload) {
        const roomId = text(payload, 'roomId')
        const responder = oneOf(payload, 'responder', responders) ?? rooms.get(roomId).responder
        rooms.update(
          roomId,
          ids(payload, 'memberProjectIds'),
          ids(payload, 'expectedMemberProjectIds'),
          responder,
        )
        return {}
      },
      'tarnbotRoom.send': payload =>
        sent.answer('send', payload, () => {
          const words = text(payload, 'text')
          const files = list(payload, 'attachments').map(each => fileOf(uploads, each))
          if (!words.trim() && files.length === 0) throw new Refusal('The message is empty.')
          rooms.send(text(payload, 'roomId'), words, ids(payload, 'picked'), files)
          return {}
        }),
      'tarnbotRoom.resumeMember'(payload) {
        rooms.resume(text(payload, 'roomId'), text(payload, 'memberProjectId'))
        return {}
      },
      'tarnbotRoom.cancel'(payload) {
        rooms.cancel(text(payload, 'roomId'))
        return {}
      },
      'tarnbotRoom.delete'(payload) {
        rooms.remove(text(payload, 'roomId'))
        return {}
      },
    },
  }
}

/** As it was taken. */
function fileOf(uploads: Attachments, value: unknown): AttachmentRef {
  const known = uploads.now.find(each => isDeepStrictEqual(each, fieldsOf(value)))
  if (!known) throw new Refusal('tarnbot.attachment_unavailable', { code: 'tarnbot.attachment_unavailable' })
  return known
}

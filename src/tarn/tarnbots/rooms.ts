// Rooms, in which Tarnbots talk with each other and the user: the computer's records, and what the phone shows of them.
import type { RoomMember, TarnbotRoom } from '../adapter/records'
import type { FileEntry, QuestionPrompt } from '../conversation/types'
import { personText } from '../conversation/userText'
import { attachmentFiles } from '../files/attachments'
import { uploadedRef } from '../live/shapes'
import {
  flag,
  id,
  list,
  nullable,
  ODD,
  optional,
  or,
  record,
  type Shape,
  type Shaped,
  text,
} from '../shapes/shapes'
import { timeOf } from '../tools/payload'
import { faceOfMember } from './faces'

// ---- As the computer tells them

const member = record({
  /** Its project. */
  id,
  name: or(text, ''),
  icon: nullable(text),
  color: nullable(text),
  /** It no longer belongs to the room, but said something there. */
  hidden: or(flag, false),
  /** Its own thread for this room. */
  threadId: or(text, ''),
})

const line = record({
  id,
  /** Absent for the user's own. */
  senderId: nullable(text),
  text: or(text, ''),
  attachments: optional(list(uploadedRef)),
  createdAt: or(text, ''),
})

/** Lists show the last one only, and are asked for every few seconds. */
const lastLine: Shape<Shaped<typeof line>[]> = value => {
  const last = Array.isArray(value) ? line(value.at(-1)) : ODD
  return last === ODD ? [] : [last]
}

const delivery = record({
  memberId: id,
  /** Others than "queued", "running" and "failed" are over. */
  state: or(text, ''),
  waiting: or(flag, false),
  error: nullable(text),
})

const roomFields = {
  id,
  name: or(text, ''),
  section: nullable(text),
  responder: or(text, 'lead'),
  /** Takes the files that are sent into the room. */
  projectId: or(text, ''),
  createdAt: or(text, ''),
  members: or(list(member), []),
  deliveries: or(list(delivery), []),
  held: or(list(text), []),
}

export const desktopRoom = record({ ...roomFields, lines: or(list(line), []) })
/** With its last line alone. */
export const desktopRoomInShort = record({ ...roomFields, lines: or(lastLine, []) })
export type DesktopRoom = Shaped<typeof desktopRoom>

const reply = record({
  memberId: id,
  message: record({
    id,
    text: or(text, ''),
    createdAt: or(text, ''),
    streaming: or(flag, false),
    attachments: optional(list(uploadedRef)),
  }),
})

export const desktopRoomDetail = record({ room: desktopRoom, replies: or(list(reply), []) })
export type DesktopRoomDetail = Shaped<typeof desktopRoomDetail>

// ---- As the phone shows them

export interface RoomView extends TarnbotRoom {
  /** Its files are uploaded as those of this project. */
  projectId: string
  /** Oldest first. */
  entries: RoomEntry[]
  /** At most one for each member. */
  deliveries: RoomDelivery[]
  /** Their answers wait until the user lets them go on. */
  held: RoomMember[]
  question: RoomQuestion | null
}

export interface RoomQuestion {
  /** The asking member's own thread, where the answer belongs. */
  conversationId: string
  prompt: QuestionPrompt
}

export interface RoomEntry {
  id: string
  /** As it was sent. */
  text: string
  at: number
  /** Null for the user's own, and for a Tarnbot that is gone. */
  member: RoomMember | null
  /** The user wrote it. */
  own: boolean
  streaming: boolean
  /** None as long as it streams. */
  files: FileEntry[]
}

export interface RoomDelivery {
  member: RoomMember
  /** Empty when the member has none yet. */
  threadId: string
  state: 'running' | 'waiting' | 'queued' | 'failed'
  /** Empty when there is none. */
  error: string
}

/** Which of a member's deliveries is shown: the lowest. */
export const DELIVERY_RANK: Readonly<Record<RoomDelivery['state'], number>> = {
  running: 0,
  waiting: 0,
  queued: 1,
  failed: 2,
}

export function phoneRoom({ members, lines, deliveries, ...room }: DesktopRoom): TarnbotRoom {
  const last = lines.at(-1)
  return {
    id: room.id,
    name: room.name,
    section: room.section?.trim() ?? '',
    responder: room.responder,
    members: members.filter(({ hidden }) => !hidden).map(faceOfMember),
    working: deliveries.some(({ state }) => state === 'running' || state === 'queued'),
    lastMessage: last ? lastWords(last, members) : '',
    lastCarries: last ? carriedBy(last) : null,
    lastActiveAt: timeOf(last?.createdAt ?? room.createdAt),
  }
}

type DesktopMember = DesktopRoom['members'][number]
type DesktopLine = DesktopRoom['lines'][number]

function lastWords({ senderId, text }: DesktopLine, members: readonly DesktopMember[]): string {
  if (!text.trim()) return ''
  const sender = senderId ? members.find(({ id }) => id === senderId) : undefined
  const words = personText(text)
  return sender ? `${sender.name}: ${words}` : words
}

function carriedBy({ attachments }: DesktopLine): TarnbotRoom['lastCarries'] {
  const files = attachmentFiles(attachments)
  if (files.length === 0) return null
  return files.every(({ mimeType }) => mimeType?.startsWith('image/')) ? 'photo' : 'file'
}

/** Without the question, which stands in the asking member's own thread. */
export function phoneRoomView({ room, replies }: DesktopRoomDetail): Omit<RoomView, 'question'> {
  const members = new Map(room.members.map(each => [each.id, faceOfMember(each)]))
  const lineIds = new Set(room.lines.map(({ id }) => id))
  const entries = room.lines.map(({ id, senderId, text, attachments, createdAt }): RoomEntry => {
    const member = senderId ? (members.get(senderId) ?? null) : null
    const files = attachmentFiles(attachments)
    return { id, text, at: timeOf(createdAt), member, own: !senderId, streaming: false, files }
  })
  for (const { memberId, message } of replies) {
    const { id, text, createdAt, streaming } = message
    const files = streaming ? [] : attachmentFiles(message.attachments)
    if (lineIds.has(id) || (!text.trim() && files.length === 0)) continue
    const member = members.get(memberId) ?? null
    entries.push({ id, text, at: timeOf(createdAt), member, own: false, streaming, files })
  }
  return {
    ...phoneRoom(room),
    projectId: room.projectId,
    entries: entries.sort((a, b) => a.at - b.at),
    deliveries: shownDeliveries(room, members),
    held: room.held.flatMap(id => members.get(id) ?? []),
  }
}

function shownDeliveries(
  { members, deliveries }: DesktopRoom,
  faces: ReadonlyMap<string, RoomMember>,
): RoomDelivery[] {
  const shown = new Map<string, RoomDelivery>()
  for (const { memberId, state: told, waiting, error } of deliveries) {
    const member = faces.get(memberId)
    const state = told === 'running' && waiting ? 'waiting' : told
    if (!member || !isShownState(state)) continue
    const before = shown.get(memberId)
    if (before && DELIVERY_RANK[before.state] <= DELIVERY_RANK[state]) continue
    const threadId = members.find(({ id }) => id === memberId)?.threadId ?? ''
    shown.set(memberId, { member, threadId, state, error: error ?? '' })
  }
  return [...shown.values()]
}

function isShownState(state: string): state is RoomDelivery['state'] {
  return Object.hasOwn(DELIVERY_RANK, state)
}

// Rooms, in which Tarnbots talk with each other and the user: the computer's records, and what the phone shows of them.
import type { RoomMember, TarnbotRoom } from '../adapter/records'
import type { FileEntry, QuestionPrompt } from '../conversation/types'
import { personText } from '../conversation/userText'
import { attachmentFiles } from '../files/attachments'
import { messageAttachment } from '../live/shapes'
import { oncePer } from '../once'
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
import { structuralEqual } from '../structuralEqual'
import { isRecord, timeOf } from '../tools/payload'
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
  attachments: optional(list(messageAttachment)),
  createdAt: or(text, ''),
})

/** Lists show the last one only, beside when the user wrote last, and are asked for every few seconds. */
const lastLines: Shape<Shaped<typeof line>[]> = value => {
  if (!Array.isArray(value)) return []
  const own = value.findLast(each => isRecord(each) && !each.senderId)
  return [...new Set([own, value.at(-1)])].flatMap(each => {
    const sound = line(each)
    return sound === ODD ? [] : [sound]
  })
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
/** With its last lines alone: the user's, and that of whoever spoke after him. */
export const desktopRoomInShort = record({ ...roomFields, lines: or(lastLines, []) })
export type DesktopRoom = Shaped<typeof desktopRoom>

const reply = record({
  memberId: id,
  message: record({
    id,
    text: or(text, ''),
    createdAt: or(text, ''),
    streaming: or(flag, false),
    attachments: optional(list(messageAttachment)),
  }),
})

export const desktopRoomDetail = record({ room: desktopRoom, replies: or(list(reply), []) })
export type DesktopRoomDetail = Shaped<typeof desktopRoomDetail>

/**
 * For one room that is asked for again and again, with all that was ever said there: what is the same as in the last
 * answer is neither checked nor shaped anew.
 */
export function repeatedRoomDetail(): Shape<DesktopRoomDetail> {
  const lines = or(keepingLines(), [])
  const members = or(keeping(list(member)), [])
  return record({ room: record({ ...roomFields, members, lines }), replies: or(list(reply), []) })
}

function keeping<Value>(shape: Shape<Value>): Shape<Value> {
  let held: Value | typeof ODD = ODD
  return value => {
    const fresh = shape(value)
    if (!structuralEqual(held, fresh)) held = fresh
    return held
  }
}

function keepingLines(): Shape<DesktopLine[]> {
  const shape = list(line)
  let given: readonly unknown[] = []
  /** What was made of each: nothing of one that is odd. */
  let made: (DesktopLine | undefined)[] = []
  let held: DesktopLine[] = []
  return value => {
    if (!Array.isArray(value)) return ODD
    const before = given
    let isSame = value.length === before.length
    const next: (DesktopLine | undefined)[] = []
    for (let place = 0; place < value.length; place++) {
      const raw: unknown = value[place]
      if (place < before.length && isSameLine(before[place], raw)) {
        next.push(made[place])
        continue
      }
      isSame = false
      const sound = isPlainLine(raw) ? [raw] : shape([raw])
      next.push(sound === ODD ? undefined : sound[0])
    }
    given = value
    made = next
    if (!isSame) held = next.filter(each => each !== undefined)
    return held
  }
}

/** Nearly all are, and need no closer look. */
function isPlainLine(value: unknown): value is DesktopLine {
  if (!isRecord(value)) return false
  const { id, senderId, text, attachments, createdAt } = value
  return (
    typeof id === 'string' &&
    id !== '' &&
    typeof text === 'string' &&
    typeof createdAt === 'string' &&
    (senderId === undefined || typeof senderId === 'string') &&
    (attachments === undefined || (Array.isArray(attachments) && attachments.length === 0))
  )
}

function isSameLine(one: unknown, other: unknown): boolean {
  if (!isRecord(one) || !isRecord(other)) return false
  return (
    one.id === other.id &&
    one.text === other.text &&
    one.createdAt === other.createdAt &&
    one.senderId === other.senderId &&
    structuralEqual(one.attachments, other.attachments)
  )
}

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
  /** Absent as long as the computer hasn't told whether there is one. */
  question?: RoomQuestion | null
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
    waiting: deliveries.some(({ state, waiting }) => state === 'running' && waiting),
    lastMessage: last ? lastWords(last, members) : '',
    lastCarries: last ? carriedBy(last) : null,
    lastActiveAt: timeOf(last?.createdAt ?? room.createdAt),
    saidAt: timeOf(lines.findLast(({ senderId }) => !senderId)?.createdAt),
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
  const faces = facesOf(room.members)
  const spoken = entriesOf(room.lines, faces)
  const told = replies.length > 0 ? idsOf(room.lines) : null
  const written = replies.flatMap(({ memberId, message }): RoomEntry[] => {
    const { id, text, createdAt, streaming } = message
    const files = streaming ? [] : attachmentFiles(message.attachments)
    if (told?.has(id) || (!text.trim() && files.length === 0)) return []
    const member = faces.get(memberId) ?? null
    return [{ id, text, at: timeOf(createdAt), member, own: false, streaming, files }]
  })
  return {
    ...phoneRoom(room),
    projectId: room.projectId,
    entries: inOrder(written.length > 0 ? [...spoken, ...written] : spoken),
    deliveries: shownDeliveries(room, faces),
    held: room.held.flatMap(id => faces.get(id) ?? []),
  }
}

type Faces = ReadonlyMap<string, RoomMember>

// What was said once is the same in every answer, and so is the row that shows it.

const facesOf = oncePer(
  (members: readonly DesktopMember[]): Faces => new Map(members.map(each => [each.id, faceOfMember(each)])),
)
const idsOf = oncePer((lines: readonly DesktopLine[]) => new Set(lines.map(({ id }) => id)))
const entriesBy = new WeakMap<readonly DesktopLine[], { faces: Faces; entries: RoomEntry[] }>()
const entryBy = new WeakMap<DesktopLine, RoomEntry>()

function entriesOf(lines: readonly DesktopLine[], faces: Faces): RoomEntry[] {
  const known = entriesBy.get(lines)
  if (known?.faces === faces) return known.entries
  const entries = lines.map(line => entryOf(line, faces))
  entriesBy.set(lines, { faces, entries })
  return entries
}

function entryOf(line: DesktopLine, faces: Faces): RoomEntry {
  const { id, senderId, text, attachments, createdAt } = line
  const member = senderId ? (faces.get(senderId) ?? null) : null
  const known = entryBy.get(line)
  if (known?.member === member) return known
  const files = attachmentFiles(attachments)
  const entry = { id, text, at: timeOf(createdAt), member, own: !senderId, streaming: false, files }
  entryBy.set(line, entry)
  return entry
}

/** They nearly always are. */
function inOrder(entries: RoomEntry[]): RoomEntry[] {
  for (let place = 1; place < entries.length; place++) {
    if ((entries[place]?.at ?? 0) < (entries[place - 1]?.at ?? 0))
      return entries.toSorted((a, b) => a.at - b.at)
  }
  return entries
}

function shownDeliveries({ members, deliveries }: DesktopRoom, faces: Faces): RoomDelivery[] {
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

// Rooms, in which Tarnbots talk with each other and the user: the computer's records, and what the phone shows of them.
import type { RoomMember, TarnbotRoom } from '../adapter/records'
import type { FileEntry, QuestionPrompt } from '../conversation/types'
import { personText } from '../conversation/userText'
import { attachmentFiles } from '../files/attachments'
import { messageAttachmentShape } from '../live/shapes'
import { memoizePerObject } from '../memoizePerObject'
import {
  flag,
  INVALID,
  id,
  list,
  nullable,
  optional,
  or,
  record,
  type Shape,
  type ShapeValue,
  text,
} from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { isRecord, parseIsoTime } from '../tools/payloadValues'
import { faceOfMember } from './tarnbotFaces'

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
  attachments: optional(list(messageAttachmentShape)),
  createdAt: or(text, ''),
})

/** Lists show the last one only, beside when the user wrote last, and are asked for every few seconds. */
const lastLinesShape: Shape<ShapeValue<typeof line>[]> = value => {
  if (!Array.isArray(value)) return []
  const own = value.findLast(each => isRecord(each) && !each.senderId)
  return [...new Set([own, value.at(-1)])].flatMap(each => {
    const sound = line(each)
    return sound === INVALID ? [] : [sound]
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

export const desktopRoomShape = record({ ...roomFields, lines: or(list(line), []) })
/** With its last lines alone: the user's, and that of whoever spoke after him. */
export const desktopRoomSummaryShape = record({ ...roomFields, lines: or(lastLinesShape, []) })
export type DesktopRoom = ShapeValue<typeof desktopRoomShape>

const reply = record({
  memberId: id,
  message: record({
    id,
    text: or(text, ''),
    createdAt: or(text, ''),
    streaming: or(flag, false),
    attachments: optional(list(messageAttachmentShape)),
  }),
})

export const desktopRoomDetailShape = record({ room: desktopRoomShape, replies: or(list(reply), []) })
export type DesktopRoomDetail = ShapeValue<typeof desktopRoomDetailShape>

/**
 * For one room that is asked for again and again, with all that was ever said there: what is the same as in the last
 * answer is neither checked nor shaped anew.
 */
export function createRoomDetailShape(): Shape<DesktopRoomDetail> {
  const lines = or(createLinesShape(), [])
  const members = or(reuseEqualValue(list(member)), [])
  return record({ room: record({ ...roomFields, members, lines }), replies: or(list(reply), []) })
}

function reuseEqualValue<Value>(shape: Shape<Value>): Shape<Value> {
  let previous: Value | typeof INVALID = INVALID
  return value => {
    const fresh = shape(value)
    if (!structuralEqual(previous, fresh)) previous = fresh
    return previous
  }
}

function createLinesShape(): Shape<DesktopLine[]> {
  const shape = list(line)
  let previousRaw: readonly unknown[] = []
  /** What was made of each: nothing of one that is odd. */
  let previousLines: (DesktopLine | undefined)[] = []
  let result: DesktopLine[] = []
  return value => {
    if (!Array.isArray(value)) return INVALID
    const oldRaw = previousRaw
    let isSame = value.length === oldRaw.length
    const next: (DesktopLine | undefined)[] = []
    for (let index = 0; index < value.length; index++) {
      const raw: unknown = value[index]
      if (index < oldRaw.length && isSameLine(oldRaw[index], raw)) {
        next.push(previousLines[index])
        continue
      }
      isSame = false
      const parsed = isSimpleLine(raw) ? [raw] : shape([raw])
      next.push(parsed === INVALID ? undefined : parsed[0])
    }
    previousRaw = value
    previousLines = next
    if (!isSame) result = next.filter(each => each !== undefined)
    return result
  }
}

/** Nearly all are, and need no closer look. */
function isSimpleLine(value: unknown): value is DesktopLine {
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
  question?: PendingRoomQuestion | null
}

export interface PendingRoomQuestion {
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
    lastMessage: last ? lastMessageText(last, members) : '',
    lastCarries: last ? attachmentKind(last) : null,
    lastActiveAt: parseIsoTime(last?.createdAt ?? room.createdAt),
    saidAt: parseIsoTime(lines.findLast(({ senderId }) => !senderId)?.createdAt),
  }
}

type DesktopMember = DesktopRoom['members'][number]
type DesktopLine = DesktopRoom['lines'][number]

function lastMessageText({ senderId, text }: DesktopLine, members: readonly DesktopMember[]): string {
  if (!text.trim()) return ''
  const sender = senderId ? members.find(({ id }) => id === senderId) : undefined
  const words = personText(text)
  return sender ? `${sender.name}: ${words}` : words
}

function attachmentKind({ attachments }: DesktopLine): TarnbotRoom['lastCarries'] {
  const files = attachmentFiles(attachments)
  if (files.length === 0) return null
  return files.every(({ mimeType }) => mimeType?.startsWith('image/')) ? 'photo' : 'file'
}

/** Without the question, which stands in the asking member's own thread. */
export function phoneRoomView({ room, replies }: DesktopRoomDetail): Omit<RoomView, 'question'> {
  const faces = facesOf(room.members)
  const lineEntries = entriesOf(room.lines, faces)
  const lineIds = replies.length > 0 ? lineIdsOf(room.lines) : null
  const replyEntries = replies.flatMap(({ memberId, message }): RoomEntry[] => {
    const { id, text, createdAt, streaming } = message
    const files = streaming ? [] : attachmentFiles(message.attachments)
    if (lineIds?.has(id) || (!text.trim() && files.length === 0)) return []
    const member = faces.get(memberId) ?? null
    return [{ id, text, at: parseIsoTime(createdAt), member, own: false, streaming, files }]
  })
  return {
    ...phoneRoom(room),
    projectId: room.projectId,
    entries: sortedByTime(replyEntries.length > 0 ? [...lineEntries, ...replyEntries] : lineEntries),
    deliveries: shownDeliveries(room, faces),
    held: room.held.flatMap(id => faces.get(id) ?? []),
  }
}

type MemberFaces = ReadonlyMap<string, RoomMember>

// What was said once is the same in every answer, and so is the row that shows it.

const facesOf = memoizePerObject(
  (members: readonly DesktopMember[]): MemberFaces =>
    new Map(members.map(each => [each.id, faceOfMember(each)])),
)
const lineIdsOf = memoizePerObject((lines: readonly DesktopLine[]) => new Set(lines.map(({ id }) => id)))
const entriesCache = new WeakMap<readonly DesktopLine[], { faces: MemberFaces; entries: RoomEntry[] }>()
const entryCache = new WeakMap<DesktopLine, RoomEntry>()

function entriesOf(lines: readonly DesktopLine[], faces: MemberFaces): RoomEntry[] {
  const known = entriesCache.get(lines)
  if (known?.faces === faces) return known.entries
  const entries = lines.map(line => entryOf(line, faces))
  entriesCache.set(lines, { faces, entries })
  return entries
}

function entryOf(line: DesktopLine, faces: MemberFaces): RoomEntry {
  const { id, senderId, text, attachments, createdAt } = line
  const member = senderId ? (faces.get(senderId) ?? null) : null
  const known = entryCache.get(line)
  if (known?.member === member) return known
  const files = attachmentFiles(attachments)
  const entry = { id, text, at: parseIsoTime(createdAt), member, own: !senderId, streaming: false, files }
  entryCache.set(line, entry)
  return entry
}

/** They nearly always are. */
function sortedByTime(entries: RoomEntry[]): RoomEntry[] {
  for (let index = 1; index < entries.length; index++) {
    if ((entries[index]?.at ?? 0) < (entries[index - 1]?.at ?? 0))
      return entries.toSorted((a, b) => a.at - b.at)
  }
  return entries
}

function shownDeliveries({ members, deliveries }: DesktopRoom, faces: MemberFaces): RoomDelivery[] {
  const shown = new Map<string, RoomDelivery>()
  for (const { memberId, state: reportedState, waiting, error } of deliveries) {
    const member = faces.get(memberId)
    const state = reportedState === 'running' && waiting ? 'waiting' : reportedState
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

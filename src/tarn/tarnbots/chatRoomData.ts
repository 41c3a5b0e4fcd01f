// Rooms, in which Tarnbots talk with each other and the user: the computer's records, and what the phone shows of them.
import type { RoomMember, TarnbotRoom } from '../adapter/workspaceCatalog'
import type { FileEntry, QuestionPrompt } from '../conversation/conversationTypes'
import { personText } from '../conversation/userMessageDisplay'
import { attachmentFiles } from '../files/attachments'
import { messageAttachmentShape } from '../live/projectAndThreadShapes'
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
  type ShapeValidator,
  type ShapeValue,
  text,
} from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { isRecord, parseIsoTime } from '../tools/payloadValues'
import { faceOfMember } from './tarnbotAvatarsAndColors'

// ---- Records of the computer

const memberShape = record({
  /** ID of the member's project. */
  id,
  name: or(text, ''),
  icon: nullable(text),
  color: nullable(text),
  /** True for former members who wrote something in the room. */
  hidden: or(flag, false),
  /** The thread in which the member works for this room. */
  threadId: or(text, ''),
})

const lineShape = record({
  id,
  /** Absent for lines that the user wrote. */
  senderId: nullable(text),
  text: or(text, ''),
  attachments: optional(list(messageAttachmentShape)),
  createdAt: or(text, ''),
})

/**
 * Reads only the last line of the room and the last line that the user wrote. Lists of rooms show no others, and are
 * requested every few seconds.
 */
const lastLinesShape: ShapeValidator<ShapeValue<typeof lineShape>[]> = value => {
  if (!Array.isArray(value)) return []
  const lastUserLine = value.findLast(each => isRecord(each) && !each.senderId)
  return [...new Set([lastUserLine, value.at(-1)])].flatMap(each => {
    const parsed = lineShape(each)
    return parsed === INVALID ? [] : [parsed]
  })
}

const deliveryShape = record({
  memberId: id,
  /** "queued", "running" or "failed". With any other state, the delivery is over. */
  state: or(text, ''),
  /** True if the member can't continue without the user. */
  waiting: or(flag, false),
  error: nullable(text),
})

const roomFields = {
  id,
  name: or(text, ''),
  section: nullable(text),
  /** Who answers: "lead", "everyone" or "mentions". */
  responder: or(text, 'lead'),
  /** Files that are sent to the room are uploaded to this project. */
  projectId: or(text, ''),
  createdAt: or(text, ''),
  members: or(list(memberShape), []),
  deliveries: or(list(deliveryShape), []),
  /** IDs of the members whose replies are on hold. */
  held: or(list(text), []),
}

export const receivedRoomShape = record({ ...roomFields, lines: or(list(lineShape), []) })
/** A room with only the lines that lists need: the user's last line and the very last one. */
export const receivedRoomSummaryShape = record({ ...roomFields, lines: or(lastLinesShape, []) })
export type DesktopRoom = ShapeValue<typeof receivedRoomShape>

const replyShape = record({
  memberId: id,
  message: record({
    id,
    text: or(text, ''),
    createdAt: or(text, ''),
    streaming: or(flag, false),
    attachments: optional(list(messageAttachmentShape)),
  }),
})

export const receivedRoomDetailShape = record({ room: receivedRoomShape, replies: or(list(replyShape), []) })
export type DesktopRoomDetail = ShapeValue<typeof receivedRoomDetailShape>

/**
 * Creates a shape for one room, which is requested again and again with all its messages. Parts that are the same as in
 * the last response aren't checked again.
 */
export function createRoomDetailShape(): ShapeValidator<DesktopRoomDetail> {
  const lines = or(createLinesShape(), [])
  const members = or(reuseEqualValue(list(memberShape)), [])
  return record({ room: record({ ...roomFields, members, lines }), replies: or(list(replyShape), []) })
}

function reuseEqualValue<Value>(shape: ShapeValidator<Value>): ShapeValidator<Value> {
  let previous: Value | typeof INVALID = INVALID
  return value => {
    const fresh = shape(value)
    if (!structuralEqual(previous, fresh)) previous = fresh
    return previous
  }
}

function createLinesShape(): ShapeValidator<DesktopLine[]> {
  const shape = list(lineShape)
  let previousRaw: readonly unknown[] = []
  /** The parsed lines of the last response, in the order of `previousRaw`. Undefined for a malformed line. */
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

/**
 * True for a valid line without attachments, which needs no conversion. Nearly all lines are like this, and this check
 * is much faster than the shape.
 */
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

// ---- What the phone shows

export interface RoomView extends TarnbotRoom {
  /** Files that are sent to the room are uploaded to this project. */
  projectId: string
  /** Oldest first. */
  entries: RoomEntry[]
  /** Members who still have to reply, or whose reply has failed. At most one entry for each member. */
  deliveries: RoomDelivery[]
  /** Members whose replies are on hold until the user resumes them. */
  held: RoomMember[]
  /** Absent until it is known whether a member has a question for the user. Null if nobody has. */
  question?: PendingRoomQuestion | null
}

export interface PendingRoomQuestion {
  /** The thread of the member who asks, to which the answer is sent. */
  conversationId: string
  prompt: QuestionPrompt
}

export interface RoomEntry {
  id: string
  /** The text as it was sent. */
  text: string
  at: number
  /** Null for the user and for deleted Tarnbots. */
  member: RoomMember | null
  /** True if the user wrote the entry. */
  own: boolean
  streaming: boolean
  /** Empty while the reply is still being written. */
  files: FileEntry[]
}

export interface RoomDelivery {
  member: RoomMember
  /** Empty if the member has no thread yet. */
  threadId: string
  state: 'running' | 'waiting' | 'queued' | 'failed'
  /** Empty if there is no error. */
  error: string
}

/** Rank of each state. If a member has several deliveries, only the one with the lowest rank is shown. */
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
  const displayText = personText(text)
  return sender ? `${sender.name}: ${displayText}` : displayText
}

function attachmentKind({ attachments }: DesktopLine): TarnbotRoom['lastCarries'] {
  const files = attachmentFiles(attachments)
  if (files.length === 0) return null
  return files.every(({ mimeType }) => mimeType?.startsWith('image/')) ? 'photo' : 'file'
}

/** Builds the view of a room without its question, which has to be read from the thread of the member who asks. */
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

// Results are cached for each object, so that unchanged lines aren't rendered again.

const facesOf = memoizePerObject(
  (members: readonly DesktopMember[]): MemberFaces =>
    new Map(members.map(each => [each.id, faceOfMember(each)])),
)
const lineIdsOf = memoizePerObject((lines: readonly DesktopLine[]) => new Set(lines.map(({ id }) => id)))
const entriesCache = new WeakMap<readonly DesktopLine[], { faces: MemberFaces; entries: RoomEntry[] }>()
const entryCache = new WeakMap<DesktopLine, RoomEntry>()

function entriesOf(lines: readonly DesktopLine[], faces: MemberFaces): RoomEntry[] {
  const cached = entriesCache.get(lines)
  if (cached?.faces === faces) return cached.entries
  const entries = lines.map(line => entryOf(line, faces))
  entriesCache.set(lines, { faces, entries })
  return entries
}

function entryOf(line: DesktopLine, faces: MemberFaces): RoomEntry {
  const { id, senderId, text, attachments, createdAt } = line
  const member = senderId ? (faces.get(senderId) ?? null) : null
  const cached = entryCache.get(line)
  if (cached?.member === member) return cached
  const files = attachmentFiles(attachments)
  const entry = { id, text, at: parseIsoTime(createdAt), member, own: !senderId, streaming: false, files }
  entryCache.set(line, entry)
  return entry
}

/** Sorts entries by time. Nearly always, they are in order already. */
function sortedByTime(entries: RoomEntry[]): RoomEntry[] {
  for (let index = 1; index < entries.length; index++) {
    if ((entries[index]?.at ?? 0) < (entries[index - 1]?.at ?? 0))
      return entries.toSorted((a, b) => a.at - b.at)
  }
  return entries
}

function shownDeliveries({ members, deliveries }: DesktopRoom, faces: MemberFaces): RoomDelivery[] {
  const deliveryByMemberId = new Map<string, RoomDelivery>()
  for (const { memberId, state: reportedState, waiting, error } of deliveries) {
    const member = faces.get(memberId)
    const state = reportedState === 'running' && waiting ? 'waiting' : reportedState
    if (!member || !isShownState(state)) continue
    const before = deliveryByMemberId.get(memberId)
    if (before && DELIVERY_RANK[before.state] <= DELIVERY_RANK[state]) continue
    const threadId = members.find(({ id }) => id === memberId)?.threadId ?? ''
    deliveryByMemberId.set(memberId, { member, threadId, state, error: error ?? '' })
  }
  return [...deliveryByMemberId.values()]
}

function isShownState(state: string): state is RoomDelivery['state'] {
  return Object.hasOwn(DELIVERY_RANK, state)
}

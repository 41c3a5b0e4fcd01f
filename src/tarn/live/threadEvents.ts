// What happens in a thread, applied to its record. A held record, list or element is never changed: readers
// remember what they built by the identity of what they built it from.

import { isRecord, type PayloadRecord, recordOf } from '../tools/payload'
import { isActivity } from './readThread'
import type {
  Thread,
  ThreadActivity,
  ThreadEvent,
  ThreadMessage,
  ThreadSession,
  UploadedRef,
} from './records'

/** The record after the event; the very same one when the event changes nothing that the phone keeps. */
export function applyEvent(thread: Thread, event: ThreadEvent, now: number = Date.now()): Thread {
  const change = new ThreadChange(thread, now)
  change.apply(event)
  return change.thread
}

/**
 * Any number of events on one record. Each list is copied at most once for all of them, however many words a
 * batch brings.
 */
export class ThreadChange {
  /** The record as the events left it. Hand it on when all are applied: until then its lists still grow. */
  thread: Thread
  private messages: GrowingList<ThreadMessage> | null = null
  private activities: GrowingList<ThreadActivity> | null = null
  private readonly now: number

  constructor(thread: Thread, now: number) {
    this.thread = thread
    this.now = now
  }

  apply(event: ThreadEvent): void {
    const payload = recordOf(event.payload)
    if (event.type === 'thread.message-sent') this.messageSent(payload)
    else if (event.type === 'thread.activity-appended') this.activityAppended(payload.activity)
    else if (event.type === 'thread.session-set') this.sessionSet(payload.session)
  }

  private messageSent(payload: PayloadRecord): void {
    const id = payload.messageId
    if (typeof id !== 'string') return
    if (!this.messages) {
      this.messages = new GrowingList(this.thread.messages)
      this.thread = { ...this.thread, messages: this.messages.items }
    }
    const held = this.messages.get(id)
    this.messages.put(held ? grownMessage(held, payload) : newMessage(id, payload, this.now))
  }

  private activityAppended(activity: unknown): void {
    if (!isActivity(activity)) return
    if (!this.activities) {
      this.activities = new GrowingList(this.thread.activities)
      this.thread = { ...this.thread, activities: this.activities.items }
    }
    this.activities.put(activity)
  }

  private sessionSet(session: unknown): void {
    this.thread = { ...this.thread, session: isSession(session) ? session : null }
  }
}

/** A copy of a held list. An item of a known id takes the old one's place, a new one comes last. */
class GrowingList<Item extends { id: string }> {
  readonly items: Item[]
  private lookups = 0
  private places: Map<string, number> | null = null

  constructor(held: Item[] | undefined) {
    // On the phone's engine ten times as fast as a slice.
    this.items = held?.concat() ?? []
  }

  get(id: string): Item | undefined {
    return this.items[this.placeOf(id)]
  }

  put(item: Item): void {
    const place = this.placeOf(item.id)
    if (place >= 0) this.items[place] = item
    else {
      this.items.push(item)
      this.places?.set(item.id, this.items.length - 1)
    }
  }

  /** Looks from the end, where things happen; an index pays only for a long replay. */
  private placeOf(id: string): number {
    let place = this.items.length - 1
    if (this.items[place]?.id === id) return place
    if (!this.places && ++this.lookups > LOOKUPS_WITHOUT_INDEX) {
      this.places = new Map(this.items.map((item, at) => [item.id, at]))
    }
    if (this.places) return this.places.get(id) ?? -1
    while (place >= 0 && this.items[place]?.id !== id) place--
    return place
  }
}

const LOOKUPS_WITHOUT_INDEX = 10

function grownMessage(held: ThreadMessage, payload: PayloadRecord): ThreadMessage {
  const text = messageText(payload)
  const streaming = payload.streaming === true
  const message: ThreadMessage = {
    ...held,
    text: streaming ? held.text + text : text || held.text,
    streaming,
  }
  const attachments = attachmentsOf(payload)
  if (attachments?.length) message.attachments = attachments
  if (typeof payload.turnId === 'string' && payload.turnId) message.turnId = payload.turnId
  if (typeof payload.updatedAt === 'string') message.updatedAt = payload.updatedAt
  return message
}

function newMessage(id: string, payload: PayloadRecord, now: number): ThreadMessage {
  const message: ThreadMessage = {
    id,
    role: typeof payload.role === 'string' ? payload.role : '',
    text: messageText(payload),
    attachments: attachmentsOf(payload) ?? [],
    turnId: typeof payload.turnId === 'string' ? payload.turnId : null,
    streaming: payload.streaming === true,
    createdAt: timeText(payload.createdAt, now),
    updatedAt: timeText(payload.updatedAt, now),
  }
  const { dispatchMode, startsNewTurn } = payload
  if (dispatchMode === 'steer' || dispatchMode === 'queue') message.dispatchMode = dispatchMode
  if (typeof startsNewTurn === 'boolean') message.startsNewTurn = startsNewTurn
  return message
}

function messageText(payload: PayloadRecord): string {
  return typeof payload.text === 'string' ? payload.text : ''
}

function attachmentsOf(payload: PayloadRecord): UploadedRef[] | null {
  return Array.isArray(payload.attachments) ? payload.attachments : null
}

function timeText(time: unknown, now: number): string {
  return typeof time === 'string' ? time : new Date(now).toISOString()
}

function isSession(value: unknown): value is ThreadSession {
  return isRecord(value) && typeof value.status === 'string'
}

/** An approval or a question came or went. The record that says what is still open comes only with a snapshot. */
export function isInteraction(activity: unknown): boolean {
  return isRecord(activity) && typeof activity.kind === 'string' && INTERACTION.test(activity.kind)
}

const INTERACTION = /^(approval|user-input)\.(requested|resolved)$/

export function isRunning(session: ThreadSession | null | undefined): boolean {
  if (!session) return false
  if (session.status === 'starting') return true
  return session.status === 'running' && session.activeTurnId != null
}

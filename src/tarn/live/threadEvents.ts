// What happens in a thread, applied to its record. A held record, list or element is never changed: readers
// remember what they built by the identity of what they built it from.

import { isRecord, type PayloadRecord, recordOf } from '../tools/payload'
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
  private messages: ThreadMessage[] | null = null
  private activities: ThreadActivity[] | null = null

  /** The record as the events left it. Hand it on when all are applied: until then its lists still grow. */
  thread: Thread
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
      this.messages = this.thread.messages?.slice() ?? []
      this.thread = { ...this.thread, messages: this.messages }
    }
    const place = placeOf(this.messages, id)
    const held = this.messages[place]
    if (held) this.messages[place] = grownMessage(held, payload)
    else this.messages.push(newMessage(id, payload, this.now))
  }

  private activityAppended(activity: unknown): void {
    if (!isActivity(activity)) return
    if (!this.activities) {
      this.activities = this.thread.activities?.slice() ?? []
      this.thread = { ...this.thread, activities: this.activities }
    }
    const place = placeOf(this.activities, activity.id)
    if (place < 0) this.activities.push(activity)
    else this.activities[place] = activity
  }

  private sessionSet(session: unknown): void {
    this.thread = { ...this.thread, session: isSession(session) ? session : null }
  }
}

/** From the end: what is written right now stands there. */
function placeOf(list: readonly { id: string }[], id: string): number {
  let place = list.length - 1
  while (place >= 0 && list[place]?.id !== id) place--
  return place
}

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

function isActivity(value: unknown): value is ThreadActivity {
  return isRecord(value) && typeof value.id === 'string'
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

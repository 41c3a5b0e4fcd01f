// What happens in a thread, applied to its record. A held record, list or element is never changed: readers
// remember what they built by the identity of what they built it from.

import { read, type Shape } from '../shapes/shapes'
import { isRecord, recordOf } from '../tools/payload'
import type { Thread, ThreadActivity, ThreadEvent, ThreadMessage, ThreadSession } from './records'
import { activityAppended, type MessageSent, messageSent, sessionSet } from './shapes'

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
    const payload = <Value>(shape: Shape<Value>) => read(shape, event.payload ?? {}, event.type)
    if (event.type === 'thread.message-sent') this.messageSent(payload(messageSent))
    else if (event.type === 'thread.activity-appended')
      this.activityAppended(payload(activityAppended)?.activity)
    else if (event.type === 'thread.session-set') {
      this.thread = { ...this.thread, session: payload(sessionSet)?.session ?? null }
    }
  }

  private messageSent(sent: MessageSent | null): void {
    if (!sent) return
    if (!this.messages) {
      this.messages = new GrowingList(this.thread.messages)
      this.thread = { ...this.thread, messages: this.messages.items }
    }
    const held = this.messages.get(sent.messageId)
    this.messages.put(held ? grownMessage(held, sent) : newMessage(sent, this.now))
  }

  private activityAppended(activity: ThreadActivity | undefined): void {
    if (!activity) return
    if (!this.activities) {
      this.activities = new GrowingList(this.thread.activities)
      this.thread = { ...this.thread, activities: this.activities.items }
    }
    const { pendingInteractions } = this.thread
    const [, step] = ASKED.exec(activity.kind) ?? []
    if (step && pendingInteractions && !this.activities.get(activity.id)) {
      // Over a slow network, a fresh read of what the user is asked takes its time.
      const { requestId } = recordOf(activity.payload)
      const others = pendingInteractions.filter(each => each.requestId !== requestId)
      const asked = step === 'requested' ? [{ requestId: String(requestId), status: 'pending' }] : []
      this.thread = { ...this.thread, pendingInteractions: [...others, ...asked] }
    }
    this.activities.put(activity)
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

function grownMessage(held: ThreadMessage, sent: MessageSent): ThreadMessage {
  const { text, streaming, attachments, turnId, updatedAt } = sent
  const message: ThreadMessage = {
    ...held,
    text: streaming ? held.text + text : text || held.text,
    streaming,
  }
  if (attachments?.length) message.attachments = attachments
  if (turnId) message.turnId = turnId
  if (updatedAt !== undefined) message.updatedAt = updatedAt
  return message
}

function newMessage(sent: MessageSent, now: number): ThreadMessage {
  const { messageId: id, role, text, attachments = [], turnId = null, streaming } = sent
  const { createdAt = timeText(now), updatedAt = timeText(now), dispatchMode, startsNewTurn } = sent
  const message: ThreadMessage = { id, role, text, attachments, turnId, streaming, createdAt, updatedAt }
  if (dispatchMode) message.dispatchMode = dispatchMode
  if (startsNewTurn !== undefined) message.startsNewTurn = startsNewTurn
  return message
}

const timeText = (now: number) => new Date(now).toISOString()

/** What these say of a request is all that there is to know of it for now. */
export const ASKED = /^(?:approval|user-input)\.(requested|resolved)$/

/** Something that the user is asked came or went. The computer's own record of it comes only with a snapshot. */
export function isInteraction(activity: unknown): boolean {
  return isRecord(activity) && typeof activity.kind === 'string' && INTERACTION.test(activity.kind)
}

/** Also of a kind that this app doesn't know yet. */
const INTERACTION = /^[^.]+\.(requested|resolved)$/

export function isRunning(session: ThreadSession | null | undefined): boolean {
  if (!session) return false
  if (session.status === 'starting') return true
  return session.status === 'running' && session.activeTurnId != null
}

// Applies events to a thread. Existing threads, lists and items are never modified, because callers use them as cache
// keys.

import { readValue, type ShapeValidator } from '../shapes/shapes'
import { isRecord, recordOrEmpty } from '../tools/payloadValues'
import type {
  Thread,
  ThreadActivity,
  ThreadEvent,
  ThreadMessage,
  ThreadSession,
} from './projectAndThreadRecords'
import {
  activityAppendedPayloadShape,
  type MessageSentPayload,
  messageSentPayloadShape,
  sessionUpdatedPayloadShape,
} from './projectAndThreadShapes'

/** Returns the thread after the event, or the same object if the event changes nothing that the phone uses. */
export function applyEvent(thread: Thread, event: ThreadEvent, now: number = Date.now()): Thread {
  const applier = new ThreadEventApplier(thread, now)
  applier.applyEvent(event)
  return applier.thread
}

/** Applies any number of events to one thread. Each list is copied at most once, however many events a batch has. */
export class ThreadEventApplier {
  /**
   * The thread after all events so far. Use it only after the last event has been applied, because its lists are still
   * being modified.
   */
  thread: Thread
  private messages: EditableList<ThreadMessage> | null = null
  private activities: EditableList<ThreadActivity> | null = null
  private readonly now: number

  constructor(thread: Thread, now: number) {
    this.thread = thread
    this.now = now
  }

  applyEvent(event: ThreadEvent): void {
    const readPayload = <Value>(shape: ShapeValidator<Value>) =>
      readValue(shape, event.payload ?? {}, event.type)
    if (event.type === 'thread.message-sent') this.applyMessageSent(readPayload(messageSentPayloadShape))
    else if (event.type === 'thread.activity-appended')
      this.applyActivityAppended(readPayload(activityAppendedPayloadShape)?.activity)
    else if (event.type === 'thread.session-set') {
      this.thread = { ...this.thread, session: readPayload(sessionUpdatedPayloadShape)?.session ?? null }
    }
  }

  private applyMessageSent(payload: MessageSentPayload | null): void {
    if (!payload) return
    if (!this.messages) {
      this.messages = new EditableList(this.thread.messages)
      this.thread = { ...this.thread, messages: this.messages.items }
    }
    const current = this.messages.getItem(payload.messageId)
    this.messages.replaceOrAppend(current ? updatedMessage(current, payload) : newMessage(payload, this.now))
  }

  private applyActivityAppended(activity: ThreadActivity | undefined): void {
    if (!activity) return
    if (!this.activities) {
      this.activities = new EditableList(this.thread.activities)
      this.thread = { ...this.thread, activities: this.activities.items }
    }
    const { pendingInteractions } = this.thread
    const [, step] = QUESTION_ACTIVITY_KIND_PATTERN.exec(activity.kind) ?? []
    if (step && pendingInteractions && !this.activities.getItem(activity.id)) {
      // Update the pending questions from the event. Reading them from the computer takes too long over a slow network.
      const { requestId } = recordOrEmpty(activity.payload)
      const otherInteractions = pendingInteractions.filter(each => each.requestId !== requestId)
      const added = step === 'requested' ? [{ requestId: String(requestId), status: 'pending' }] : []
      this.thread = { ...this.thread, pendingInteractions: [...otherInteractions, ...added] }
    }
    this.activities.replaceOrAppend(activity)
  }
}

/** A copy of a list that can be modified. */
class EditableList<Item extends { id: string }> {
  readonly items: Item[]
  private lookups = 0
  private indexById: Map<string, number> | null = null

  constructor(original: Item[] | undefined) {
    // On the phone's JavaScript engine, this is ten times as fast as `slice`.
    this.items = original?.concat() ?? []
  }

  getItem(id: string): Item | undefined {
    return this.items[this.findItemIndex(id)]
  }

  replaceOrAppend(item: Item): void {
    const index = this.findItemIndex(item.id)
    if (index >= 0) this.items[index] = item
    else {
      this.items.push(item)
      this.indexById?.set(item.id, this.items.length - 1)
    }
  }

  /**
   * Searches from the end, where most changes happen. Creates an index only after several lookups, because it pays off
   * only when many events are replayed.
   */
  private findItemIndex(id: string): number {
    let index = this.items.length - 1
    if (this.items[index]?.id === id) return index
    if (!this.indexById && ++this.lookups > MAX_LOOKUPS_WITHOUT_INDEX) {
      this.indexById = new Map(this.items.map((item, at) => [item.id, at]))
    }
    if (this.indexById) return this.indexById.get(id) ?? -1
    while (index >= 0 && this.items[index]?.id !== id) index--
    return index
  }
}

const MAX_LOOKUPS_WITHOUT_INDEX = 10

function updatedMessage(current: ThreadMessage, payload: MessageSentPayload): ThreadMessage {
  const { text, streaming, attachments, turnId, updatedAt } = payload
  const message: ThreadMessage = {
    ...current,
    text: streaming ? current.text + text : text || current.text,
    streaming,
  }
  if (attachments?.length) message.attachments = attachments
  if (turnId) message.turnId = turnId
  if (updatedAt !== undefined) message.updatedAt = updatedAt
  return message
}

function newMessage(payload: MessageSentPayload, now: number): ThreadMessage {
  const { messageId: id, role, text, attachments = [], turnId = null, streaming } = payload
  const { createdAt = isoTime(now), updatedAt = isoTime(now) } = payload
  const { dispatchMode, startsNewTurn, dispatchOrigin } = payload
  const message: ThreadMessage = { id, role, text, attachments, turnId, streaming, createdAt, updatedAt }
  if (dispatchMode) message.dispatchMode = dispatchMode
  if (startsNewTurn !== undefined) message.startsNewTurn = startsNewTurn
  if (dispatchOrigin) message.dispatchOrigin = dispatchOrigin
  return message
}

const isoTime = (now: number) => new Date(now).toISOString()

/**
 * Matches the kinds of activities that ask the user something or end a question. Events of these kinds contain
 * everything that the phone has to know about the question.
 */
export const QUESTION_ACTIVITY_KIND_PATTERN = /^(?:approval|user-input)\.(requested|resolved)$/

/** Whether the activity asks the user something, or ends such a question. */
export function isInteraction(activity: unknown): boolean {
  return isRecord(activity) && typeof activity.kind === 'string' && INTERACTION_KIND.test(activity.kind)
}

/** Also matches kinds that this version of the app doesn't know. */
const INTERACTION_KIND = /^[^.]+\.(requested|resolved)$/

export function isRunning(session: ThreadSession | null | undefined): boolean {
  if (!session) return false
  if (session.status === 'starting') return true
  return session.status === 'running' && session.activeTurnId != null
}

// Events that change a thread. Phones apply the first three themselves. They load the thread again after all others,
// and when the agent becomes idle.
import type {
  PendingInteraction,
  Thread,
  ThreadActivity,
  ThreadMessage,
  ThreadSession,
  ThreadSummary,
  ThreadTurn,
} from './workspaceTypes.ts'

export interface MessageSentPayload extends Omit<ThreadMessage, 'id'> {
  messageId: string
}

export type ThreadEvent =
  /** While `streaming` is true, `text` contains only the new part. The last event contains the complete text. */
  | { type: 'thread.message-sent'; payload: MessageSentPayload }
  | { type: 'thread.activity-appended'; payload: { activity: ThreadActivity } }
  | { type: 'thread.session-set'; payload: { session: ThreadSession | null } }
  | { type: 'thread.turn-changed'; payload: { turn: ThreadTurn } }
  | { type: 'thread.meta-updated'; payload: Partial<ThreadSummary> }
  /** Removes a message, the reply to it, and everything after that. */
  | { type: 'thread.rewound'; payload: { toMessageId: string; at: string } }

export function applyThreadEvent(thread: Thread, event: ThreadEvent): Thread {
  switch (event.type) {
    case 'thread.message-sent':
      return applyMessage(thread, event.payload)
    case 'thread.activity-appended':
      return applyActivity(thread, event.payload.activity)
    case 'thread.session-set':
      return { ...thread, session: event.payload.session }
    case 'thread.turn-changed': {
      const { turn } = event.payload
      return {
        ...thread,
        latestTurn: turn,
        updatedAt: turn.completedAt ?? turn.startedAt ?? turn.requestedAt,
      }
    }
    case 'thread.meta-updated':
      return { ...thread, ...event.payload }
    case 'thread.rewound':
      return rewindThread(thread, event.payload.toMessageId, event.payload.at)
  }
}

function applyMessage(thread: Thread, { messageId, ...update }: MessageSentPayload): Thread {
  const index = thread.messages.findLastIndex(message => message.id === messageId)
  const existing = thread.messages[index]
  if (!existing) {
    const message: ThreadMessage = { id: messageId, ...update }
    const messages = [...thread.messages, message]
    if (message.role !== 'user') return { ...thread, messages }
    return { ...thread, messages, latestUserMessageAt: update.createdAt, updatedAt: update.createdAt }
  }
  const text = update.streaming ? existing.text + update.text : update.text || existing.text
  const messages = thread.messages.with(index, {
    ...existing,
    text,
    attachments: update.attachments.length ? update.attachments : existing.attachments,
    turnId: update.turnId ?? existing.turnId,
    streaming: update.streaming,
    updatedAt: update.updatedAt,
  })
  return { ...thread, messages }
}

/**
 * Updates the pending approvals and questions together with the activities, so that they can't contradict each other.
 */
function applyActivity(thread: Thread, activity: ThreadActivity): Thread {
  const index = thread.activities.findLastIndex(each => each.id === activity.id)
  const activities = index < 0 ? [...thread.activities, activity] : thread.activities.with(index, activity)
  const [, interactionKind, newStatus] =
    /^(approval|user-input)\.(requested|resolved)$/.exec(activity.kind) ?? []
  if (!interactionKind) return { ...thread, activities }
  const requestId = String(activity.payload.requestId)
  const pendingInteractions = thread.pendingInteractions.map(each =>
    each.requestId === requestId && newStatus === 'resolved'
      ? { ...each, status: 'resolved' as const, resolvedAt: activity.createdAt }
      : each,
  )
  if (newStatus === 'requested') {
    pendingInteractions.push({
      requestId,
      kind: interactionKind === 'approval' ? 'approval' : 'user-input',
      status: 'pending',
      lifecycleGeneration: String(activity.payload.lifecycleGeneration ?? '1'),
      createdAt: activity.createdAt,
      resolvedAt: null,
    })
  }
  return { ...thread, activities, ...interactionFields(pendingInteractions), updatedAt: activity.createdAt }
}

function interactionFields(pendingInteractions: PendingInteraction[]) {
  const open = (kind: PendingInteraction['kind']) =>
    pendingInteractions.some(each => each.kind === kind && each.status === 'pending')
  return {
    pendingInteractions,
    hasPendingApprovals: open('approval'),
    hasPendingUserInput: open('user-input'),
  }
}

export type ChatHistory = Pick<Thread, 'messages' | 'activities'>

/**
 * Returns the part of a chat that remains if the message at `index` and everything after it are removed. Returns
 * everything if there is no such message.
 */
export function historyBefore({ messages, activities }: ChatHistory, index: number): ChatHistory {
  const first = messages[index]
  if (!first) return { messages, activities }
  if (first.dispatchMode !== 'queue') {
    // The time of a message comes from the phone, whose clock may differ. So compare it only if the message has started
    // no turn.
    const turnStart = activities.findIndex(
      ({ kind, payload }) => kind === 'turn.started' && payload.messageId === first.id,
    )
    return {
      messages: messages.slice(0, index),
      activities: activities.filter((activity, at) =>
        turnStart < 0 ? activity.createdAt < first.createdAt : at < turnStart,
      ),
    }
  }
  // While a message is queued, the agent still works on earlier messages. Keep that work: remove only the turns that
  // this message and later ones have started.
  const turnStarts = activities.filter(({ kind }) => kind === 'turn.started')
  const removedIds = new Set<unknown>(messages.slice(index).map(({ id }) => id))
  let firstRemoved = turnStarts.find(({ payload }) => removedIds.has(payload.messageId))
  if (turnStarts.at(-1)?.payload.messageId === undefined) {
    // Turns in existing data folders don't have the id of their message. Remove those after the turn that last replied.
    const runningTurnId = messages.slice(0, index).findLast(({ turnId }) => turnId)?.turnId
    firstRemoved = turnStarts[turnStarts.findIndex(({ turnId }) => turnId === runningTurnId) + 1]
  }
  const remaining = firstRemoved ? activities.slice(0, activities.indexOf(firstRemoved)) : activities
  const turnIds = new Set(remaining.map(({ turnId }) => turnId))
  const lastReply = messages.findLastIndex(({ role, turnId }) => role === 'assistant' && turnIds.has(turnId))
  return {
    messages: messages.filter(
      ({ dispatchMode }, at) => at < index || (at <= lastReply && dispatchMode !== 'queue'),
    ),
    activities: remaining,
  }
}

function rewindThread(thread: Thread, toMessageId: string, at: string): Thread {
  const index = thread.messages.findIndex(message => message.id === toMessageId)
  if (index < 0) return thread
  const { messages, activities } = historyBefore(thread, index)
  const requestIds = new Set(activities.map(activity => activity.payload.requestId))
  const remaining = thread.pendingInteractions.filter(each => requestIds.has(each.requestId))
  const latestUserMessageAt = messages.findLast(message => message.role === 'user')?.createdAt ?? null
  return {
    ...thread,
    messages,
    activities,
    ...interactionFields(remaining),
    latestUserMessageAt,
    updatedAt: at,
  }
}

export function summarizeThread(thread: Thread): ThreadSummary {
  const { messages: _, activities: __, pendingInteractions: ___, ...summary } = thread
  return summary
}

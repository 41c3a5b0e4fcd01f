// What the user can do in a conversation. The expected result of each action is shown immediately, and the computer's
// next update corrects it if necessary.
import { extractQuestionWording } from '@/tarn/adapter/answerQuestion'
import type { Turn, TurnItem, UsageLimit } from '@/tarn/conversation/conversationTypes'
import { connectionLostError, deliveryStatus } from '@/tarn/link/requestErrors'
import { type Attachment, toWire } from '@/tarn/outgoing/attachments'
import { sameList } from '@/tarn/reuseUnchangedItems'
import { createPendingEntry, markMessageDelivered, type PendingEntry } from './pendingMessages'
import { refreshConversation } from './refreshConversation'
import type { SharedWorkspaceServices } from './sharedWorkspaceServices'
import type { ConversationOperations } from './useWorkspace'

const START_GRACE_MS = 5000
const STOP_SETTLE_MS = 450
const PENDING_TURN_MS = 5000
const OLDER_PAGE_SIZE = 20

type Operations = Omit<ConversationOperations, 'watch'>

export function createConversationOperations(services: SharedWorkspaceServices): Operations {
  const { conversations } = services
  const recovering = new Set<string>()
  /** The running requests for older turns, by conversation id. */
  const loadingOlder = new Map<string, Promise<void>>()
  return {
    async sendMessage(id, text, attachments, options, beforeSend) {
      const { turns: before, pending: earlierPending } = conversations.getState(id)
      const at = services.clock.now()
      const isStillPaired = services.trackStillPaired()
      const { messageId, retry } = options
      let pending = createPendingEntry(id, { text, attachments, at, messageId, earlierTurns: before, retry })
      // Cancel the check whether a stopped agent has really stopped. From now on, the agent may be working on the new
      // message.
      services.stoppingChats.get(id)?.()
      services.stoppingChats.delete(id)
      conversations.updateState(id, { pending: [...earlierPending, pending] })
      const replacePending = (next: PendingEntry | null) => {
        const { pending: all } = conversations.getState(id)
        if (!all.includes(pending)) return
        conversations.updateState(id, {
          pending: all.flatMap(each => (each === pending ? (next ?? []) : each)),
        })
        pending = next ?? pending
      }
      try {
        await beforeSend()
        // Stop if the phone was paired with another computer meanwhile, because this conversation doesn't belong to
        // that computer.
        if (!isStillPaired()) throw connectionLostError()
        const params = { conversationId: id, text, ...attachmentParams(attachments), ...options }
        await services.command('conversation.send', params, messageId)
      } catch (failure) {
        replacePending(null)
        throw failure
      }
      replacePending(markMessageDelivered(pending))
      await refreshConversation(services, id)
      // Keep the pending turn until the computer reports its own turn for the message. Otherwise, the message would
      // disappear for a moment.
      const removePendingLater = () =>
        services.runAfterDelay(PENDING_TURN_MS, () =>
          services.isLatestStateAvailable(id) ? replacePending(null) : removePendingLater(),
        )
      removePendingLater()
    },

    async startSession(projectId, text, options, attachments, beforeSend) {
      const at = services.clock.now()
      const isStillPaired = services.trackStillPaired()
      const extendStartGrace = (id: string) =>
        services.startGrace.set(id, services.clock.now() + START_GRACE_MS)
      const { messageId, threadId } = options
      // The chat's screen is already open, but the computer doesn't have the chat yet. Don't show an error for this.
      extendStartGrace(threadId)
      await beforeSend()
      if (!isStillPaired()) throw connectionLostError()
      const start = { ...(projectId && { projectId }), text, ...attachmentParams(attachments), ...options }
      const startRequest = services.command('session.start', start, messageId)
      const mayExist = startRequest.then(
        () => true,
        failure => deliveryStatus(failure) !== 'refused',
      )
      services.startingChats.set(threadId, mayExist)
      mayExist.then(() => services.startingChats.delete(threadId))
      await startRequest
      extendStartGrace(threadId)
      conversations.updateState(threadId, {
        error: null,
        // Show the chat as busy until the computer reports its state. It may have done so already, before this
        // response.
        ...(!conversations.getState(threadId).known && { busy: true }),
        pending: [
          markMessageDelivered(
            createPendingEntry(threadId, { text, attachments, at, messageId, startsChat: true }),
          ),
        ],
      })
      services.connection.value().refresh()
    },

    stop: id => stopWork(services, id),

    async answerQuestion(id, prompt, reply) {
      const { requestId } = prompt
      const markAnswered = conversations.createQuestionAnsweredCallback(id, requestId)
      const answer = { requestId, reply, seen: extractQuestionWording(prompt) }
      await services.sendCommand('session.answerQuestion', { conversationId: id, ...answer })
      markAnswered()
    },

    async keepQuestionOpen(id, requestId) {
      await services.sendCommand('session.keepQuestionOpen', { conversationId: id, requestId })
    },

    async recoverUsage(id, { token }: UsageLimit, enabled) {
      if (recovering.has(id)) return
      recovering.add(id)
      try {
        if (enabled === undefined)
          await services.command('session.resumeUsage', { conversationId: id, token })
        else await services.sendCommand('session.resumeUsageAtReset', { conversationId: id, token, enabled })
      } finally {
        recovering.delete(id)
        refreshConversation(services, id)
      }
    },

    reloadConversation(id) {
      conversations.updateState(id, { error: null })
      // Closing the watch makes `WatchLoop` load the complete conversation and open a new watch.
      services.watches.get(id)?.close()
    },

    async loadOlder(id) {
      const firstShownTurnId = () => {
        const { history, turns } = conversations.getState(id)
        return (history?.turns[0] ?? turns?.[0])?.id
      }
      const before = firstShownTurnId()
      if (before === undefined) return
      const load = async () => {
        try {
          const page = await services.command('conversation.older', {
            conversationId: id,
            before,
            limit: OLDER_PAGE_SIZE,
          })
          // Drop this page if the first displayed turn has changed meanwhile, because the page would leave a gap.
          if (firstShownTurnId() !== before) return
          const later = conversations.getState(id).history?.turns ?? []
          conversations.updateState(id, { history: { turns: [...page.turns, ...later], older: page.older } })
          const [first] = page.turns
          if (first) services.watches.get(id)?.includeTurnsFrom(first.id)
        } finally {
          // Delete the entry right here, because screens request the next page as soon as they show this one.
          loadingOlder.delete(id)
        }
      }
      const loading = loadingOlder.get(id) ?? load()
      loadingOlder.set(id, loading)
      await loading
    },
  }
}

function attachmentParams(attachments: readonly Attachment[]) {
  return attachments.length > 0 ? { attachments: toWire(attachments) } : {}
}

async function stopWork(services: SharedWorkspaceServices, id: string): Promise<void> {
  const { conversations, stoppingChats } = services
  const isStillPaired = services.trackStillPaired()
  let cancelTimer = () => {}
  const cancelCheck = () => cancelTimer()
  const isStillBusy = async () => {
    await refreshConversation(services, id)
    if (stoppingChats.get(id) !== cancelCheck || !isStillPaired()) return false
    const { busy } = conversations.getState(id)
    // The queue runner needs to know about this stop only for messages that are queued already. Later ones will wait
    // for another turn, which may be interrupted for another reason.
    if (!busy && services.outgoing.queue.messages.ofChat(id).length === 0) stoppingChats.delete(id)
    return busy
  }
  stoppingChats.get(id)?.()
  // Set this before the computer responds, because the user may send a message in the meantime.
  stoppingChats.set(id, cancelCheck)
  await services.sendCommand('session.cancel', { conversationId: id })
  if (!(await isStillBusy())) return
  cancelTimer = services.runAfterDelay(STOP_SETTLE_MS, async () => {
    if (!(await isStillBusy())) return
    // Some agents take seconds to stop. The user may continue the turn then, which doesn't remove the chat.
    if (services.outgoing.queue.messages.ofChat(id).length === 0) stoppingChats.delete(id)
    // The agent was told to stop, so show it as idle, even if the event that ends its last turn is missing.
    const { turns } = conversations.getState(id)
    conversations.updateState(id, {
      busy: false,
      pending: [],
      turns: turns && sameList(turns, turns.map(withoutLiveHeaders)),
    })
  })
}

function withoutLiveHeaders(turn: Turn): Turn {
  if (!turn.items.some(item => item.type === 'header' && item.live)) return turn
  const items = turn.items.map((item): TurnItem => {
    if (item.type !== 'header' || !item.live) return item
    const { type, id, startedAt, model, harness, entries, workedMs } = item
    return { type, id, startedAt, model, harness, entries, live: false, durationMs: workedMs }
  })
  return { ...turn, items }
}

// What the user can do in a conversation. What he did shows at once, and the computer's word corrects it.
import { wordingOf } from '@/tarn/adapter/answers'
import type { Turn, TurnItem, UsageLimit } from '@/tarn/conversation/types'
import { deliveryAfter, dropped } from '@/tarn/link/failures'
import { type Attachment, toWire } from '@/tarn/outgoing/attachments'
import { heldList } from '@/tarn/sameItems'
import { refreshConversation } from './fullRead'
import { delivered, type PendingEntry, pendingEntry } from './pendingTurn'
import type { ConversationOperations } from './useWorkspace'
import type { WorkspaceCore } from './workspaceCore'

const START_GRACE_MS = 5000
const STOP_SETTLES_MS = 450
const ARRIVAL_MS = 5000
const OLDER_PAGE = 20

type Operations = Omit<ConversationOperations, 'watch'>

export function conversationOperations(core: WorkspaceCore): Operations {
  const { conversations } = core
  const recovering = new Set<string>()
  const loadingOlder = new Set<string>()
  return {
    async sendMessage(id, text, attachments, options, mayLeave) {
      const { turns: before, pending: sent } = conversations.get(id)
      const at = core.clock.now()
      const isSame = core.notePairing()
      const { messageId, retry } = options
      let pending = pendingEntry(id, { text, attachments, at, messageId, before, retry })
      // What works from now on is no longer the turn that was told to stop.
      core.settling.get(id)?.()
      core.settling.delete(id)
      conversations.change(id, { pending: [...sent, pending] })
      const become = (next: PendingEntry | null) => {
        const { pending: all } = conversations.get(id)
        if (!all.includes(pending)) return
        conversations.change(id, { pending: all.flatMap(each => (each === pending ? (next ?? []) : each)) })
        pending = next ?? pending
      }
      try {
        await mayLeave()
        // Another computer would not know the conversation, or would know another one by its name.
        if (!isSame()) throw dropped()
        const said = { conversationId: id, text, ...wired(attachments), ...options }
        await core.command('conversation.send', said, messageId)
      } catch (failure) {
        become(null)
        throw failure
      }
      become(delivered(pending))
      await refreshConversation(core, id)
      // The computer has it, and its own turn with it is a moment away: until then the message must not vanish.
      const forgetSoon = () => core.later(ARRIVAL_MS, () => (core.hearsOf(id) ? become(null) : forgetSoon()))
      forgetSoon()
    },

    async startSession(projectId, text, options, attachments, mayLeave) {
      const at = core.clock.now()
      const isSame = core.notePairing()
      const isStarting = (id: string) => core.startGrace.set(id, core.clock.now() + START_GRACE_MS)
      const { messageId, threadId } = options
      // Its screen stands already, and asks for it until it is there.
      isStarting(threadId)
      await mayLeave()
      if (!isSame()) throw dropped()
      const start = { ...(projectId && { projectId }), text, ...wired(attachments), ...options }
      const begun = core.command('session.start', start, messageId)
      const mayBeThere = begun.then(
        () => true,
        failure => deliveryAfter(failure) !== 'refused',
      )
      core.beginning.set(threadId, mayBeThere)
      mayBeThere.then(() => core.beginning.delete(threadId))
      await begun
      isStarting(threadId)
      conversations.change(threadId, {
        error: null,
        // The agent may have been quicker than this answer.
        ...(!conversations.get(threadId).known && { busy: true }),
        pending: [delivered(pendingEntry(threadId, { text, attachments, at, messageId, begins: true }))],
      })
      core.connection.value().refresh()
    },

    stop: id => stopWork(core, id),

    async answerQuestion(id, asked, reply) {
      const { requestId } = asked
      const hide = conversations.answering(id, requestId)
      const answer = { requestId, reply, seen: wordingOf(asked) }
      await core.sendCommand('session.answerQuestion', { conversationId: id, ...answer })
      hide()
    },

    async keepQuestionOpen(id, requestId) {
      await core.sendCommand('session.keepQuestionOpen', { conversationId: id, requestId })
    },

    async recoverUsage(id, { token }: UsageLimit, enabled) {
      if (recovering.has(id)) return
      recovering.add(id)
      try {
        if (enabled === undefined) await core.command('session.resumeUsage', { conversationId: id, token })
        else await core.sendCommand('session.resumeUsageAtReset', { conversationId: id, token, enabled })
      } finally {
        recovering.delete(id)
        refreshConversation(core, id)
      }
    },

    readAgain(id) {
      conversations.change(id, { error: null })
      // Whoever follows it reads it whole, then follows it anew.
      core.watches.get(id)?.close()
    },

    async loadOlder(id) {
      const firstShown = () => {
        const { history, turns } = conversations.get(id)
        return (history?.turns[0] ?? turns?.[0])?.id
      }
      const before = firstShown()
      if (before === undefined || loadingOlder.has(id)) return
      loadingOlder.add(id)
      try {
        const page = await core.command('conversation.older', {
          conversationId: id,
          before,
          limit: OLDER_PAGE,
        })
        // The chat may begin elsewhere by now: the page would stand before a gap.
        if (firstShown() !== before) return
        const later = conversations.get(id).history?.turns ?? []
        conversations.change(id, { history: { turns: [...page.turns, ...later], older: page.older } })
        const [first] = page.turns
        if (first) core.watches.get(id)?.widen(first.id)
      } finally {
        loadingOlder.delete(id)
      }
    },
  }
}

function wired(attachments: readonly Attachment[]) {
  return attachments.length > 0 ? { attachments: toWire(attachments) } : {}
}

async function stopWork(core: WorkspaceCore, id: string): Promise<void> {
  const { conversations, settling } = core
  const isSame = core.notePairing()
  const isStillBusy = async () => {
    await refreshConversation(core, id)
    return conversations.get(id).busy && isSame()
  }
  settling.get(id)?.()
  settling.delete(id)
  await core.sendCommand('session.cancel', { conversationId: id })
  if (!(await isStillBusy())) return
  const settle = async () => {
    const isBusy = await isStillBusy()
    const isWanted = settling.get(id) === stopWaiting
    if (isWanted) settling.delete(id)
    if (!isWanted || !isBusy) return
    // The agent was told to stop; that its last word is missing must not look like work.
    const { turns } = conversations.get(id)
    conversations.change(id, {
      busy: false,
      pending: [],
      turns: turns && heldList(turns, turns.map(ended)),
    })
  }
  const stopWaiting = core.later(STOP_SETTLES_MS, settle)
  settling.set(id, stopWaiting)
}

function ended(turn: Turn): Turn {
  if (!turn.items.some(item => item.type === 'header' && item.live)) return turn
  const items = turn.items.map((item): TurnItem => {
    if (item.type !== 'header' || !item.live) return item
    const { type, id, startedAt, model, harness, entries, workedMs } = item
    return { type, id, startedAt, model, harness, entries, live: false, durationMs: workedMs }
  })
  return { ...turn, items }
}

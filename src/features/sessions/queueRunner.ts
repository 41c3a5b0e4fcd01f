// Looks after the chats in which messages wait behind a turn, wherever the user is: of the chat on screen the phone
// knows how it stands, and of the others it asks the computer once they seem free.
import type { Stop } from '@/tarn/clock'
import { isApprovalPrompt } from '@/tarn/conversation/question'
import type { QuestionPrompt, Turn, UsageLimit } from '@/tarn/conversation/types'
import type { MessageSender } from '@/tarn/outgoing/courier'
import { draftKey } from '@/tarn/outgoing/drafts'
import type { ChatSendReadiness, SendQueuedMessage } from '@/tarn/outgoing/messageQueue'
import { createRoomMessage, roomConversationId, roomIdOfQueue } from '@/tarn/outgoing/roomMessages'
import { computerFingerprintOfScope, currentPairingScope } from '@/tarn/pairing/pairingScope'
import { computerNow } from '@/ui/time/computerClock'
import { isDeletedRoomError } from './courier'
import { tarnbotConversationId } from './useWorkspace'
import type { WorkspaceCore } from './workspaceCore'

/** After an answer that the lists would not correct: they don't tell of every chat. */
const CHAT_RECHECK_MS = 5000
const ROOM_RECHECK_MS = 1000
/** Of a turn that ended later, the phone may know only half: it can seem to have failed. */
const SETTLED_MS = 30_000

interface ChatCheck {
  /** What it was asked for: it is asked again when something of that changed. */
  readonly basis: string
  readonly status: ChatSendReadiness
  readonly send?: SendQueuedMessage
  /** The lists tell when that changes. */
  readonly hasListUpdates?: boolean
}

type CheckResult = Omit<ChatCheck, 'basis'>

/** `isRemoved` for a chat that the user has archived or deleted. */
export function startQueueRunner(
  core: WorkspaceCore,
  courier: MessageSender,
  isRemoved: (conversationId: string) => boolean,
): Stop {
  const runner = new QueueRunner(core, courier, isRemoved)
  const stops = [
    core.connection.subscribe(runner.update),
    core.conversations.subscribe(runner.update),
    core.outgoing.queue.messages.subscribe(runner.update),
    core.outgoing.outbox.messages.subscribe(runner.update),
  ]
  runner.update()
  return () => {
    for (const stop of stops) stop()
    runner.end()
  }
}

class QueueRunner {
  private readonly checks = new Map<string, ChatCheck>()
  private readonly timers = new Map<string, Stop>()
  private hasEnded = false
  private readonly core: WorkspaceCore
  private readonly courier: MessageSender
  private readonly isRemoved: (conversationId: string) => boolean

  constructor(core: WorkspaceCore, courier: MessageSender, isRemoved: QueueRunner['isRemoved']) {
    this.core = core
    this.courier = courier
    this.isRemoved = isRemoved
  }

  end(): void {
    this.hasEnded = true
    for (const stop of this.timers.values()) stop()
    for (const id of this.chatsWithQueue()) this.core.outgoing.queue.removeChatStatus(id)
  }

  readonly update = (): void => {
    const { queue, outbox } = this.core.outgoing
    const online = this.courier.isOnline()
    // What was heard before the link broke may be over.
    if (!online) this.checks.clear()
    for (const conversationId of this.chatsWithQueue()) {
      if (this.hasEnded) return
      const roomId = roomIdOfQueue(conversationId)
      const { status: standing, send = message => outbox.submitMessage(message) } = online
        ? this.currentCheck(conversationId)
        : UNKNOWN
      const fingerprint = computerFingerprintOfScope(currentPairingScope())
      queue.updateChatStatus({
        conversationId,
        status: standing,
        online,
        send,
        onRefused: failure => this.courier.onRefused(failure, conversationId),
        ...(roomId !== null && { draftKey: draftKey(fingerprint, roomConversationId(roomId)) }),
      })
    }
  }

  private chatsWithQueue(): Set<string> {
    return new Set(
      this.core.outgoing.queue.messages.ofCurrentPairing().map(({ conversationId }) => conversationId),
    )
  }

  private currentCheck(id: string): CheckResult {
    const { watches, syncedChats, outgoing } = this.core
    if (this.isRemoved(id)) return STUCK
    const listed = this.listedState(id)
    const isOpen = syncedChats.has(id)
    if (!isOpen && watches.has(id)) return UNKNOWN
    const standing = isOpen ? this.openChatStatus(id) : listed?.isBusy ? 'busy' : 'free'
    if (standing === 'busy') {
      // Its agent may be told to rest until the turn is over.
      this.checks.delete(id)
      return { status: standing }
    }
    const waiting = outgoing.queue.messages.ofChat(id).map(message => message.id)
    const basis = JSON.stringify([waiting, isOpen && standing, listed])
    const lastCheck = this.checks.get(id)
    if (lastCheck?.basis === basis) return lastCheck
    // Whoever writes on before the answer has seen that it is stuck.
    const newCheck: ChatCheck = { basis, status: standing === 'stuck' ? 'resting' : 'unknown' }
    this.checks.set(id, newCheck)
    void this.runCheck(id, newCheck)
    return newCheck
  }

  private openChatStatus(id: string): ChatSendReadiness {
    const { turns, ...state } = this.core.conversations.getState(id)
    return chatStatusForQueue({ ...state, turns: turns ?? [] })
  }

  /** As the lists tell of it; undefined for one that is in none, as archived chats and rooms are. */
  private listedState(id: string) {
    const { sessions, tarnbots, hubChats = [] } = this.core.connection.value().catalog
    const session = sessions.find(each => each.id === id)
    if (session) return { isBusy: session.busy, at: session.updatedAt }
    const hubChat = hubChats.find(each => each.id === id)
    if (hubChat) return { isBusy: hubChat.busy }
    const tarnbot = tarnbots.find(each => tarnbotConversationId(each.id) === id)
    return tarnbot && { isBusy: tarnbot.status === 'working', at: tarnbot.lastActiveAt }
  }

  private async runCheck(id: string, pendingCheck: ChatCheck): Promise<void> {
    const roomId = roomIdOfQueue(id)
    const result = roomId === null ? this.checkChat(id) : this.checkRoom(roomId)
    const answer = await result.catch(() => UNKNOWN)
    if (this.hasEnded || this.checks.get(id) !== pendingCheck) return
    const finishedCheck: ChatCheck = { ...answer, basis: pendingCheck.basis }
    this.checks.set(id, finishedCheck)
    this.update()
    if (finishedCheck.hasListUpdates || this.checks.get(id) !== finishedCheck) return
    // Where the message before is still on its way, a chat only seems free.
    if (finishedCheck.status === 'free' && !this.core.outgoing.queue.isLastMessagePending(id)) return
    this.timers.get(id)?.()
    const checkAgain = () => {
      this.checks.delete(id)
      this.update()
    }
    this.timers.set(
      id,
      this.core.clock.after(roomId === null ? CHAT_RECHECK_MS : ROOM_RECHECK_MS, checkAgain),
    )
  }

  private async checkChat(conversationId: string): Promise<CheckResult> {
    const since = computerNow(this.core.outgoing.queue.lastMessageWrittenAt(conversationId))
    const { rest } = await this.core.command('projectHubs.restIn', { conversationId, since })
    if (rest !== null)
      return rest === 'paused' ? { status: 'resting' } : { status: 'stuck', hasListUpdates: true }
    // The phone knows how it stands, and looks whenever that changes.
    if (this.core.syncedChats.has(conversationId)) {
      const standing = this.openChatStatus(conversationId)
      return { status: standing, hasListUpdates: standing === 'stuck' }
    }
    const read = await this.core.command('conversation.read', { conversationId })
    const standing = chatStatusForQueue(read)
    const session = this.core.connection.value().catalog.sessions.find(({ id }) => id === conversationId)
    if (!session || read.archived) return { status: standing, hasListUpdates: !session && read.archived }
    // Reading on, the phone would take the whole chat anew each minute.
    const isSettled = computerNow(this.core.clock.now()) - session.updatedAt > SETTLED_MS
    return { status: standing, hasListUpdates: standing === 'stuck' && !session.finished && isSettled }
  }

  private async checkRoom(roomId: string): Promise<CheckResult> {
    const { outbox } = this.core.outgoing
    const room = await this.core.command('tarnbot.room', { roomId }).catch(async failure => {
      if (await isDeletedRoomError(failure)) return null
      throw failure
    })
    // What is said to a group that is gone comes back.
    if (!room) {
      const conversationId = roomConversationId(roomId)
      return { status: 'free', send: message => outbox.submitMessage({ ...message, conversationId }) }
    }
    const { question, deliveries, working } = room
    // Behind a member who waits for the user, a message would wait for ever.
    const isBusy = question ? deliveries.some(({ state }) => state === 'running') : working
    return {
      status: isBusy ? 'busy' : 'free',
      send: message =>
        outbox.submitMessage({ ...createRoomMessage(room, message), createdAt: message.createdAt }),
    }
  }
}

const UNKNOWN: CheckResult = { status: 'unknown' }
const STUCK: CheckResult = { status: 'stuck' }

interface ReportedChatState {
  readonly busy: boolean
  readonly question: QuestionPrompt | null
  readonly usageLimit: UsageLimit | null
  readonly turns: readonly Turn[]
  readonly archived?: boolean
}

/** A message would be taken for a no by an agent that waits for consent. */
export function chatStatusForQueue({
  busy,
  question,
  usageLimit,
  turns,
  archived,
}: ReportedChatState): ChatSendReadiness {
  if (busy || (question && isApprovalPrompt(question))) return 'busy'
  // In an archived chat an agent would begin to work where nobody looks.
  return archived || usageLimit || hasFailed(turns.at(-1)) ? 'stuck' : 'free'
}

/** What the user stopped has not failed: what he wrote meanwhile is what he wants instead. */
const hasFailed = (turn?: Turn) =>
  turn?.items.some(item => item.type === 'outcome' && item.state !== 'stopped') ?? false

// Sends the queued messages of all chats. For chats that aren't on screen, it asks the computer for their state as soon
// as they seem free.
import type { Stop } from '@/tarn/clock'
import type { QuestionPrompt, Turn, UsageLimit } from '@/tarn/conversation/conversationTypes'
import { waitsForApproval } from '@/tarn/conversation/question'
import type { ChatSendReadiness, SendQueuedMessage } from '@/tarn/outgoing/chatMessageQueue'
import { draftKey } from '@/tarn/outgoing/drafts'
import type { OutgoingMessageSender } from '@/tarn/outgoing/messageSender'
import { createRoomMessage, roomConversationId, roomIdFromQueueId } from '@/tarn/outgoing/roomMessages'
import { computerFingerprintOfScope, currentPairingScope } from '@/tarn/pairing/pairingStorageScope'
import { parseIsoTime } from '@/tarn/tools/payloadValues'
import { estimateComputerTime } from '@/ui/time/computerClock'
import { isDeletedRoomError } from './outgoingMessageSender'
import type { SharedWorkspaceServices } from './sharedWorkspaceServices'
import { isTarnbotConversation, tarnbotConversationId } from './useWorkspace'

/** Delay before a chat is checked again if the lists don't report its changes. Not every chat is in the lists. */
const CHAT_RECHECK_MS = 5000
const ROOM_RECHECK_MS = 1000
/**
 * How long after the end of a turn the phone certainly has all of its data. Before that, the turn can look as if it had
 * failed.
 */
const SETTLED_MS = 30_000

interface ChatCheck {
  /** The data on which this check is based. If any of it changes, the chat is checked again. */
  readonly basis: string
  readonly readiness: ChatSendReadiness
  readonly send?: SendQueuedMessage
  /** True if the computer's lists report when the result changes, so that the chat needs no further checks. */
  readonly hasListUpdates?: boolean
}

type CheckResult = Omit<ChatCheck, 'basis'>

interface ListedChatState {
  readonly isBusy: boolean
  /** When the chat last changed. The chats of hubs are listed without this time. */
  readonly at?: number
  readonly isFinished?: boolean
  /** True if a Tarnbot, or one of its workers, waits for the user. */
  readonly isWaiting?: boolean
}

/**
 * Starts sending the queued messages. `isChatRemoved` returns true for a chat that the user has archived or deleted.
 */
export function startQueueRunner(
  services: SharedWorkspaceServices,
  messageSender: OutgoingMessageSender,
  isChatRemoved: (conversationId: string) => boolean,
): Stop {
  const runner = new QueueRunner(services, messageSender, isChatRemoved)
  const stops = [
    services.connection.subscribe(runner.update),
    services.conversations.subscribe(runner.update),
    services.outgoing.queue.messages.subscribe(runner.update),
    services.outgoing.outbox.messages.subscribe(runner.update),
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
  private readonly services: SharedWorkspaceServices
  private readonly messageSender: OutgoingMessageSender
  private readonly isChatRemoved: (conversationId: string) => boolean

  constructor(
    services: SharedWorkspaceServices,
    messageSender: OutgoingMessageSender,
    isChatRemoved: QueueRunner['isChatRemoved'],
  ) {
    this.services = services
    this.messageSender = messageSender
    this.isChatRemoved = isChatRemoved
  }

  end(): void {
    this.hasEnded = true
    for (const stop of this.timers.values()) stop()
    for (const id of this.chatsWithQueue()) this.services.outgoing.queue.stopSendingInChat(id)
  }

  readonly update = (): void => {
    const { queue, outbox } = this.services.outgoing
    const online = this.messageSender.isOnline()
    // While offline, drop all checks, because their results may be outdated when the connection is back.
    if (!online) this.checks.clear()
    for (const conversationId of this.chatsWithQueue()) {
      if (this.hasEnded) return
      const roomId = roomIdFromQueueId(conversationId)
      const { readiness, send = message => outbox.submitMessage(message) } = online
        ? this.currentCheck(conversationId)
        : UNKNOWN
      const fingerprint = computerFingerprintOfScope(currentPairingScope())
      queue.updateSendReadiness({
        conversationId,
        readiness,
        online,
        send,
        onRefused: failure => this.messageSender.onRefused(failure, conversationId),
        ...(roomId !== null && { draftKey: draftKey(fingerprint, roomConversationId(roomId)) }),
      })
    }
  }

  private chatsWithQueue(): Set<string> {
    return new Set(
      this.services.outgoing.queue.messages.ofCurrentPairing().map(({ conversationId }) => conversationId),
    )
  }

  private currentCheck(id: string): CheckResult {
    const { watches, syncedChats, outgoing } = this.services
    if (this.isChatRemoved(id)) return STUCK
    const listed = this.listedState(id)
    const isOpen = syncedChats.has(id)
    if (!isOpen && watches.has(id)) return UNKNOWN
    const readiness = isOpen ? this.openChatReadiness(id) : listed?.isBusy ? 'busy' : 'free'
    if (readiness === 'busy') {
      // Check again after this turn, because the agent may be paused before the turn ends.
      this.checks.delete(id)
      return { readiness }
    }
    const waiting = outgoing.queue.messages.ofChat(id).map(message => message.id)
    const basis = JSON.stringify([waiting, isOpen && readiness, listed])
    const lastCheck = this.checks.get(id)
    if (lastCheck?.basis === basis) return lastCheck
    // Preliminary value until the check ends. For an open chat that looks stuck, use "resting", so that its queue
    // continues if the user writes another message meanwhile.
    const newCheck: ChatCheck = { basis, readiness: readiness === 'stuck' ? 'resting' : 'unknown' }
    this.checks.set(id, newCheck)
    void this.runCheck(id, newCheck)
    return newCheck
  }

  private openChatReadiness(id: string): ChatSendReadiness {
    const { turns, ...state } = this.services.conversations.getState(id)
    const isStoppedByUser = this.services.stoppingChats.has(id)
    const since = this.lastMessageWrittenAt(id)
    return chatSendReadiness(id, { ...state, turns: turns ?? [] }, since, isStoppedByUser)
  }

  /** When the user last wrote in the chat, by the computer's clock. */
  private lastMessageWrittenAt(id: string): number {
    return estimateComputerTime(this.services.outgoing.queue.lastMessageWrittenAt(id))
  }

  /**
   * The state of a chat according to the lists. Undefined if the chat is in none of them, like archived chats and
   * rooms.
   */
  private listedState(id: string): ListedChatState | undefined {
    const { sessions, tarnbots, hubChats = [] } = this.services.connection.value().catalog
    const session = sessions.find(each => each.id === id)
    if (session) return { isBusy: session.busy, at: session.updatedAt, isFinished: session.finished }
    const hubChat = hubChats.find(each => each.id === id)
    if (hubChat) return { isBusy: hubChat.busy }
    const tarnbot = tarnbots.find(each => tarnbotConversationId(each.id) === id)
    if (!tarnbot) return undefined
    const { status, lastActiveAt } = tarnbot
    return { isBusy: status === 'working', at: lastActiveAt, isWaiting: status === 'needs-you' }
  }

  private async runCheck(id: string, pendingCheck: ChatCheck): Promise<void> {
    const roomId = roomIdFromQueueId(id)
    const result = roomId === null ? this.checkChat(id) : this.checkRoom(roomId)
    const checkResult = await result.catch(() => UNKNOWN)
    if (this.hasEnded || this.checks.get(id) !== pendingCheck) return
    const finishedCheck: ChatCheck = { ...checkResult, basis: pendingCheck.basis }
    this.checks.set(id, finishedCheck)
    this.update()
    if (finishedCheck.hasListUpdates || this.checks.get(id) !== finishedCheck) return
    // A free chat needs no further check. But while the previous message is still being sent, the chat only seems free,
    // so check it again.
    if (finishedCheck.readiness === 'free' && !this.services.outgoing.queue.isLastMessagePending(id)) return
    this.timers.get(id)?.()
    const checkAgain = () => {
      this.checks.delete(id)
      this.update()
    }
    this.timers.set(
      id,
      this.services.clock.after(roomId === null ? CHAT_RECHECK_MS : ROOM_RECHECK_MS, checkAgain),
    )
  }

  private async checkChat(conversationId: string): Promise<CheckResult> {
    const since = this.lastMessageWrittenAt(conversationId)
    const { rest: restState } = await this.services.command('projectHubs.restIn', { conversationId, since })
    if (restState !== null)
      return restState === 'paused' ? { readiness: 'resting' } : { readiness: 'stuck', hasListUpdates: true }
    // The phone knows the state of an open chat and is notified when it changes.
    if (this.services.syncedChats.has(conversationId)) {
      const readiness = this.openChatReadiness(conversationId)
      return { readiness, hasListUpdates: readiness === 'stuck' }
    }
    const conversation = await this.services.command('conversation.read', { conversationId })
    const isStoppedByUser = this.services.stoppingChats.has(conversationId)
    const readiness = chatSendReadiness(conversationId, conversation, since, isStoppedByUser)
    const { at, isFinished, isWaiting } = this.listedState(conversationId) ?? {}
    if (at === undefined || conversation.archivedAt) {
      const isStuckInArchive = readiness === 'stuck' && !!conversation.archivedAt
      return { readiness, hasListUpdates: at === undefined && isStuckInArchive }
    }
    // Don't check a stuck chat again once the phone certainly has all data of its last turn, because each check loads
    // the complete chat. The lists report when the chat continues.
    const isSettled = estimateComputerTime(this.services.clock.now()) - at > SETTLED_MS
    // The same applies to a Tarnbot that waits for the user, because the lists don't report it as working.
    const isAsking = isWaiting && readiness === 'busy' && conversation.question !== null
    const isStuck = readiness === 'stuck' && !isFinished
    return { readiness, hasListUpdates: (isStuck || isAsking) && isSettled }
  }

  private async checkRoom(roomId: string): Promise<CheckResult> {
    const { outbox } = this.services.outgoing
    const room = await this.services.command('tarnbot.room', { roomId }).catch(async failure => {
      if (await isDeletedRoomError(failure)) return null
      throw failure
    })
    // If the group no longer exists, send its messages anyway. Because they can't be delivered, they return to the
    // draft.
    if (!room) {
      const conversationId = roomConversationId(roomId)
      return { readiness: 'free', send: message => outbox.submitMessage({ ...message, conversationId }) }
    }
    const { question, deliveries, working } = room
    // A member who waits for the user doesn't count as busy. Otherwise, the message might never be sent.
    const isBusy = question ? deliveries.some(({ state }) => state === 'running') : working
    return {
      readiness: isBusy ? 'busy' : 'free',
      send: message =>
        outbox.submitMessage({ ...createRoomMessage(room, message), createdAt: message.createdAt }),
    }
  }
}

const UNKNOWN: CheckResult = { readiness: 'unknown' }
const STUCK: CheckResult = { readiness: 'stuck' }

interface ReportedChatState {
  readonly busy: boolean
  readonly question: QuestionPrompt | null
  readonly usageLimit: UsageLimit | null
  readonly turns: readonly Turn[]
  readonly archivedAt?: string | null
}

function chatSendReadiness(
  conversationId: string,
  { busy, question, usageLimit, turns, archivedAt }: ReportedChatState,
  lastMessageWrittenAt: number,
  isStoppedByUser: boolean,
): ChatSendReadiness {
  // A Tarnbot whose chat was archived continues in a new one, so its messages wait for that chat.
  const isTarnbotMoving = !!archivedAt && isTarnbotConversation(conversationId)
  // If any other chat was archived after the user last wrote in it, pass its messages to the outbox. They are refused
  // there and return to the draft for new chats, because the user could no longer reach them here.
  if (!isTarnbotMoving && parseIsoTime(archivedAt) > lastMessageWrittenAt) return 'free'
  // A chat that waits for an approval counts as busy, because the agent would take a message as a refusal.
  if (busy || (question && waitsForApproval(question))) return 'busy'
  return isTarnbotMoving || usageLimit || hasFailed(turns.at(-1), isStoppedByUser) ? 'stuck' : 'free'
}

/**
 * Whether a turn has failed or was interrupted, for example because Tarn was closed on the computer. A turn that the
 * user stopped doesn't count, because the user wants the queued messages to be handled instead. `isStoppedByUser` is
 * true if the user tapped "Stop" on this phone, because not every computer reports who stopped a turn.
 */
const hasFailed = (turn: Turn | undefined, isStoppedByUser: boolean) =>
  turn?.items.some(
    item => item.type === 'outcome' && !item.byUser && !(item.state === 'stopped' && isStoppedByUser),
  ) ?? false

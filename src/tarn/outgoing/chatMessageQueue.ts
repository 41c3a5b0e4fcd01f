// Messages that wait until the running turn of their chat has ended. After each turn, the first message is sent. The
// user can also send a message into the running turn, or delete it.
import type { AppMention } from '../appChatReference'
import type { Clock, Stop } from '../clock'
import { deliveryStatus } from '../link/requestErrors'
import { computerFingerprintOfScope, currentPairingScope } from '../pairing/pairingStorageScope'
import { wasEmergencyStoppedSince } from '../stopping/lastEmergencyStopAt'
import type { Attachment } from './attachments'
import { type ChatAndFieldDraftStore, draftKey } from './drafts'
import { deleteSavedContent, type FileStore } from './fileStore'
import { isSameContent, MessageRefusedError } from './outbox'
import { RetryScheduler } from './retryScheduler'
import { type StoredMessage, StoredMessages } from './storedMessages'
import type { TransactionalStore } from './transactionalStore'
import { type BrowserWindowRegistry, UnresponsiveWindowTracker } from './unresponsiveWindowTracker'
import type { AttachmentUploads } from './uploads'

export interface QueuedMessage extends StoredMessage {
  /** The browser window in which the message was written. */
  readonly window?: string
  /** In a group chat: the members who are asked to answer. */
  readonly picked?: readonly string[]
  /** Mentions of the picked members that the text lacks. */
  readonly missingMentions?: string
}

/** Returns the message with the text that it has once it was sent: all picked members are mentioned. */
export const withMissingMentions = (message: QueuedMessage): QueuedMessage => ({
  ...message,
  text: [message.missingMentions, message.text].filter(Boolean).join(' '),
})

export const QUEUE_KEY = 'tarn.mobile.queue'
/**
 * How long the queue waits for the turn of a sent message to start. A turn that hasn't started after this time won't
 * start any more.
 */
export const SETTLE_FALLBACK_MS = 10_000

interface QueueDependencies {
  readonly windows: BrowserWindowRegistry
  readonly store: TransactionalStore
  readonly files: FileStore
  readonly drafts: ChatAndFieldDraftStore
  readonly uploads: AttachmentUploads
  readonly clock: Clock
  newId(): string
  /** Whether an earlier message is still on its way to the conversation, possibly since before the app was started. */
  isSending(conversationId: string): boolean
}

/**
 * "stuck": the last turn failed or reached a limit, and the next message would fail, too. "resting": the user paused
 * the agent after writing the queued messages. In both cases, the queue waits for the user.
 */
export type ChatSendReadiness = 'unknown' | 'busy' | 'free' | 'stuck' | 'resting'

interface ChatWithQueuedMessages {
  readonly conversationId: string
  /** The draft to which a refused message returns. By default, this is the draft of the conversation. */
  readonly draftKey?: string
  readonly readiness: ChatSendReadiness
  readonly online: boolean
  readonly send: SendQueuedMessage
  onRefused(failure: unknown): void
}

/** Resolves once the outbox has stored the message, or the message has arrived. */
export type SendQueuedMessage = (message: QueuedMessage) => Promise<unknown>

/**
 * The turn that answers the last message that was sent. "handed" means that the message was sent, but the turn hasn't
 * started yet.
 */
interface AwaitedTurn {
  phase: 'handed' | 'running'
  readonly stop: Stop
}

export class ChatMessageQueue {
  readonly messages: StoredMessages<QueuedMessage>
  private readonly submitting = new Set<QueuedMessage>()
  private readonly awaitedTurns = new Map<string, AwaitedTurn>()
  private readonly chats = new Map<string, ChatWithQueuedMessages>()
  /** Chats that are "stuck" or "resting". The value is true if the user wants the next message to be sent anyway. */
  private readonly chatsWaitingForUser = new Map<string, boolean>()
  /** Chats whose state the computer has reported since the app was started. */
  private readonly chatsWithKnownReadiness = new Set<string>()
  /**
   * Chats in which the user wrote a message before the phone knew their status. The queue continues even if such a chat
   * is stuck, because the user had seen how the last turn ended.
   */
  private readonly continuedChats = new Set<string>()
  private readonly pausedChats = new Set<string>()
  /** When the user last queued a message in each chat. That message may already have been sent. */
  private readonly lastQueuedAt = new Map<string, number>()
  private readonly otherWindows: UnresponsiveWindowTracker
  private readonly retryScheduler: RetryScheduler
  private readonly dependencies: QueueDependencies

  constructor(dependencies: QueueDependencies) {
    this.dependencies = dependencies
    this.retryScheduler = new RetryScheduler(dependencies.clock)
    this.otherWindows = new UnresponsiveWindowTracker(dependencies, () => this.sendNextMessageInAllChats())
    this.messages = new StoredMessages<QueuedMessage>(
      dependencies.store,
      QUEUE_KEY,
      ({ window, picked, missingMentions }, message) => ({
        ...message,
        ...(typeof window === 'string' && { window }),
        ...(Array.isArray(picked) && { picked: picked.filter(each => typeof each === 'string') }),
        ...(typeof missingMentions === 'string' && { missingMentions }),
      }),
    )
  }

  enqueue(
    conversationId: string,
    text: string,
    attachments: readonly Attachment[] = [],
    appMention?: AppMention,
    recipients?: Pick<QueuedMessage, 'picked' | 'missingMentions'>,
  ): string {
    const owner = currentPairingScope()
    const id = this.dependencies.newId()
    const { own: window } = this.dependencies.windows
    const createdAt = this.dependencies.clock.now()
    const isWaitingForUser =
      this.chatsWaitingForUser.get(conversationId) === false ||
      wasEmergencyStoppedSince(this.lastMessageWrittenAt(conversationId), createdAt)
    this.lastQueuedAt.set(conversationId, createdAt)
    // A user who writes another message wants the chat to continue.
    if (this.chatsWaitingForUser.has(conversationId)) this.chatsWaitingForUser.set(conversationId, true)
    else if (!this.chatsWithKnownReadiness.has(conversationId)) this.continuedChats.add(conversationId)
    const message: QueuedMessage = {
      ...(owner !== null && { owner }),
      id,
      conversationId,
      text,
      attachments,
      ...(appMention && { appMention }),
      ...recipients,
      createdAt,
      ...(window && { window }),
    }
    // The user has seen how the last turn ended, so the new message comes before the older ones.
    if (isWaitingForUser) this.messages.prepend(message)
    else this.messages.add(message)
    this.sendNextMessage(conversationId)
    return id
  }

  removeQueued(messageId: string): void {
    const message = this.messages.find(messageId)
    if (!message || !this.messages.removeIfUnchanged(message)) return
    const { conversationId, createdAt } = message
    // After an emergency stop, the older messages wait for the user again.
    if (this.lastQueuedAt.get(conversationId) === createdAt) this.lastQueuedAt.delete(conversationId)
    for (const attachment of message.attachments) this.dependencies.uploads.cancelUpload(attachment)
    deleteSavedContent(this.dependencies.files, message.attachments)
  }

  /**
   * Removes the copy of a message that has arrived. Unlike `removeQueued`, this keeps the files on the computer, because
   * the arrived message uses them. Messages that were queued before the arrived one was sent aren't copies.
   */
  removeCopyOfArrivedMessage(arrived: StoredMessage): void {
    const copy = this.messages
      .ofChat(arrived.conversationId)
      .findLast(
        each => each.createdAt > arrived.createdAt && isSameContent(withMissingMentions(each), arrived),
      )
    if (!copy || !this.messages.removeIfUnchanged(copy)) return
    for (const { id } of copy.attachments) this.dependencies.uploads.forgetUpload(id)
    deleteSavedContent(this.dependencies.files, copy.attachments)
  }

  /** Call this for every chat with queued messages, whenever something about the chat has changed. */
  updateSendReadiness(chat: ChatWithQueuedMessages): void {
    const { conversationId, readiness } = chat
    this.chats.set(conversationId, chat)
    if (readiness === 'free' || readiness === 'busy') this.chatsWaitingForUser.delete(conversationId)
    else if (readiness !== 'unknown')
      this.chatsWaitingForUser.set(
        conversationId,
        this.chatsWaitingForUser.get(conversationId) ??
          (readiness === 'stuck' && this.continuedChats.has(conversationId)),
      )
    if (readiness !== 'unknown') {
      this.chatsWithKnownReadiness.add(conversationId)
      this.continuedChats.delete(conversationId)
    }
    const awaitedTurn = this.awaitedTurns.get(conversationId)
    if (awaitedTurn && readiness === 'busy') awaitedTurn.phase = 'running'
    const isOver = readiness !== 'unknown' && readiness !== 'busy'
    if (awaitedTurn?.phase === 'running' && isOver) this.releaseHeldMessages(conversationId)
    else this.sendNextMessage(conversationId)
  }

  /**
   * When the user last wrote in this chat. A new message shows that the user wants the whole queue to be sent,
   * including older messages.
   */
  lastMessageWrittenAt(conversationId: string): number {
    const times = this.messages.ofChat(conversationId).map(({ createdAt }) => createdAt)
    if (times.length === 0) return this.dependencies.clock.now()
    return Math.max(...times, this.lastQueuedAt.get(conversationId) ?? 0)
  }

  /** Whether the previous message is still being sent, or its turn hasn't ended yet. */
  isLastMessagePending(conversationId: string): boolean {
    return this.isSubmittingMessage(conversationId) || this.awaitedTurns.has(conversationId)
  }

  /** Stops sending the queued messages of a chat until the returned function is called. */
  pause(conversationId: string): Stop {
    this.pausedChats.add(conversationId)
    return () => {
      this.pausedChats.delete(conversationId)
      this.sendNextMessage(conversationId)
    }
  }

  stopSendingInChat(conversationId: string): void {
    this.chats.delete(conversationId)
  }

  /** Sends one message into the running turn. Never rejects. */
  async sendQueuedNow(
    id: string,
    send: SendQueuedMessage,
    onRefused: ChatWithQueuedMessages['onRefused'],
  ): Promise<void> {
    const message = this.messages.find(id)
    if (!message) return
    const { conversationId } = message
    const failure = await this.submit(message, send, this.chats.get(conversationId)?.draftKey, () =>
      this.holdMessagesUntilTurnEnd(conversationId),
    )
    if (failure && isOwn(message)) onRefused(failure)
    this.sendNextMessage(conversationId)
  }

  /**
   * Returns a message to the front of the queue, unless it is already there. It then waits for its own turn again, even
   * if it was supposed to join the running one.
   */
  readonly putBack = ({ steer: _, ...message }: QueuedMessage & { steer?: true }): void => {
    if (!this.messages.find(message.id, message.owner)) this.messages.prepend(message)
  }

  private async sendNextMessage(conversationId: string): Promise<void> {
    const chat = this.chats.get(conversationId)
    const [message] = this.messages.ofChat(conversationId)
    if (!chat || !message || !chat.online || this.retryScheduler.isRetryScheduled(conversationId)) return
    const createdAt = this.lastMessageWrittenAt(conversationId)
    if (wasEmergencyStoppedSince(createdAt, this.dependencies.clock.now())) return
    if (
      chat.readiness !== 'free' &&
      !(chat.readiness === 'stuck' && this.chatsWaitingForUser.get(conversationId))
    )
      return
    if (this.isSubmittingMessage(conversationId)) return
    if (this.dependencies.isSending(conversationId)) return this.holdMessagesUntilTurnEnd(conversationId)
    if (this.awaitedTurns.has(conversationId) || this.pausedChats.has(conversationId)) return
    if (this.otherWindows.shouldOtherWindowSendMessage(message, true)) return
    this.chatsWaitingForUser.delete(conversationId)
    const send: SendQueuedMessage = content => chat.send({ ...content, createdAt })
    const failure = await this.submit(message, send, chat.draftKey, () =>
      this.holdMessagesUntilTurnEnd(conversationId),
    )
    if (!failure) {
      this.retryScheduler.reset(conversationId)
    } else if (deliveryStatus(failure) === 'not sent') {
      this.retryScheduler.scheduleRetry(conversationId, () => this.sendNextMessage(conversationId))
    } else {
      if (isOwn(message)) chat.onRefused(failure)
      this.sendNextMessage(conversationId)
    }
  }

  /**
   * Returns the failure, if there was one. The message is then back in the queue or in its draft. `onSent` is called
   * before the next message can be sent.
   */
  private async submit(
    message: QueuedMessage,
    send: SendQueuedMessage,
    chatDraftKey?: string,
    onSent?: () => void,
  ): Promise<Error | null> {
    const { store, drafts } = this.dependencies
    this.submitting.add(message)
    try {
      // The message leaves the queue in the same write that adds it to the outbox.
      await store.transaction(() => {
        this.messages.removeIfUnchanged(message)
        return send(message)
      })
      onSent?.()
      return null
    } catch (reason) {
      const failure = reason instanceof Error ? reason : new Error(String(reason))
      if (failure instanceof MessageRefusedError) return failure
      if (deliveryStatus(failure) === 'not sent' && isOwn(message)) this.putBack(message)
      // The outbox may already have returned the message to the queue.
      else if (!this.messages.find(message.id, message.owner)) {
        const ownDraft = draftKey(computerFingerprintOfScope(message.owner), message.conversationId)
        drafts.restoreToDraft(chatDraftKey ?? ownDraft, message)
      }
      return failure
    } finally {
      this.submitting.delete(message)
    }
  }

  private sendNextMessageInAllChats(): void {
    for (const conversationId of this.chats.keys()) this.sendNextMessage(conversationId)
  }

  private isSubmittingMessage(conversationId: string): boolean {
    return [...this.submitting].some(message => message.conversationId === conversationId)
  }

  /**
   * Call this when a new turn is requested. Until it starts, the chat may seem free, and the next message would be sent
   * too early.
   */
  holdMessagesUntilTurnEnd(conversationId: string): void {
    this.awaitedTurns.get(conversationId)?.stop()
    const isBusy = this.chats.get(conversationId)?.readiness === 'busy'
    const stop = this.dependencies.clock.after(SETTLE_FALLBACK_MS, () =>
      this.releaseHeldMessages(conversationId),
    )
    this.awaitedTurns.set(conversationId, { phase: isBusy ? 'running' : 'handed', stop })
  }

  private releaseHeldMessages(conversationId: string): void {
    this.awaitedTurns.get(conversationId)?.stop()
    this.awaitedTurns.delete(conversationId)
    this.sendNextMessage(conversationId)
  }
}

const isOwn = ({ owner }: QueuedMessage) => owner !== undefined && owner === currentPairingScope()

// Messages that wait behind a chat's running turn. When the chat has come to rest the oldest goes, one for each
// turn; the user can also send one into the running turn, or drop it.
import type { AppMention } from '../appChatReference'
import type { Clock, Stop } from '../clock'
import { deliveryAfter } from '../link/failures'
import { currentPairingScope, fingerprintOf } from '../pairing/pairingScope'
import type { Attachment } from './attachments'
import { type Drafts, draftKey } from './drafts'
import { type KeptFiles, letGoOf } from './keptFiles'
import { MessageRefused } from './outbox'
import { Pauses } from './pauses'
import { type StoredMessage, StoredMessages } from './storedMessages'
import type { WholeStore } from './wholeStore'

export type QueuedMessage = StoredMessage

export const QUEUE_KEY = 'tarn.mobile.queue'
/** A turn that has not begun by then will not begin any more. */
export const SETTLE_FALLBACK_MS = 10_000

interface QueueFacilities {
  readonly store: WholeStore
  readonly files: KeptFiles
  readonly drafts: Drafts
  readonly clock: Clock
  newId(): string
}

export interface QueuedChat {
  readonly conversationId: string
  /** Where a refused message goes, unless it is the conversation's own draft. */
  readonly draftKey?: string
  /** Its agent works. */
  readonly busy: boolean
  readonly online: boolean
  readonly send: SendQueued
  onRefused(failure: unknown): void
}

/** Resolves once the message is safe with whoever carries it. */
export type SendQueued = (message: QueuedMessage) => Promise<unknown>

/** The last message was handed over; its turn has not begun yet, or runs. */
interface Settling {
  phase: 'handed' | 'running'
  readonly stop: Stop
}

export class MessageQueue {
  readonly messages: StoredMessages<QueuedMessage>
  private readonly handing = new Set<QueuedMessage>()
  private readonly settling = new Map<string, Settling>()
  private readonly chats = new Map<string, QueuedChat>()
  private readonly pauses: Pauses
  private readonly phone: QueueFacilities

  constructor(phone: QueueFacilities) {
    this.phone = phone
    this.pauses = new Pauses(phone.clock)
    this.messages = new StoredMessages(phone.store, QUEUE_KEY, (_, message) => message)
  }

  enqueue(
    conversationId: string,
    text: string,
    attachments: readonly Attachment[] = [],
    appMention?: AppMention,
  ): string {
    const owner = currentPairingScope()
    const id = this.phone.newId()
    this.messages.add({
      ...(owner !== null && { owner }),
      id,
      conversationId,
      text,
      attachments,
      ...(appMention && { appMention }),
      createdAt: this.phone.clock.now(),
    })
    this.work(conversationId)
    return id
  }

  removeQueued(id: string): void {
    const message = this.messages.find(id)
    if (message && this.messages.remove(message)) letGoOf(this.phone.files, message.attachments)
  }

  readonly takeQueue = (conversationId: string): readonly QueuedMessage[] =>
    this.messages.of(conversationId).filter(message => this.messages.remove(message))

  /** Follows an open chat: call it whenever something about the chat changed. Queues of closed chats rest. */
  follow(chat: QueuedChat): void {
    const { conversationId, busy } = chat
    this.chats.set(conversationId, chat)
    const settling = this.settling.get(conversationId)
    if (settling && busy) settling.phase = 'running'
    if (settling?.phase === 'running' && !busy) this.settled(conversationId)
    else this.work(conversationId)
  }

  leave(conversationId: string): void {
    this.chats.delete(conversationId)
  }

  /** Sends one message into the running turn. Never rejects. */
  async sendQueuedNow(id: string, send: SendQueued, onRefused: QueuedChat['onRefused']): Promise<void> {
    const message = this.messages.find(id)
    if (!message) return
    const failure = await this.handOver(message, send, this.chats.get(message.conversationId)?.draftKey)
    if (failure && isOwn(message)) onRefused(failure)
    this.work(message.conversationId)
  }

  /** Goes before the others again, unless it is there already. */
  readonly putBack = (message: QueuedMessage): void => {
    if (!this.messages.find(message.id, message.owner)) this.messages.putFirst(message)
  }

  private async work(conversationId: string): Promise<void> {
    const chat = this.chats.get(conversationId)
    const [message] = this.messages.of(conversationId)
    if (!chat || !message || chat.busy || !chat.online || this.pauses.isWaiting(conversationId)) return
    if (this.isHanding(conversationId) || this.settling.has(conversationId)) return
    const failure = await this.handOver(message, chat.send, chat.draftKey)
    if (!failure) {
      this.pauses.forget(conversationId)
      this.settle(conversationId)
    } else if (deliveryAfter(failure) === 'not sent') {
      this.pauses.begin(conversationId, () => this.work(conversationId))
    } else {
      if (isOwn(message)) chat.onRefused(failure)
      this.work(conversationId)
    }
  }

  /** Gives the failure, if any; the message is then back in the queue or in its draft. */
  private async handOver(message: QueuedMessage, send: SendQueued, key?: string): Promise<Error | null> {
    const { store, drafts } = this.phone
    this.handing.add(message)
    try {
      // It leaves the queue in the same write in which the outbox takes it.
      await store.together(() => {
        this.messages.remove(message)
        return send(message)
      })
      return null
    } catch (reason) {
      const failure = reason instanceof Error ? reason : new Error(String(reason))
      if (failure instanceof MessageRefused) return failure
      if (deliveryAfter(failure) === 'not sent' && isOwn(message)) this.putBack(message)
      else {
        const ownDraft = draftKey(fingerprintOf(message.owner), message.conversationId)
        drafts.restoreToDraft(key ?? ownDraft, message)
      }
      return failure
    } finally {
      this.handing.delete(message)
    }
  }

  private isHanding(conversationId: string): boolean {
    return [...this.handing].some(message => message.conversationId === conversationId)
  }

  /** The next message waits until the turn of this one has run. */
  private settle(conversationId: string): void {
    const busy = this.chats.get(conversationId)?.busy
    const stop = this.phone.clock.after(SETTLE_FALLBACK_MS, () => this.settled(conversationId))
    this.settling.set(conversationId, { phase: busy ? 'running' : 'handed', stop })
  }

  private settled(conversationId: string): void {
    this.settling.get(conversationId)?.stop()
    this.settling.delete(conversationId)
    this.work(conversationId)
  }
}

const isOwn = ({ owner }: QueuedMessage) => owner !== undefined && owner === currentPairingScope()

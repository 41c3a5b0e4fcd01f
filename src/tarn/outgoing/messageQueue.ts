// Messages that wait behind a chat's running turn. When the chat has come to rest the oldest goes, one for each
// turn; the user can also send one into the running turn, or drop it.
import type { AppMention } from '../appChatReference'
import type { Clock, Stop } from '../clock'
import { deliveryAfter } from '../link/failures'
import { currentPairingScope, fingerprintOf } from '../pairing/pairingScope'
import { lastEmergencyStop } from '../stopping/lastStop'
import type { Attachment } from './attachments'
import { type Drafts, draftKey } from './drafts'
import { type KeptFiles, letGoOf } from './keptFiles'
import { OtherWindows, type Windows } from './otherWindows'
import { MessageRefused } from './outbox'
import { Pauses } from './pauses'
import { type StoredMessage, StoredMessages } from './storedMessages'
import type { WholeStore } from './wholeStore'

export interface QueuedMessage extends StoredMessage {
  /** The window of a browser in which it was written. */
  readonly window?: string
  /** In a group chat: the members who are asked to answer. */
  readonly picked?: readonly string[]
}

export const QUEUE_KEY = 'tarn.mobile.queue'
/** A turn that has not begun by then will not begin any more. */
export const SETTLE_FALLBACK_MS = 10_000

interface QueueFacilities {
  readonly windows: Windows
  readonly store: WholeStore
  readonly files: KeptFiles
  readonly drafts: Drafts
  readonly clock: Clock
  newId(): string
  /** What was sent there before is still on its way, perhaps since before the app was opened. */
  isLeaving(conversationId: string): boolean
}

/**
 * How a chat stands, as far as its queue is concerned. "stuck": a limit or a failure ended its last turn, and the next
 * message would only fail too. It waits for the user. "resting": so does what he had written when its agent was told to
 * rest.
 */
export type Standing = 'unknown' | 'busy' | 'free' | 'stuck' | 'resting'

interface QueuedChat {
  readonly conversationId: string
  /** Where a refused message goes, unless it is the conversation's own draft. */
  readonly draftKey?: string
  readonly standing: Standing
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
  /** Chats that were stuck when last heard of, and whether the user wants their next message to go all the same. */
  private readonly stuck = new Map<string, boolean>()
  /** Chats of which the computer has told how they stand since the app was opened. */
  private readonly told = new Set<string>()
  /** Chats in which the user wrote on before that: he saw how they had ended. */
  private readonly writtenOn = new Set<string>()
  private readonly others: OtherWindows
  private readonly pauses: Pauses
  private readonly phone: QueueFacilities

  constructor(phone: QueueFacilities) {
    this.phone = phone
    this.pauses = new Pauses(phone.clock)
    this.others = new OtherWindows(phone, () => this.workAll())
    this.messages = new StoredMessages<QueuedMessage>(
      phone.store,
      QUEUE_KEY,
      ({ window, picked }, message) => ({
        ...message,
        ...(typeof window === 'string' && { window }),
        ...(Array.isArray(picked) && { picked: picked.filter(each => typeof each === 'string') }),
      }),
    )
  }

  enqueue(
    conversationId: string,
    text: string,
    attachments: readonly Attachment[] = [],
    appMention?: AppMention,
    picked: readonly string[] = [],
  ): string {
    const owner = currentPairingScope()
    const id = this.phone.newId()
    const { own: window } = this.phone.windows
    // Whoever writes on wants the chat to go on.
    if (this.stuck.has(conversationId)) this.stuck.set(conversationId, true)
    else if (!this.told.has(conversationId)) this.writtenOn.add(conversationId)
    this.messages.add({
      ...(owner !== null && { owner }),
      id,
      conversationId,
      text,
      attachments,
      ...(appMention && { appMention }),
      ...(picked.length > 0 && { picked }),
      createdAt: this.phone.clock.now(),
      ...(window && { window }),
    })
    this.work(conversationId)
    return id
  }

  removeQueued(id: string): void {
    const message = this.messages.find(id)
    if (message && this.messages.remove(message)) letGoOf(this.phone.files, message.attachments)
  }

  /** Call it for every chat in which messages wait, whenever something about the chat changed. */
  follow(chat: QueuedChat): void {
    const { conversationId, standing } = chat
    this.chats.set(conversationId, chat)
    if (standing === 'free' || standing === 'busy') this.stuck.delete(conversationId)
    else if (standing !== 'unknown')
      this.stuck.set(
        conversationId,
        this.stuck.get(conversationId) ?? (standing === 'stuck' && this.writtenOn.has(conversationId)),
      )
    if (standing !== 'unknown') {
      this.told.add(conversationId)
      this.writtenOn.delete(conversationId)
    }
    const settling = this.settling.get(conversationId)
    if (settling && standing === 'busy') settling.phase = 'running'
    const isOver = standing !== 'unknown' && standing !== 'busy'
    if (settling?.phase === 'running' && isOver) this.settled(conversationId)
    else this.work(conversationId)
  }

  /** Whoever writes on wants all that waits there to go on. */
  lastWritten(conversationId: string): number {
    const times = this.messages.of(conversationId).map(({ createdAt }) => createdAt)
    return times.length > 0 ? Math.max(...times) : this.phone.clock.now()
  }

  /** The message before the next one is on its way, or its turn has still to run. */
  isGettingThrough(conversationId: string): boolean {
    return this.isHanding(conversationId) || this.settling.has(conversationId)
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
    if (!chat || !message || !chat.online || this.pauses.isWaiting(conversationId)) return
    const createdAt = this.lastWritten(conversationId)
    if (createdAt < lastEmergencyStop()) return
    if (chat.standing !== 'free' && !(chat.standing === 'stuck' && this.stuck.get(conversationId))) return
    if (this.isHanding(conversationId)) return
    if (this.phone.isLeaving(conversationId)) return this.settle(conversationId)
    if (this.settling.has(conversationId)) return
    if (this.others.isElsewhere(message, true)) return
    this.stuck.delete(conversationId)
    const send: SendQueued = words => chat.send({ ...words, createdAt })
    const failure = await this.handOver(message, send, chat.draftKey, () => this.settle(conversationId))
    if (!failure) {
      this.pauses.forget(conversationId)
    } else if (deliveryAfter(failure) === 'not sent') {
      this.pauses.begin(conversationId, () => this.work(conversationId))
    } else {
      if (isOwn(message)) chat.onRefused(failure)
      this.work(conversationId)
    }
  }

  /**
   * Gives the failure, if any; the message is then back in the queue or in its draft. `onSent` comes before anybody can
   * take its place for free.
   */
  private async handOver(
    message: QueuedMessage,
    send: SendQueued,
    key?: string,
    onSent?: () => void,
  ): Promise<Error | null> {
    const { store, drafts } = this.phone
    this.handing.add(message)
    try {
      // It leaves the queue in the same write in which the outbox takes it.
      await store.together(() => {
        this.messages.remove(message)
        return send(message)
      })
      onSent?.()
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

  private workAll(): void {
    for (const conversationId of this.chats.keys()) this.work(conversationId)
  }

  private isHanding(conversationId: string): boolean {
    return [...this.handing].some(message => message.conversationId === conversationId)
  }

  /** The next message waits until the turn of this one has run. */
  private settle(conversationId: string): void {
    this.settling.get(conversationId)?.stop()
    const isBusy = this.chats.get(conversationId)?.standing === 'busy'
    const stop = this.phone.clock.after(SETTLE_FALLBACK_MS, () => this.settled(conversationId))
    this.settling.set(conversationId, { phase: isBusy ? 'running' : 'handed', stop })
  }

  private settled(conversationId: string): void {
    this.settling.get(conversationId)?.stop()
    this.settling.delete(conversationId)
    this.work(conversationId)
  }
}

const isOwn = ({ owner }: QueuedMessage) => owner !== undefined && owner === currentPairingScope()

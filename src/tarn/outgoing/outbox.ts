// The messages that the user has sent and the computer has not yet been seen to receive. Each is stored before it
// leaves and forgotten once it has arrived, so that neither a tunnel nor a dead battery loses one; and before one
// that may have arrived goes again, the computer is asked for it.
import { t } from '@/i18n'
import { isErrorWordedByApp, UserFacingError } from '@/i18n/failures/userFacingError'
import type { Clock, Stop } from '../clock'
import { ChatGoneError, connectionLostError, deliveryStatus } from '../link/failures'
import { draftOptionsFromMessage, type NewChatSettings } from '../models/newChatSettings'
import { computerFingerprintOfScope, currentPairingScope } from '../pairing/pairingScope'
import type { PayloadRecord } from '../tools/payloadValues'
import type { Attachment } from './attachments'
import type { MessageSender } from './courier'
import { type DraftContent, type Drafts, draftKey } from './drafts'
import {
  AttachmentLostError,
  deleteSavedContent,
  type FileStore,
  isContentSaved,
  resolveReadableUri,
  saveContent,
} from './fileStore'
import { type BrowserWindowMonitor, OtherWindowTracker } from './otherWindowTracker'
import type { OutgoingMessage } from './outgoingMessage'
import { RetryScheduler } from './retryScheduler'
import { type StoredMessage, StoredMessages } from './storedMessages'
import type { TransactionalStore } from './transactionalStore'
import type { AttachmentUploads } from './uploads'

export const OUTBOX_KEY = 'tarn.mobile.outbox'
const RECALLED_KEY = 'tarn.mobile.recalled'

/** A disk that writes nothing keeps no message back for longer. A slow one does: another window may have sent it. */
const MAX_DISK_WAIT_MS = 5000
/** So soon after he has written, its writer looks where a message goes. */
const JUST_WRITTEN_MS = 5000

/** Takes something away from where it lies, and gives it; null when it isn't there any more. */
export type ContentRemover = () => DraftContent | null

interface OutboxServices {
  readonly windows: BrowserWindowMonitor
  readonly store: TransactionalStore
  readonly files: FileStore
  readonly drafts: Drafts
  readonly uploads: AttachmentUploads
  readonly clock: Clock
  newId(): string
  /** What waits behind a chat's turn, and what is written beside its draft. */
  otherSources(conversationId: string, fingerprint: string | null): readonly ContentRemover[]
}

export type NewOutgoingMessage = Pick<OutgoingMessage, 'conversationId' | 'text'> &
  Partial<
    Pick<
      OutgoingMessage,
      'id' | 'owner' | 'createdAt' | 'attachments' | 'appMention' | 'picked' | 'after' | 'start' | 'steer'
    >
  >

/** The computer said no. The message is back in its draft. */
export class MessageRefusedError extends UserFacingError {
  override name = 'MessageRefused'
  override readonly isWordedByApp: boolean
  /** As it stands in the draft: the chat may have worded it otherwise than the composer. */
  readonly text: string

  constructor(reason: unknown, text: string) {
    super(reason instanceof Error ? reason.message : String(reason), { cause: reason })
    this.isWordedByApp = isErrorWordedByApp(reason)
    this.text = text
  }
}

/** The computer had it before its words came back. */
class AlreadyArrivedError extends UserFacingError {
  override name = 'ArrivedAllTheSame'
  override readonly title = 'Already sent'

  constructor() {
    super(t('This message couldn’t be cancelled because your computer had already received it.'))
  }
}

/** Another window had a message on its way, and this one hears of it only now. */
class NotNextMessageError extends Error {
  override name = 'NotItsTurn'
}

export class Outbox {
  readonly messages: StoredMessages<OutgoingMessage>
  /** Their words are back where they were written, and the computer may have them, or the chat that they began. */
  readonly recalled: StoredMessages<OutgoingMessage>
  private courier: MessageSender | null = null
  private wasOnline = false
  /** What is being returned must not leave in between. */
  private isReturning = false
  /** The ids of those that are on their way from here, also when they were taken back since. */
  private readonly deliveringIds = new Set<string>()
  private readonly otherWindows: OtherWindowTracker
  private readonly retryScheduler: RetryScheduler
  private readonly services: OutboxServices

  constructor(services: OutboxServices) {
    this.services = services
    this.retryScheduler = new RetryScheduler(services.clock)
    this.otherWindows = new OtherWindowTracker(services, () => this.sendWaitingMessages())
    this.messages = new StoredMessages(services.store, OUTBOX_KEY, restoreMessage)
    this.recalled = new StoredMessages(services.store, RECALLED_KEY, restoreMessage)
  }

  /**
   * Stores the message before it returns. Resolves once it has arrived or waits for the computer, and rejects when it
   * was refused. `onNotSent` takes back a message that could not leave the phone; without it, the message waits here.
   */
  async submitMessage(
    {
      owner = currentPairingScope() ?? undefined,
      id = this.services.newId(),
      createdAt = this.services.clock.now(),
      attachments = [],
      ...content
    }: NewOutgoingMessage,
    onNotSent?: (message: OutgoingMessage) => void,
  ): Promise<void> {
    if (this.messages.find(id, owner)) return
    // What one person writes in one chat arrives in order, also while an earlier message is still being looked for.
    const isNext =
      this.messages.ofChat(content.conversationId).length === 0 &&
      !this.isRecallPending({ ...content, attachments })
    const canSend = isNext && owner === currentPairingScope() && this.courier?.isOnline()
    const courier = (canSend && this.courier) || null
    const { own: window } = this.services.windows
    const message: OutgoingMessage = {
      ...content,
      ...(owner !== undefined && { owner }),
      id,
      attachments,
      createdAt,
      state: courier ? sendingState(attachments) : 'waiting',
      ...(window && { window }),
    }
    this.messages.add(message)
    const stored = attachments.every(isContentSaved)
      ? message
      : this.messages.updateIfUnchanged(message, { attachments: await this.saveAttachmentFiles(attachments) })
    if (stored && courier) await this.deliver(stored, courier, onNotSent)
  }

  /** It was written in this window, and has waited for nothing. */
  isRecentlyWritten(messageId: string): boolean {
    const { clock, windows } = this.services
    const { window = windows.own, createdAt = 0 } = this.messages.find(messageId) ?? {}
    return window === windows.own && clock.now() - createdAt < JUST_WRITTEN_MS
  }

  /** Those that wait for another computer, without the user's knowledge. */
  messagesForOtherComputers(): readonly OutgoingMessage[] {
    const own = this.messages.ofCurrentPairing()
    return this.messages.all().filter(message => !message.known && !own.includes(message))
  }

  acknowledgeMessagesForOtherComputers(): void {
    for (const message of this.messagesForOtherComputers())
      this.messages.updateIfUnchanged(message, { known: true })
  }

  /**
   * For a chat that is no longer there: all that was written in it goes to where new chats are written. False when
   * there was nothing.
   */
  async moveDeletedChatToDraft(conversationId: string): Promise<boolean> {
    const owner = currentPairingScope() ?? undefined
    this.services.drafts.flushDrafts()
    // A file that another window has just sent from the draft would count as given back already, and be lost.
    await this.waitUntilSavedToDisk()
    return this.moveChatToDraft(conversationId, owner)
  }

  /** For a chat that the user has deleted himself: nothing that was written in it is wanted any more. */
  deleteChatContent(conversationId: string): void {
    const { drafts, files, store, uploads } = this.services
    drafts.flushDrafts()
    const owner = currentPairingScope() ?? undefined
    const deletedContent = this.contentRemoversForChat(conversationId, owner).flatMap(
      take => store.transaction(take) || [],
    )
    for (const { attachments } of deletedContent) {
      for (const { id } of attachments) uploads.cancelUpload(id)
      deleteSavedContent(files, attachments)
    }
    this.recalled.removeWhere(message => message.conversationId === conversationId)
  }

  /** For the chat that it begins, also while it leaves. */
  updateNewChatSettings(id: string, change: NewChatSettings): void {
    this.messages.updateNewChatSettings(id, change, this.services.clock.now())
  }

  /** With what was chosen for it since, also after it was taken back. */
  withLatestSettings(message: OutgoingMessage): OutgoingMessage {
    return this.messages.find(message.id) ?? this.recalled.find(message.id) ?? message
  }

  /** Its words go back to where they were written. */
  cancelOutgoing(messageId: string): void {
    const message = this.messages.find(messageId)
    if (message) this.returnMessageToDraft(message)
  }

  /** Sends what waits, now and after every change. An attempt under way goes on after the stop. */
  startSendingMessages(messageSender: MessageSender): Stop {
    const work = () => this.services.store.runAfterTransaction(() => this.sendWaitingMessages())
    const stops = [messageSender.onChange(work), this.messages.subscribe(work)]
    this.courier = messageSender
    this.wasOnline = false
    work()
    return () => {
      for (const stop of stops) stop()
      if (this.courier === messageSender) this.courier = null
    }
  }

  /** In each chat the oldest message goes first; the others wait until it is gone. */
  private sendWaitingMessages(): void {
    const { courier } = this
    if (!courier || this.isReturning) return
    const online = courier.isOnline()
    if (online && !this.wasOnline) this.retryScheduler.cancelAllRetries()
    this.wasOnline = online

    if (online)
      for (const message of this.recalled.ofCurrentPairing())
        void this.resolveRecalledMessage(message, courier)
    const blockedChats = new Set<string>()
    for (const message of this.messages.ofCurrentPairing()) {
      const { id, conversationId, state, start } = message
      if (blockedChats.has(conversationId)) continue
      if (this.isRecallPending(message) || this.otherWindows.isSentByOtherWindow(message, online)) {
        blockedChats.add(conversationId)
        continue
      }
      const isLeaving = state === 'sending' || state === 'uploading'
      // What was chosen since for a chat that it began may not be there.
      if (state !== 'sending' && !start && courier.hasArrived(message)) {
        this.removeDeliveredMessage(message)
        continue
      }
      blockedChats.add(conversationId)
      if (!online || isLeaving || this.deliveringIds.has(id) || this.retryScheduler.isRetryScheduled(id))
        continue
      const { own } = this.services.windows
      const sending = this.messages.updateIfUnchanged(message, {
        state: sendingState(message.attachments),
        ...(own && { window: own }),
        ...(state === 'unsure' && { again: true }),
      })
      const refused = (failure: unknown) => courier.onRefused(failure, conversationId)
      if (sending) this.deliver(sending, courier).catch(refused)
    }
  }

  private async deliver(
    message: OutgoingMessage,
    messageSender: MessageSender,
    onNotSent?: (message: OutgoingMessage) => void,
  ): Promise<void> {
    const { owner, conversationId, attachments } = message
    let sending: OutgoingMessage | null = message
    this.deliveringIds.add(message.id)
    try {
      if (attachments.length > 0) {
        const uploader = messageSender.uploaderFor(conversationId)
        const uploaded = await this.services.uploads.ensureUploaded(attachments, uploader)
        // The chat goes on showing them from here.
        const shown = uploaded.map(each => resolveReadableUri(this.services.files, each).catch(() => each))
        const files = { attachments: await Promise.all(shown) }
        sending = this.messages.updateIfUnchanged(message, { ...files, state: 'sending' })
      }
      // Taken back, or the phone was paired with another computer, while the files travelled.
      if (!sending) return
      if (owner !== currentPairingScope()) throw connectionLostError()
      const prepared = sending
      const beforeSend = async () => {
        // What was chosen meanwhile hides whether another window was quicker: it is claimed anew.
        for (let claimed: OutgoingMessage | null = prepared; claimed; ) {
          await this.waitUntilSavedToDisk()
          const [next] = this.messages.ofChat(conversationId)
          if (!next || next !== this.messages.findUnchanged(claimed)) throw new NotNextMessageError()
          claimed = next === claimed ? null : this.messages.updateIfUnchanged(next, {})
        }
      }
      await messageSender.send(sending, beforeSend)
      // Another window may have taken it over meanwhile.
      this.removeDeliveredMessage(this.messages.find(sending.id, owner) ?? sending)
    } catch (failure) {
      if (!sending) return
      if (failure instanceof NotNextMessageError)
        this.messages.updateIfUnchanged(sending, { state: sending.again ? 'unsure' : 'waiting' })
      else {
        // What comes back is joined with its draft, which must be what the disk has made of it.
        if (deliveryStatus(failure) === 'refused') await this.waitUntilSavedToDisk()
        this.handleFailure(sending, failure, onNotSent)
      }
    } finally {
      this.deliveringIds.delete(message.id)
      this.sendWaitingMessages()
    }
  }

  /**
   * Resolves once the disk has done all that was written so far. Killed before a message has left its draft there too,
   * the app would offer again what has arrived.
   */
  private async waitUntilSavedToDisk(): Promise<void> {
    const { store, clock } = this.services
    const isKept = store.whenSaved().then(() => true)
    for (let lastWriteCount = -1; lastWriteCount !== store.writeCount; ) {
      lastWriteCount = store.writeCount
      let stop: Stop = () => {}
      const timeout = new Promise<boolean>(resolve => {
        stop = clock.after(MAX_DISK_WAIT_MS, () => resolve(false))
      })
      const isOver = await Promise.race([isKept, timeout])
      stop()
      if (isOver) return
    }
  }

  private handleFailure(
    message: OutgoingMessage,
    failure: unknown,
    onNotSent?: (message: OutgoingMessage) => void,
  ): void {
    const delivery = deliveryStatus(failure)
    if (delivery === 'refused') {
      if (this.returnMessageToDraft(message, failure)) throw new MessageRefusedError(failure, message.text)
    } else if (delivery === 'not sent' && onNotSent) {
      this.services.store.transaction(() => this.messages.removeIfUnchanged(message) && onNotSent(message))
      throw failure
    } else {
      // A new chat is made in several steps, and some of them may be done.
      const mayBeThere = delivery === 'unsure' || message.start !== undefined
      const mayHaveArrived = message.again || (mayBeThere && message.state === 'sending')
      this.retryScheduler.scheduleRetry(message.id, () => this.sendWaitingMessages())
      this.messages.updateIfUnchanged(message, { state: mayHaveArrived ? 'unsure' : 'waiting' })
    }
  }

  /** What can't be said in its chat, since there is none, goes back to where new chats are written. */
  private returnMessageToDraft(message: OutgoingMessage, failure?: unknown): boolean {
    const { id, owner, conversationId, start } = message
    // Another window may have taken it over: what it hears counts.
    if (!this.messages.findUnchanged(message)) return false
    this.retryScheduler.reset(id)
    const missingFileId = failure instanceof AttachmentLostError ? failure.attachmentId : undefined
    if (start !== undefined || failure instanceof ChatGoneError) {
      this.moveChatToDraft(conversationId, owner, missingFileId)
      return true
    }
    const key = draftKey(computerFingerprintOfScope(owner), conversationId)
    return this.moveContentToDraft(
      key,
      [() => this.recallMessage(message, failure !== undefined)],
      missingFileId,
    )
  }

  /** All that was written in a chat that isn't there: it would be out of reach. */
  private moveChatToDraft(
    conversationId: string,
    owner: string | undefined,
    missingFileId?: string,
  ): boolean {
    return this.moveContentToDraft(
      draftKey(computerFingerprintOfScope(owner)),
      this.contentRemoversForChat(conversationId, owner),
      missingFileId,
    )
  }

  private contentRemoversForChat(conversationId: string, owner: string | undefined): ContentRemover[] {
    const fingerprint = computerFingerprintOfScope(owner)
    const messages = this.messages
      .all()
      .filter(each => each.owner === owner && each.conversationId === conversationId)
    const sent = messages.map(message => () => this.recallMessage(message))
    const unsent = () => this.services.drafts.removeAndReturnDraft(draftKey(fingerprint, conversationId))
    return [...sent, ...this.services.otherSources(conversationId, fingerprint), unsent]
  }

  /**
   * Puts into a draft what was `taken` for it, all but a file that is `missingFileId`. Each goes by itself: another window may be
   * giving back the same, and each is there once.
   */
  moveContentToDraft(
    targetDraftKey: string,
    contentRemovers: readonly ContentRemover[],
    missingFileId?: string,
  ): boolean {
    const { store, drafts } = this.services
    drafts.flushDrafts()
    this.isReturning = true
    const moved = contentRemovers.filter(take =>
      store.transaction(() => {
        const written = take()
        if (!written) return false
        const attachments = written.attachments.filter(({ id }) => id !== missingFileId)
        drafts.restoreToDraft(targetDraftKey, { ...written, attachments })
        return written.text !== '' || written.attachments.length > 0
      }),
    )
    this.isReturning = false
    this.sendWaitingMessages()
    return moved.length > 0
  }

  /** Takes it out of here as it was written, with all that was chosen for it. */
  recallMessage(expected: OutgoingMessage, isRefused = false): DraftContent | null {
    const message = this.messages.removeIfUnchanged(expected)
    if (!message) return null
    const { state, start, again, window } = message
    // How far another window has come with it is heard late.
    const isElsewhere = window !== undefined && window !== this.services.windows.own
    const mayBeThere = again || isElsewhere || state === 'unsure' || state === 'sending'
    // Of a new chat that was refused some steps may be done.
    if (mayBeThere && (start || !isRefused)) this.recalled.add(message)
    return { ...message, ...draftOptionsFromMessage(message) }
  }

  /** The same words, sent anew, wait until it is known whether they need to. */
  private isRecallPending(message: NewOutgoingMessage): boolean {
    return this.recalled.ofCurrentPairing().some(each => isSameContent(message, each))
  }

  private async resolveRecalledMessage(
    message: OutgoingMessage,
    messageSender: MessageSender,
  ): Promise<void> {
    const { id, text, attachments, conversationId, owner, start } = message
    // While it is on its way it may still get there.
    if (
      this.deliveringIds.has(id) ||
      this.retryScheduler.isRetryScheduled(id) ||
      this.otherWindows.isSentByOtherWindow(message, true)
    )
      return
    this.retryScheduler.scheduleRetry(id, () => this.sendWaitingMessages())
    // What the computer refuses to look for isn't there.
    const isThere = await messageSender
      .isOnComputer(message)
      .catch(failure => (deliveryStatus(failure) === 'refused' ? false : null))
    // Its words may be in a draft that is being written here.
    if (isThere) await this.waitUntilSavedToDisk()
    if (isThere === null || !this.recalled.removeIfUnchanged(message)) return
    this.retryScheduler.reset(id)
    if (isThere) {
      const duplicate = this.messages.ofCurrentPairing().find(each => isSameContent(each, message))
      if (duplicate) this.removeDeliveredMessage(duplicate)
      const key = draftKey(computerFingerprintOfScope(owner), start ? null : conversationId)
      this.services.drafts.removeSent(key, text, attachments)
      messageSender.onRefused(new AlreadyArrivedError(), conversationId)
    }
    this.sendWaitingMessages()
  }

  /** What another window has just chosen for its chat stays, and is brought there once more. */
  private removeDeliveredMessage(message: OutgoingMessage): void {
    if (!this.messages.removeIfUnchanged(message)) return
    this.retryScheduler.reset(message.id)
    deleteSavedContent(this.services.files, message.attachments)
    for (const { id } of message.attachments) this.services.uploads.forgetUpload(id)
  }

  private async saveAttachmentFiles(attachments: readonly Attachment[]): Promise<Attachment[]> {
    const saved: Attachment[] = []
    // One after the other: only one lies in memory.
    for (const attachment of attachments) saved.push(await saveContent(this.services.files, attachment))
    return saved
  }
}

const sendingState = (attachments: readonly Attachment[]) =>
  attachments.every(({ uploaded }) => uploaded) ? 'sending' : 'uploading'

const fileIdsOf = ({ attachments = [] }: NewOutgoingMessage) => attachments.map(({ id }) => id).join()

const isSameContent = (one: NewOutgoingMessage, other: NewOutgoingMessage) =>
  one.text === other.text &&
  fileIdsOf(one) === fileIdsOf(other) &&
  (other.start ? one.start?.projectId === other.start.projectId : one.conversationId === other.conversationId)

function restoreMessage(
  row: PayloadRecord,
  message: StoredMessage,
  current?: OutgoingMessage,
): OutgoingMessage | null {
  // What is leaving from here goes on, until another window has taken it over, or had sent some of its words before.
  const isSame = current?.text === message.text && current.attachments.length === message.attachments.length
  const isLeaving = current?.state === 'sending' || current?.state === 'uploading'
  if (isSame && isLeaving && row.window === current.window) return { ...current, start: message.start }
  const { state, picked, after, steer, known, window } = row
  const neverLeft = state === 'waiting' || state === 'uploading'
  if (!neverLeft && state !== 'sending' && state !== 'unsure') return null
  return {
    ...message,
    // What was leaving when the app ended may have arrived.
    state: neverLeft ? 'waiting' : 'unsure',
    ...(Array.isArray(picked) && { picked: picked.filter(each => typeof each === 'string') }),
    ...(typeof after === 'string' && { after }),
    ...(steer === true && { steer }),
    ...(known === true && { known }),
    ...(typeof window === 'string' && { window }),
  }
}

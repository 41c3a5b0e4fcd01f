// Messages that the user has sent, but which the computer hasn't confirmed yet. Each is stored until it has arrived, so
// that none is lost. If a message may already have arrived, the computer is asked before it is sent again.
import { t } from '@/i18n'
import { hasMessageWrittenByApp, UserFacingError } from '@/i18n/failures/userFacingError'
import type { Clock, Stop } from '../clock'
import {
  ChatGoneError,
  connectionLostError,
  deliveryStatus,
  isReportedByComputer,
  WorktreeGoneError,
} from '../link/requestErrors'
import { createDraftOptionsFromMessage, type NewChatSettings } from '../models/newChatSettings'
import { computerFingerprintOfScope, currentPairingScope } from '../pairing/pairingStorageScope'
import type { UnknownRecord } from '../tools/payloadValues'
import type { Attachment } from './attachments'
import { type ChatAndFieldDraftStore, type DraftContent, draftKey, NEW_TODO_FIELD_ID } from './drafts'
import {
  AttachmentLostError,
  deleteSavedContent,
  type FileStore,
  isContentSaved,
  saveContent,
  withReadableUri,
} from './fileStore'
import type { OutgoingMessageSender } from './messageSender'
import type { OutgoingMessage } from './outgoingMessage'
import { RetryScheduler } from './retryScheduler'
import { type StoredMessage, StoredMessages } from './storedMessages'
import type { TransactionalStore } from './transactionalStore'
import { type BrowserWindowRegistry, UnresponsiveWindowTracker } from './unresponsiveWindowTracker'
import type { AttachmentUploads } from './uploads'

export const OUTBOX_KEY = 'tarn.mobile.outbox'
const RECALLED_KEY = 'tarn.mobile.recalled'

/**
 * How long to wait for a disk that makes no progress at all. A slow disk may take longer, because only a finished write
 * shows whether another window has already sent the message.
 */
const MAX_DISK_WAIT_MS = 5000
/** A message counts as just written for this long. The transcript then scrolls to it. */
const JUST_WRITTEN_MS = 5000

/** Removes content from where it is stored, and returns it. Null if the content is no longer there. */
export type RemoveUnsentContent = () => DraftContent | null

interface OutboxDependencies {
  readonly windows: BrowserWindowRegistry
  readonly store: TransactionalStore
  readonly files: FileStore
  readonly drafts: ChatAndFieldDraftStore
  readonly uploads: AttachmentUploads
  readonly clock: Clock
  /** Messages of these chats are neither sent nor returned to a draft. */
  readonly chatsBeingDeleted: ReadonlySet<string>
  newId(): string
  /**
   * Returns functions that remove the chat's unsent content outside of the outbox: queued messages, the quote, and
   * answers to the agent's questions.
   */
  otherContentSources(conversationId: string, fingerprint: string | null): readonly RemoveUnsentContent[]
  /** Called if a message that the user took back and sent again had already arrived. Its copy may be in the queue. */
  removeQueuedCopy(arrivedMessage: OutgoingMessage): void
}

export type NewOutgoingMessage = Pick<OutgoingMessage, 'conversationId' | 'text'> &
  Partial<
    Pick<
      OutgoingMessage,
      'id' | 'owner' | 'createdAt' | 'attachments' | 'appMention' | 'picked' | 'after' | 'start' | 'steer'
    >
  >

/** Thrown if the computer refused the message. The message is back in its draft. */
export class MessageRefusedError extends UserFacingError {
  override name = 'MessageRefused'
  override readonly isMessageWrittenByApp: boolean
  /**
   * The text that was returned to the draft. It can differ from the text in the composer, because the chat may have
   * changed it before sending.
   */
  readonly text: string

  constructor(reason: unknown, text: string) {
    super(reason instanceof Error ? reason.message : String(reason), { cause: reason })
    this.isMessageWrittenByApp = hasMessageWrittenByApp(reason)
    this.text = text
  }
}

/** The computer already had the message when the user took it back. */
class AlreadyArrivedError extends UserFacingError {
  override name = 'ArrivedAllTheSame'
  override readonly title = 'Already sent'

  constructor(conversationId: string) {
    super(
      conversationId === NEW_TODO_FIELD_ID
        ? t('This to-do couldn’t be cancelled because your computer had already received it.')
        : t('This message couldn’t be cancelled because your computer had already received it.'),
    )
  }
}

/**
 * Thrown if this window notices just before sending that another window is already sending a message, or that the chat
 * is being deleted.
 */
class NotNextMessageError extends Error {
  override name = 'NotItsTurn'
}

export class Outbox {
  readonly messages: StoredMessages<OutgoingMessage>
  /**
   * Messages that were returned to their drafts, although they may have reached the computer or created a new chat
   * there.
   */
  readonly recalled: StoredMessages<OutgoingMessage>
  private messageSender: OutgoingMessageSender | null = null
  private wasOnline = false
  /**
   * True while content is being returned to a draft or deleted. No message is sent during this time, because it may be
   * part of that content.
   */
  private isRemovingContent = false
  /** Ids of the messages that this window is sending, including those that were taken back since. */
  private readonly deliveringIds = new Set<string>()
  /** Ids of the first messages whose chats are being deleted or archived by `whileRemovingChat`. */
  private readonly removalsInProgress = new Set<string>()
  private readonly otherWindows: UnresponsiveWindowTracker
  private readonly retryScheduler: RetryScheduler
  private readonly dependencies: OutboxDependencies

  constructor(dependencies: OutboxDependencies) {
    this.dependencies = dependencies
    this.retryScheduler = new RetryScheduler(dependencies.clock)
    this.otherWindows = new UnresponsiveWindowTracker(dependencies, () => this.sendWaitingMessages())
    this.messages = new StoredMessages(dependencies.store, OUTBOX_KEY, restoreMessage)
    this.recalled = new StoredMessages(dependencies.store, RECALLED_KEY, restoreMessage)
  }

  /**
   * Stores a message before it returns, and then sends it. Resolves once the message has arrived or waits for the
   * computer, and rejects if it was refused. A message that couldn't be sent is passed to `onNotSent`, together with
   * later messages for the running turn. Without `onNotSent`, or if other messages of its chat are waiting behind it,
   * it stays in the outbox.
   */
  async submitMessage(
    {
      owner = currentPairingScope() ?? undefined,
      id = this.dependencies.newId(),
      createdAt = this.dependencies.clock.now(),
      attachments = [],
      ...content
    }: NewOutgoingMessage,
    onNotSent?: (message: OutgoingMessage) => void,
  ): Promise<void> {
    if (this.messages.find(id, owner)) return
    // Messages in a chat have to arrive in order, even while the phone is checking whether an earlier one has arrived.
    const isNext =
      this.messages.ofChat(content.conversationId).length === 0 &&
      !this.isCopyOfRecalledMessage({ ...content, attachments })
    const canSend =
      isNext &&
      owner === currentPairingScope() &&
      !this.isChatBeingDeleted(content) &&
      this.messageSender?.isOnline()
    const messageSender = (canSend && this.messageSender) || null
    const { own: window } = this.dependencies.windows
    const message: OutgoingMessage = {
      ...content,
      ...(owner !== undefined && { owner }),
      id,
      attachments,
      createdAt,
      state: messageSender ? sendingState(attachments) : 'waiting',
      ...(window && { window }),
    }
    this.messages.add(message)
    const stored = attachments.every(isContentSaved)
      ? message
      : this.messages.updateIfUnchanged(message, { attachments: await this.saveAttachmentFiles(attachments) })
    if (stored && messageSender) await this.deliver(stored, messageSender, onNotSent)
  }

  /** Whether the message was written in this window a moment ago. */
  hasUserJustWritten(messageId: string): boolean {
    const { clock, windows } = this.dependencies
    const { window = windows.own, createdAt = 0 } = this.messages.find(messageId) ?? {}
    return window === windows.own && clock.now() - createdAt < JUST_WRITTEN_MS
  }

  /** Messages that were written for another computer, if the user hasn't been told about them yet. */
  messagesForOtherComputers(): readonly OutgoingMessage[] {
    const currentMessages = this.messages.ofCurrentPairing()
    return this.messages.all().filter(message => !message.known && !currentMessages.includes(message))
  }

  /** Called when the user closes the notice about these messages. They stay stored. */
  dismissMessagesForOtherComputers(): void {
    for (const message of this.messagesForOtherComputers())
      this.messages.updateIfUnchanged(message, { known: true })
  }

  /**
   * Called for a chat that no longer exists. Moves everything that was written in it to the draft for new chats.
   * Resolves with false if there was nothing.
   */
  async moveUnsentContentToNewChatDraft(deletedChatId: string): Promise<boolean> {
    const owner = currentPairingScope() ?? undefined
    this.dependencies.drafts.flushDrafts()
    // Wait until all changes are stored, because another window may just have sent a file from the draft. Otherwise,
    // this file would count as already returned, and be lost.
    await this.waitUntilSavedToDisk()
    return this.moveContentToNewChatDraft(deletedChatId, owner)
  }

  /**
   * Deletes everything that was written in a chat that the user deletes. Messages that may have arrived are added to
   * `recalled`.
   */
  deleteUnsentContent(conversationId: string): void {
    const { drafts, files, store, uploads } = this.dependencies
    drafts.flushDrafts()
    const owner = currentPairingScope() ?? undefined
    this.isRemovingContent = true
    const deletedContent = this.unsentContentSources(conversationId, owner).flatMap(
      removeAndReturn => store.transaction(removeAndReturn) || [],
    )
    this.isRemovingContent = false
    for (const { attachments } of deletedContent) {
      for (const attachment of attachments) uploads.cancelUpload(attachment)
      deleteSavedContent(files, attachments)
    }
    this.sendWaitingMessages()
  }

  /** Changes the settings of the new chat that the message starts, even while the message is being sent. */
  updateNewChatSettings(messageId: string, change: NewChatSettings): void {
    this.messages.updateNewChatSettings(messageId, change, this.dependencies.clock.now())
  }

  /**
   * Runs `remove`, which deletes or archives a chat. If the computer may still be creating the chat, `firstMessage` is
   * its unconfirmed first message. If the app is closed meanwhile, the next start cancels this message.
   */
  async whileRemovingChat(
    firstMessage: OutgoingMessage | undefined,
    removal: 'delete' | 'archive',
    remove: () => Promise<void>,
  ): Promise<void> {
    if (!firstMessage) return remove()
    const { id } = firstMessage
    this.removalsInProgress.add(id)
    try {
      // Call this first, because a change of the message could otherwise start another attempt to send it.
      const removed = remove()
      this.messages.updateNewChat(id, { removal })
      await removed
    } finally {
      this.messages.updateNewChat(id, { removal: undefined })
      this.removalsInProgress.delete(id)
    }
  }

  /** The message with the latest settings for its new chat, even if the message was taken back. */
  withLatestSettings(message: OutgoingMessage): OutgoingMessage {
    return this.messages.find(message.id) ?? this.recalled.find(message.id) ?? message
  }

  /** Returns the message to the draft in which it was written. */
  cancelOutgoing(messageId: string): void {
    const message = this.messages.find(messageId)
    if (message) this.returnMessageToDraft(message)
  }

  /**
   * Sends waiting messages now and after every change, until the returned function is called. An attempt that is
   * already running then continues.
   */
  startSendingMessages(messageSender: OutgoingMessageSender): Stop {
    const work = () => this.dependencies.store.runAfterTransaction(() => this.sendWaitingMessages())
    const stops = [messageSender.onChange(work), this.messages.subscribe(work)]
    this.messageSender = messageSender
    this.wasOnline = false
    work()
    return () => {
      for (const stop of stops) stop()
      if (this.messageSender === messageSender) this.messageSender = null
    }
  }

  /** Sends the oldest message of each chat. Later messages wait until the oldest one is gone. */
  sendWaitingMessages(): void {
    const { messageSender } = this
    if (!messageSender || this.isRemovingContent) return
    const online = messageSender.isOnline()
    if (online && !this.wasOnline) this.retryScheduler.cancelAllRetries()
    this.wasOnline = online

    if (online)
      for (const message of this.recalled.ofCurrentPairing())
        void this.resolveRecalledMessage(message, messageSender)
    const blockedChats = new Set<string>()
    for (const message of this.messages.ofCurrentPairing()) {
      const { id, conversationId, state, start } = message
      if (blockedChats.has(conversationId)) continue
      if (
        this.isChatBeingDeleted(message) ||
        this.isCopyOfRecalledMessage(message) ||
        this.otherWindows.shouldOtherWindowSendMessage(message, online)
      ) {
        blockedChats.add(conversationId)
        continue
      }
      const isBeingSent = state === 'sending' || state === 'uploading'
      // Keep the first message of a new chat, because settings that were changed since may not have arrived yet.
      if (state !== 'sending' && !start && messageSender.hasArrived(message)) {
        this.removeDeliveredMessage(message)
        continue
      }
      blockedChats.add(conversationId)
      if (!online || isBeingSent || this.deliveringIds.has(id) || this.retryScheduler.isRetryScheduled(id))
        continue
      if (start?.removal && !this.removalsInProgress.has(id)) {
        // The app was closed while the user deleted or archived the new chat. Deleted text doesn't return to the draft,
        // because another window may still be deleting the chat.
        if (start.removal === 'delete') this.deleteUnsentContent(conversationId)
        else this.returnMessageToDraft(message)
        continue
      }
      const { own: ownWindow } = this.dependencies.windows
      const sending = this.messages.updateIfUnchanged(message, {
        state: sendingState(message.attachments),
        ...(ownWindow && { window: ownWindow }),
        ...(state === 'unsure' && { again: true }),
      })
      const reportRefusal = (failure: unknown) => messageSender.onRefused(failure, conversationId)
      if (sending) this.deliver(sending, messageSender).catch(reportRefusal)
    }
  }

  private async deliver(
    message: OutgoingMessage,
    messageSender: OutgoingMessageSender,
    onNotSent?: (message: OutgoingMessage) => void,
  ): Promise<void> {
    const { owner, conversationId, attachments } = message
    let sending: OutgoingMessage | null = message
    this.deliveringIds.add(message.id)
    try {
      if (attachments.length > 0) {
        const uploader = messageSender.uploaderFor(conversationId)
        const uploaded = await this.dependencies.uploads.ensureUploaded(attachments, uploader)
        // The chat will display these files from the phone, so they need readable URIs.
        const readableFiles = uploaded.map(each =>
          withReadableUri(this.dependencies.files, each).catch(() => each),
        )
        const files = { attachments: await Promise.all(readableFiles) }
        sending = this.messages.updateIfUnchanged(message, { ...files, state: 'sending' })
      }
      // During the upload, the message was taken back or the phone was paired with another computer.
      if (!sending) return
      if (owner !== currentPairingScope()) throw connectionLostError()
      const prepared = sending
      const beforeSend = async () => {
        // If the settings of the new chat have changed, another window may also have taken over the message. Claim the
        // message again until nothing changes.
        for (let claimed: OutgoingMessage | null = prepared; claimed; ) {
          await this.waitUntilSavedToDisk()
          const [next] = this.messages.ofChat(conversationId)
          const isNext = next && next === this.messages.findIfUnchanged(claimed)
          if (!isNext || this.isChatBeingDeleted(next)) throw new NotNextMessageError()
          claimed = next === claimed ? null : this.messages.updateIfUnchanged(next, {})
        }
      }
      await messageSender.send(sending, beforeSend)
      // Look for the message by its id, because another window may have taken it over and changed its record.
      this.removeDeliveredMessage(this.messages.find(sending.id, owner) ?? sending)
    } catch (failure) {
      if (!sending) return
      if (failure instanceof NotNextMessageError)
        this.messages.updateIfUnchanged(sending, { state: sending.again ? 'unsure' : 'waiting' })
      else {
        // The message will be merged into its draft, so the draft must first be up to date with the disk.
        if (deliveryStatus(failure) === 'refused') await this.waitUntilSavedToDisk()
        this.handleFailure(sending, failure, onNotSent)
      }
    } finally {
      this.deliveringIds.delete(message.id)
      this.sendWaitingMessages()
    }
  }

  /**
   * Resolves once everything written so far is on the disk, or if the disk makes no progress for `MAX_DISK_WAIT_MS`. If
   * the app were killed before the text is on the disk, the draft could show text again that has already arrived.
   */
  private async waitUntilSavedToDisk(): Promise<void> {
    const { store, clock } = this.dependencies
    const savedToDisk = store.whenSaved().then(() => true)
    for (let lastWriteCount = -1; lastWriteCount !== store.writeCount; ) {
      lastWriteCount = store.writeCount
      let stop: Stop = () => {}
      const timeout = new Promise<boolean>(resolve => {
        stop = clock.after(MAX_DISK_WAIT_MS, () => resolve(false))
      })
      const hasFinishedSaving = await Promise.race([savedToDisk, timeout])
      stop()
      if (hasFinishedSaving) return
    }
  }

  private handleFailure(
    message: OutgoingMessage,
    failure: unknown,
    onNotSent?: (message: OutgoingMessage) => void,
  ): void {
    const delivery = deliveryStatus(failure)
    const { id, owner, conversationId } = message
    const laterMessages = this.messagesInChat(conversationId, owner).filter(each => each.id !== id)
    // The user may have cancelled the message, or another window may have taken it over.
    const canReturn = this.messages.findIfUnchanged(message) && laterMessages.every(({ steer }) => steer)
    if (delivery === 'refused' && !this.isChatBeingDeleted(message)) {
      if (this.returnMessageToDraft(message, failure)) throw new MessageRefusedError(failure, message.text)
    } else if (delivery === 'not sent' && onNotSent && canReturn) {
      // Also return the later messages. They were meant for the same turn, and would otherwise be sent before this one.
      // Start with the last one, because each message is put at the front of the queue.
      this.dependencies.store.transaction(() => {
        for (const each of [message, ...laterMessages].reverse())
          if (this.messages.removeIfUnchanged(each)) onNotSent(each)
      })
      throw failure
    } else {
      // A new chat is created in several steps, and some of them may have succeeded.
      const mayBeOnComputer = delivery === 'unsure' || message.start !== undefined
      const mayHaveArrived = message.again || (mayBeOnComputer && message.state === 'sending')
      this.retryScheduler.scheduleRetry(message.id, () => this.sendWaitingMessages())
      this.messages.updateIfUnchanged(message, { state: mayHaveArrived ? 'unsure' : 'waiting' })
    }
  }

  private isChatBeingDeleted({ conversationId }: NewOutgoingMessage): boolean {
    return this.dependencies.chatsBeingDeleted.has(conversationId)
  }

  /** Returns a message to its draft, or to the draft for new chats if its chat doesn't exist. */
  private returnMessageToDraft(message: OutgoingMessage, failure?: unknown): boolean {
    const { id, owner, conversationId, start } = message
    // If another window has taken over the message, only the response to that window counts.
    if (!this.messages.findIfUnchanged(message)) return false
    this.retryScheduler.reset(id)
    if (failure instanceof WorktreeGoneError) {
      // Return the text without its worktree. Otherwise, it could never be sent.
      this.dependencies.drafts.removeWorktree(
        draftKey(computerFingerprintOfScope(owner)),
        start?.choice.worktreePath,
      )
      this.updateNewChatSettings(id, { worktreePath: undefined })
    }
    if (start !== undefined || failure instanceof ChatGoneError) {
      this.moveContentToNewChatDraft(conversationId, owner, failure)
      return true
    }
    const key = draftKey(computerFingerprintOfScope(owner), conversationId)
    return this.moveContentToDraft(key, [() => this.recallMessage(message, failure !== undefined)], failure)
  }

  /**
   * Moves everything that was written in a chat to the draft for new chats. Used if the chat doesn't exist, because the
   * user couldn't reach the content there.
   */
  private moveContentToNewChatDraft(
    conversationId: string,
    pairingScope: string | undefined,
    failure?: unknown,
  ): boolean {
    const { drafts, clock } = this.dependencies
    const key = draftKey(computerFingerprintOfScope(pairingScope))
    const sources = this.unsentContentSources(conversationId, pairingScope)
    const wasEmpty = !drafts.hasDraftContent(key)
    // The first message of a new chat contains all settings of the chat, and returns them to the draft.
    const isNewChat = this.messagesInChat(conversationId, pairingScope).some(({ start }) => start)
    if (!this.moveContentToDraft(key, sources, failure)) return false
    // The agent still plans first if it did in the chat, and gets no more permissions than it had there. Text that was
    // already in the draft keeps its project, model, account and working copy. If the settings of the chat are unknown,
    // the agent asks for approval, because the default may give it more permissions than it had.
    const start =
      this.messageSender?.lastListedSettings(conversationId) ??
      (isNewChat ? undefined : { projectId: null, choice: { runtimeMode: 'supervised' } })
    if (start && wasEmpty && !isNewChat) {
      const options = createDraftOptionsFromMessage({ start, createdAt: clock.now() })
      drafts.restoreToDraft(key, { text: '', attachments: [], ...options })
    } else if (start) drafts.restrictNewChat(key, start.choice)
    return true
  }

  /** Unlike `messages.ofChat`, also returns messages for a computer with which the phone is no longer paired. */
  private messagesInChat(conversationId: string, pairingScope: string | undefined): OutgoingMessage[] {
    return this.messages
      .all()
      .filter(each => each.owner === pairingScope && each.conversationId === conversationId)
  }

  private unsentContentSources(
    conversationId: string,
    pairingScope: string | undefined,
  ): RemoveUnsentContent[] {
    const fingerprint = computerFingerprintOfScope(pairingScope)
    const messages = this.messagesInChat(conversationId, pairingScope)
    const messageSources = messages.map(message => () => this.recallMessage(message))
    const draftSource = () => {
      const { drafts } = this.dependencies
      const key = draftKey(fingerprint, conversationId)
      drafts.turnOffUnusedImageMode(key)
      return drafts.removeAndReturnDraft(key)
    }
    return [
      ...messageSources,
      ...this.dependencies.otherContentSources(conversationId, fingerprint),
      draftSource,
    ]
  }

  /**
   * Moves content into a draft. Each item is moved separately, so that it appears only once if another window returns
   * the same content. `failure` is the reason if a message was refused.
   */
  moveContentToDraft(
    targetDraftKey: string,
    contentSources: readonly RemoveUnsentContent[],
    failure?: unknown,
  ): boolean {
    const { store, drafts } = this.dependencies
    drafts.flushDrafts()
    this.isRemovingContent = true
    const moved = contentSources.filter(removeAndReturn =>
      store.transaction(() => {
        const content = removeAndReturn()
        if (!content) return false
        const attachments =
          failure === undefined ? content.attachments : this.attachmentsToSendAgain(content, failure)
        drafts.restoreToDraft(targetDraftKey, { ...content, attachments })
        return content.text !== '' || content.attachments.length > 0
      }),
    )
    this.isRemovingContent = false
    this.sendWaitingMessages()
    return moved.length > 0
  }

  /** Returns the files of a refused message, except for a file that is missing on the phone. */
  private attachmentsToSendAgain({ attachments }: DraftContent, failure: unknown): Attachment[] {
    const missingFileId = failure instanceof AttachmentLostError ? failure.attachmentId : undefined
    const remaining = attachments.filter(({ id }) => id !== missingFileId)
    // If the app itself refused the message, the files are still on the computer. Large ones would cost mobile data.
    if (!isReportedByComputer(failure)) return remaining
    return remaining.map(attachment => {
      const { uploaded, ...file } = attachment
      if (!uploaded || !(file.outboxFile || file.data)) return attachment
      // Upload the file again, because the computer may have deleted it. Don't delete it there: an earlier attempt to
      // send the message may have arrived.
      this.dependencies.uploads.forgetUpload(file.id)
      return file
    })
  }

  /**
   * Removes the message, and returns it as it was written, with all settings that were chosen for it. A message that
   * may have arrived is also added to `recalled`, so that the phone can find out later whether it has.
   */
  recallMessage(messageToRecall: OutgoingMessage, isRefusedByComputer = false): DraftContent | null {
    const message = this.messages.removeIfUnchanged(messageToRecall)
    if (!message) return null
    const { state, start, again, window } = message
    // If another window is sending the message, this window doesn't know yet whether the message has already been sent.
    const belongsToOtherWindow = window !== undefined && window !== this.dependencies.windows.own
    const mayBeOnComputer = again || belongsToOtherWindow || state === 'unsure' || state === 'sending'
    // If the computer refused to create a chat, some of the steps may still have succeeded.
    if (mayBeOnComputer && (start || !isRefusedByComputer)) this.recalled.add(message)
    return { ...message, ...createDraftOptionsFromMessage(message) }
  }

  /**
   * Whether the user has taken back a message with the same content. The new message then has to wait until the phone
   * knows whether the earlier one has arrived.
   */
  private isCopyOfRecalledMessage(message: NewOutgoingMessage): boolean {
    return this.recalled.ofCurrentPairing().some(each => isSameContent(message, each))
  }

  /**
   * Asks the computer whether it has received a message that the user took back. If it has, removes the message's text
   * from the draft again, or the copy if the user has sent the text again. Then tells the user.
   */
  private async resolveRecalledMessage(
    message: OutgoingMessage,
    messageSender: OutgoingMessageSender,
  ): Promise<void> {
    const { id, text, attachments, conversationId, owner, start } = message
    // Check later if the message may still be on its way, because it could arrive after the check.
    if (
      this.deliveringIds.has(id) ||
      this.retryScheduler.isRetryScheduled(id) ||
      this.otherWindows.shouldOtherWindowSendMessage(message, true)
    )
      return
    this.retryScheduler.scheduleRetry(id, () => this.sendWaitingMessages())
    // If the computer refuses to look for the message, it doesn't have it.
    const isOnComputer = await messageSender
      .isOnComputer(message)
      .catch(failure => (deliveryStatus(failure) === 'refused' ? false : null))
    // The returned text may be in a draft that the user is editing right now, so wait until all changes are stored.
    if (isOnComputer) await this.waitUntilSavedToDisk()
    if (isOnComputer === null || !this.recalled.removeIfUnchanged(message)) return
    this.retryScheduler.reset(id)
    if (isOnComputer) {
      const duplicate = this.messages.ofCurrentPairing().find(each => isSameContent(each, message))
      // The user may have restricted the new chat after its first message was sent, or when sending the text again. The
      // settings that the message was sent with don't count, because they may have been changed on the computer since.
      if (start) messageSender.restrictChat(conversationId, settingsChangedSinceSent(start.choice))
      if (duplicate?.start) messageSender.restrictChat(conversationId, duplicate.start.choice)
      if (duplicate) this.removeDeliveredMessage(duplicate)
      const key = draftKey(computerFingerprintOfScope(owner), start ? null : conversationId)
      const wasInDraft = this.dependencies.drafts.removeSent(key, text, attachments)
      // If the text was still in the draft, the user hasn't sent it again. A queued message with the same text, such as
      // "continue", is then a message of its own.
      if (!duplicate && !wasInDraft) this.dependencies.removeQueuedCopy(message)
      messageSender.onRefused(new AlreadyArrivedError(conversationId), conversationId)
    }
    this.sendWaitingMessages()
  }

  /**
   * Deletes a message that has arrived. If another window has just changed the settings of its new chat, the message
   * stays and is sent once more.
   */
  private removeDeliveredMessage(message: OutgoingMessage): void {
    if (!this.messages.removeIfUnchanged(message)) return
    this.retryScheduler.reset(message.id)
    deleteSavedContent(this.dependencies.files, message.attachments)
    for (const { id } of message.attachments) this.dependencies.uploads.forgetUpload(id)
  }

  private async saveAttachmentFiles(attachments: readonly Attachment[]): Promise<Attachment[]> {
    const saved: Attachment[] = []
    // Save the files one after another, so that only one of them is in memory.
    for (const attachment of attachments) saved.push(await saveContent(this.dependencies.files, attachment))
    return saved
  }
}

const sendingState = (attachments: readonly Attachment[]) =>
  attachments.every(({ uploaded }) => uploaded) ? 'sending' : 'uploading'

const settingsChangedSinceSent = ({ runtimeMode, accessAt, interactionMode, planAt }: NewChatSettings) => ({
  ...(accessAt && { runtimeMode }),
  ...(planAt && { interactionMode }),
})

const fileIdsOf = ({ attachments = [] }: NewOutgoingMessage) => attachments.map(({ id }) => id).join()

/** Whether both messages have the same text and files, and are for the same chat. */
export const isSameContent = (one: NewOutgoingMessage, other: NewOutgoingMessage) =>
  one.text === other.text &&
  fileIdsOf(one) === fileIdsOf(other) &&
  (other.start ? one.start?.projectId === other.start.projectId : one.conversationId === other.conversationId)

function restoreMessage(
  row: UnknownRecord,
  message: StoredMessage,
  current?: OutgoingMessage,
): OutgoingMessage | null {
  // A message that this window is sending keeps its state, unless another window has taken it over or has already sent
  // some of its text.
  const isSame = current?.text === message.text && current.attachments.length === message.attachments.length
  const isBeingSent = current?.state === 'sending' || current?.state === 'uploading'
  if (isSame && isBeingSent && row.window === current.window) return { ...current, start: message.start }
  const { state, picked, after, steer, known, window } = row
  const wasNeverSent = state === 'waiting' || state === 'uploading'
  if (!wasNeverSent && state !== 'sending' && state !== 'unsure') return null
  return {
    ...message,
    // A message that was being sent when the app ended may have arrived.
    state: wasNeverSent ? 'waiting' : 'unsure',
    ...(Array.isArray(picked) && { picked: picked.filter(each => typeof each === 'string') }),
    ...(typeof after === 'string' && { after }),
    ...(steer === true && { steer }),
    ...(known === true && { known }),
    ...(typeof window === 'string' && { window }),
  }
}

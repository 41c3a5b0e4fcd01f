// Manages everything that the user writes, from the first letter until it has arrived.
import { DRAFT_APP_KEY_PREFIX } from '../appChatReference'
import type { Clock, Stop } from '../clock'
import { TarnRpcError } from '../link/requestErrors'
import type { UploadedRef } from '../live/projectAndThreadRecords'
import type { ChosenAccess } from '../models/newChatSettings'
import { computerFingerprintOfScope, currentPairingScope } from '../pairing/pairingStorageScope'
import { entries, number, readJson } from '../shapes/shapes'
import type { KeyValueStore, UnsentTextStore } from '../storageInterfaces'
import { ChatMessageQueue, withMissingMentions } from './chatMessageQueue'
import { ChatAndFieldDraftStore, draftKey } from './drafts'
import type { FileStore } from './fileStore'
import type { OutgoingMessageSender } from './messageSender'
import { migrateEarlierStore, migrateNewChatSettings } from './migrateEarlierStore'
import { moveDeletedChatContentToDraft } from './moveDeletedChatContentToDraft'
import { OrphanedUploadCleaner } from './orphanedUploadCleaner'
import { Outbox, type RemoveUnsentContent } from './outbox'
import { isQuoteOrAnswersField, quoteAndAnswerSources, removeAndReturnQuote } from './quotesAndAnswers'
import { RefCountedFileStore } from './refCountedFileStore'
import { roomConversationId, roomIdFromConversationId, roomIdFromQueueId, roomQueueId } from './roomMessages'
import type { StoredMessage } from './storedMessages'
import { TransactionalStore } from './transactionalStore'
import { type BrowserWindowRegistry, SINGLE_WINDOW_REGISTRY } from './unresponsiveWindowTracker'
import { AttachmentUploads } from './uploads'

/**
 * Another window may send a message just when the user deletes it in this one. Before its files are deleted on the
 * computer, wait until this window knows about that.
 */
const OTHER_WINDOW_DELAY_MS = 2000

const UNUSED_FILES_KEY = 'tarn.mobile.unusedFiles'
const MAX_UNUSED_FILE_AGE_MS = 24 * 3_600_000

interface OutgoingOptions {
  readonly store: UnsentTextStore
  /** Where earlier versions of the app stored the user's texts. */
  readonly earlierStore?: KeyValueStore
  readonly windows?: BrowserWindowRegistry
  /** Deletes cached data when the storage is full. */
  freeSpace?(): void
  /** Returns the access that new chats on a computer have unless the user chooses another one. */
  defaultAccessOf?(computerFingerprint: string): ChosenAccess
  readonly files: FileStore
  readonly clock: Clock
  newId(): string
}

/**
 * Tells the user that unsent messages are back in their drafts, because they were written for an earlier pairing with
 * the same computer.
 */
class PairedAgainError extends TarnRpcError {
  override name = 'PairedAnew'

  constructor() {
    super('Some messages weren’t sent before you paired this phone again. They’re now drafts in their chats.')
  }
}

export class OutgoingMessageManager {
  readonly clock: Clock
  readonly store: TransactionalStore
  readonly files: RefCountedFileStore
  readonly drafts: ChatAndFieldDraftStore
  readonly uploads: AttachmentUploads
  readonly orphanedUploadCleaner: OrphanedUploadCleaner
  readonly outbox: Outbox
  readonly queue: ChatMessageQueue
  /** Chats that the user is deleting. Their content is neither sent nor returned to a draft. */
  readonly chatsBeingDeleted = new Set<string>()

  constructor({
    store,
    earlierStore,
    files: fileStore,
    clock,
    newId,
    windows = SINGLE_WINDOW_REGISTRY,
    freeSpace,
    defaultAccessOf,
  }: OutgoingOptions) {
    const files = new RefCountedFileStore(fileStore)
    this.clock = clock
    this.store = new TransactionalStore(store, freeSpace)
    if (earlierStore) migrateEarlierStore(earlierStore, this.store)
    migrateNewChatSettings(this.store)
    // A browser loads its stored records later, so migrate them when they arrive.
    this.store.onOtherWindowChange(changed => migrateNewChatSettings(this.store, changed.keys()))
    this.files = files
    this.drafts = new ChatAndFieldDraftStore(this.store, clock, defaultAccessOf)
    this.orphanedUploadCleaner = new OrphanedUploadCleaner(this.store, clock)
    this.uploads = new AttachmentUploads(clock, ref => {
      clock.after(OTHER_WINDOW_DELAY_MS, () => this.deleteUploadIfUnused(ref))
    })
    const { drafts, uploads, chatsBeingDeleted } = this
    const shared = { store: this.store, files, drafts, uploads, clock, newId, windows }
    const isSending = (queueId: string) => {
      const roomId = roomIdFromQueueId(queueId)
      return this.outbox.messages.ofChat(roomId === null ? queueId : roomConversationId(roomId)).length > 0
    }
    this.queue = new ChatMessageQueue({ ...shared, isSending })
    const queueIdOf = (conversationId: string) => {
      const roomId = roomIdFromConversationId(conversationId)
      return roomId === null ? conversationId : roomQueueId(roomId)
    }
    const otherContentSources = (conversationId: string, fingerprint: string | null) => {
      const queueId = queueIdOf(conversationId)
      const { messages } = this.queue
      const queued = messages.ofChat(queueId).map(message => () => messages.removeIfUnchanged(message))
      return [...queued, ...quoteAndAnswerSources(drafts, fingerprint, queueId)]
    }
    const removeQueuedCopy = (arrived: StoredMessage) =>
      this.queue.removeCopyOfArrivedMessage({
        ...arrived,
        conversationId: queueIdOf(arrived.conversationId),
      })
    this.outbox = new Outbox({ ...shared, chatsBeingDeleted, otherContentSources, removeQueuedCopy })
  }

  private deleteUploadIfUnused(upload: UploadedRef): void {
    const messages = [...this.outbox.messages.all(), ...this.queue.messages.all()]
    const isUsed = messages.some(({ attachments }) =>
      attachments.some(({ uploaded }) => uploaded?.id === upload.id),
    )
    if (!isUsed) this.orphanedUploadCleaner.deleteUploadOrRetryLater(upload)
  }

  /** Sends waiting messages and files until the returned function is called. */
  startSending(messageSender: OutgoingMessageSender): Stop {
    if (this.restoreMessagesOfEarlierPairing()) messageSender.onRefused(new PairedAgainError())
    const stops = [
      this.outbox.startSendingMessages(messageSender),
      this.orphanedUploadCleaner.deleteWheneverOnline(messageSender),
      moveDeletedChatContentToDraft(this, messageSender),
    ]
    return () => {
      for (const stop of stops) stop()
      this.drafts.flushDrafts()
    }
  }

  /**
   * Each pairing is new, even with the same computer. Messages that may have arrived continue under the new pairing.
   * Messages that were never sent return to their drafts.
   */
  private restoreMessagesOfEarlierPairing(): boolean {
    const { outbox, queue } = this
    const scope = currentPairingScope()
    const fingerprint = computerFingerprintOfScope(scope)
    const isFromEarlierPairing = ({ owner }: StoredMessage) =>
      fingerprint !== null && owner !== scope && computerFingerprintOfScope(owner) === fingerprint
    const neverStarted = new Set<string>()
    const returnToDraft = ({ conversationId }: StoredMessage, source: RemoveUnsentContent) => {
      const roomId = roomIdFromQueueId(conversationId)
      const chat = roomId === null ? conversationId : roomConversationId(roomId)
      return outbox.moveContentToDraft(draftKey(fingerprint, neverStarted.has(chat) ? null : chat), [source])
    }
    let hasReturned = false
    for (const message of outbox.messages.all().filter(isFromEarlierPairing)) {
      const { state, start, conversationId } = message
      const mayHaveArrived = state === 'sending' || state === 'unsure'
      if (mayHaveArrived)
        outbox.messages.updateIfUnchanged(message, { owner: scope ?? undefined, state: 'unsure' })
      else {
        if (start) neverStarted.add(conversationId)
        hasReturned = returnToDraft(message, () => outbox.recallMessage(message)) || hasReturned
      }
    }
    for (const message of queue.messages.all().filter(isFromEarlierPairing)) {
      const removeQueued = () => queue.messages.removeIfUnchanged(message) && withMissingMentions(message)
      hasReturned = returnToDraft(message, removeQueued) || hasReturned
    }
    // Canceled messages are still looked up, because they may have arrived.
    for (const message of outbox.recalled.all().filter(isFromEarlierPairing))
      outbox.recalled.updateIfUnchanged(message, { owner: scope ?? undefined })
    return hasReturned
  }

  /**
   * Runs `work`, which deletes the given chats. If it succeeds, everything that was written in these chats is deleted,
   * too. If it fails, their messages are sent.
   */
  async whileDeleting<Result>(chats: readonly string[], work: () => Promise<Result>): Promise<Result> {
    for (const chat of chats) this.chatsBeingDeleted.add(chat)
    try {
      const result = await work()
      for (const chat of chats) this.outbox.deleteUnsentContent(chat)
      this.outbox.recalled.removeWhere(({ conversationId }) => chats.includes(conversationId))
      return result
    } finally {
      for (const chat of chats) this.chatsBeingDeleted.delete(chat)
      this.outbox.sendWaitingMessages()
    }
  }

  /** Moves a chat's quote and draft to the draft for new chats. Used if the user continues in a new chat. */
  moveQuoteAndDraftToNewChatDraft(computerFingerprint: string | null, chatId: string): void {
    const quote = () => removeAndReturnQuote(this.drafts, computerFingerprint, chatId)
    const draft = () => this.drafts.removeAndReturnDraft(draftKey(computerFingerprint, chatId))
    this.outbox.moveContentToDraft(draftKey(computerFingerprint), [quote, draft])
  }

  /** Moves a chat's queued messages to the draft of the same chat, where they wait for the user. */
  moveQueuedMessagesToDraft(chatId: string): void {
    const { messages } = this.queue
    const sources = messages.ofChat(chatId).map(message => () => messages.removeIfUnchanged(message))
    this.outbox.moveContentToDraft(
      draftKey(computerFingerprintOfScope(currentPairingScope()), chatId),
      sources,
    )
  }

  /** Whether anything that was written for this computer hasn't been sent yet. */
  hasUnsentMessagesOrDrafts(computerFingerprint: string): boolean {
    return (
      this.unsentMessagesForComputer(computerFingerprint).length +
        this.drafts.chatAndFieldIdsWithDrafts(computerFingerprint).length >
      0
    )
  }

  /** Deletes everything that was written for the paired computer. Called before the phone signs out. */
  deleteMessagesAndDrafts(computerFingerprint: string): void {
    const { store, drafts, outbox, queue, orphanedUploadCleaner, uploads } = this
    // The draft for new chats can have options even if it has no text.
    const keys = [null, ...drafts.chatAndFieldIdsWithDrafts(computerFingerprint)].map(chat =>
      draftKey(computerFingerprint, chat),
    )
    const draftAppPrefix = DRAFT_APP_KEY_PREFIX + JSON.stringify([computerFingerprint]).slice(0, -1)
    const draftAppKeys = store.keys().filter(key => key.startsWith(draftAppPrefix))
    store.transaction(() => {
      for (const messages of [outbox.messages, outbox.recalled, queue.messages])
        messages.removeWhere(({ owner }) => computerFingerprintOfScope(owner) === computerFingerprint)
      for (const key of keys) drafts.deleteDraft(key)
      for (const key of draftAppKeys) store.remove(key)
      orphanedUploadCleaner.cancelPendingDeletions()
    })
    uploads.abortAllUploads()
    // Also deletes files that earlier runs have sent.
    this.deleteUnusedDraftsAndFiles().catch(() => {})
  }

  private unsentMessagesForComputer(fingerprint: string): StoredMessage[] {
    const all = [...this.outbox.messages.all(), ...this.queue.messages.all()]
    return all.filter(({ owner }) => computerFingerprintOfScope(owner) === fingerprint)
  }

  /**
   * Deletes old drafts of text fields outside of chats. Also deletes files that no message or draft needs any more,
   * which are left behind when the app is killed.
   */
  async deleteUnusedDraftsAndFiles(): Promise<void> {
    this.drafts.deleteExpiredFieldDrafts(isQuoteOrAnswersField)
    for (const name of await this.unusedFileNames()) await this.files.remove(name)
  }

  /**
   * Deletes files that have been unused for a day. For browsers in which other windows may be open, because those may
   * need newer files. `timeStore` stores when each file was first found unused.
   */
  async deleteLongUnusedFiles(timeStore: KeyValueStore): Promise<void> {
    const now = this.clock.now()
    const storedTimes = readJson(entries(number), timeStore.get(UNUSED_FILES_KEY), 'unused files') ?? {}
    const earlierTimes = new Map(Object.entries(storedTimes))
    const unusedSince = new Map<string, number>()
    for (const name of await this.unusedFileNames()) {
      const since = earlierTimes.get(name) ?? now
      if (now - since >= MAX_UNUSED_FILE_AGE_MS) await this.files.remove(name)
      else unusedSince.set(name, since)
    }
    timeStore.set(UNUSED_FILES_KEY, JSON.stringify(Object.fromEntries(unusedSince)))
  }

  private async unusedFileNames(): Promise<string[]> {
    const names = await this.files.names()
    const messages = [...this.outbox.messages.all(), ...this.queue.messages.all()]
    const needed = new Set([
      ...this.drafts.fileNamesInDrafts(),
      ...messages.flatMap(({ attachments }) => attachments.flatMap(({ outboxFile }) => outboxFile ?? [])),
    ])
    return names.filter(name => !needed.has(name))
  }
}

// Everything the user writes, from the first letter until it has arrived.
import type { Clock, Stop } from '../clock'
import { TarnRpcError } from '../link/failures'
import { currentPairingScope, fingerprintOf } from '../pairing/pairingScope'
import type { KeyValueStore, WordStore } from '../stores'
import { besideDraft, isBesideDraft, takeQuote } from './besideDrafts'
import { carryOver, joinChoices } from './carryOver'
import type { Courier } from './courier'
import { Drafts, draftKey } from './drafts'
import { leaveGoneChats } from './goneChats'
import type { KeptFiles } from './keptFiles'
import { LastingFiles } from './lastingFiles'
import { MessageQueue } from './messageQueue'
import { ONE_WINDOW, type Windows } from './otherWindows'
import { Outbox, type Taking } from './outbox'
import { queuedRoomOf, roomConversationId, roomOf, roomQueueId } from './roomMessages'
import type { StoredMessage } from './storedMessages'
import { UploadOrphans } from './uploadOrphans'
import { Uploads } from './uploads'
import { WholeStore } from './wholeStore'

interface Phone {
  readonly store: WordStore
  /** Where earlier versions of the app kept what the user wrote. */
  readonly earlierStore?: KeyValueStore
  readonly windows?: Windows
  /** Gives up what can be had again. */
  makeRoom?(): void
  readonly files: KeptFiles
  readonly clock: Clock
  newId(): string
}

/** Messages of an earlier pairing with the same computer are back in their drafts. */
class PairedAnew extends TarnRpcError {
  override name = 'PairedAnew'

  constructor() {
    super('Some messages weren’t sent before you paired this phone again. They’re now drafts in their chats.')
  }
}

export class Outgoing {
  readonly store: WholeStore
  readonly files: LastingFiles
  readonly drafts: Drafts
  readonly uploads: Uploads
  readonly orphans: UploadOrphans
  readonly outbox: Outbox
  readonly queue: MessageQueue
  /** By the user, who wants nothing of them back. */
  readonly deleting = new Set<string>()

  constructor({ store, earlierStore, files: kept, clock, newId, windows = ONE_WINDOW, makeRoom }: Phone) {
    const files = new LastingFiles(kept)
    this.store = new WholeStore(store, makeRoom)
    if (earlierStore) carryOver(earlierStore, this.store)
    joinChoices(this.store)
    // A browser finds them later.
    this.store.onOther(changed => joinChoices(this.store, changed.keys()))
    this.files = files
    this.drafts = new Drafts(this.store, clock)
    this.uploads = new Uploads(clock)
    this.orphans = new UploadOrphans(this.store, clock)
    const { drafts, uploads } = this
    const shared = { store: this.store, files, drafts, uploads, clock, newId, windows }
    const isLeaving = (place: string) => {
      const roomId = queuedRoomOf(place)
      return this.outbox.messages.of(roomId === null ? place : roomConversationId(roomId)).length > 0
    }
    this.queue = new MessageQueue({ ...shared, isLeaving })
    const restOf = (conversationId: string, fingerprint: string | null) => {
      const roomId = roomOf(conversationId)
      const place = roomId === null ? conversationId : roomQueueId(roomId)
      const { messages } = this.queue
      const queued = messages.of(place).map(message => () => messages.remove(message))
      return [...queued, ...besideDraft(drafts, fingerprint, place)]
    }
    this.outbox = new Outbox({ ...shared, restOf })
  }

  /** Carries what waits as long as there is a courier. */
  start(courier: Courier): Stop {
    if (this.returnStranded()) courier.onRefused(new PairedAnew())
    const stops = [this.outbox.start(courier), this.orphans.start(courier), leaveGoneChats(this, courier)]
    return () => {
      for (const stop of stops) stop()
      this.drafts.flushDrafts()
    }
  }

  /**
   * A pairing never comes back, not even with the same computer. What may have arrived goes on under the new one, where it
   * is looked for first. What never left would be neither sent nor seen again, and the user decides about it.
   */
  private returnStranded(): boolean {
    const { outbox, queue } = this
    const scope = currentPairingScope()
    const fingerprint = fingerprintOf(scope)
    const isStranded = ({ owner }: StoredMessage) =>
      fingerprint !== null && owner !== scope && fingerprintOf(owner) === fingerprint
    const neverStarted = new Set<string>()
    const give = ({ conversationId }: StoredMessage, take: Taking) => {
      const roomId = queuedRoomOf(conversationId)
      const chat = roomId === null ? conversationId : roomConversationId(roomId)
      return outbox.giveBack(draftKey(fingerprint, neverStarted.has(chat) ? null : chat), [take])
    }
    let isGiven = false
    for (const message of outbox.messages.all().filter(isStranded)) {
      const { state, start, conversationId } = message
      const mayHaveArrived = state === 'sending' || state === 'unsure'
      if (mayHaveArrived) outbox.messages.replace(message, { owner: scope ?? undefined, state: 'unsure' })
      else {
        if (start) neverStarted.add(conversationId)
        isGiven = give(message, () => outbox.recall(message)) || isGiven
      }
    }
    for (const message of queue.messages.all().filter(isStranded))
      isGiven = give(message, () => queue.messages.remove(message)) || isGiven
    return isGiven
  }

  /** What was written in chats goes with them when the user deletes them. */
  async whileDeleting<Result>(chats: readonly string[], work: () => Promise<Result>): Promise<Result> {
    for (const chat of chats) this.deleting.add(chat)
    try {
      const result = await work()
      for (const chat of chats) this.outbox.forgetChat(chat)
      return result
    } finally {
      for (const chat of chats) this.deleting.delete(chat)
    }
  }

  /** What is written in a chat and not sent goes to where the next one begins. */
  takeToNewChat(fingerprint: string | null, chat: string): void {
    const quote = () => takeQuote(this.drafts, fingerprint, chat)
    const draft = () => this.drafts.take(draftKey(fingerprint, chat))
    this.outbox.giveBack(draftKey(fingerprint), [quote, draft])
  }

  /** Whether something that was written for this computer has not been sent. */
  hasUnsent(fingerprint: string): boolean {
    return this.messagesOf(fingerprint).length + this.drafts.chatsOf(fingerprint).length > 0
  }

  /** Nothing that was written for this computer stays on the phone. */
  forgetComputer(fingerprint: string): void {
    const { store, drafts, outbox, queue, orphans } = this
    // The home has something of its own beside its words.
    const keys = [null, ...drafts.chatsOf(fingerprint)].map(chat => draftKey(fingerprint, chat))
    store.together(() => {
      for (const messages of [outbox.messages, outbox.recalled, queue.messages])
        messages.removeAll(({ owner }) => fingerprintOf(owner) === fingerprint)
      for (const key of keys) drafts.forget(key)
      orphans.forgetAll()
    })
    // With what an earlier run has sent: a browser without encryption looks for it at no other time.
    this.sweep().catch(() => {})
  }

  private messagesOf(fingerprint: string): StoredMessage[] {
    const all = [...this.outbox.messages.all(), ...this.queue.messages.all()]
    return all.filter(({ owner }) => fingerprintOf(owner) === fingerprint)
  }

  /** Deletes old fields, and files that no message and no draft needs any more: what a killed app left behind. */
  async sweep(): Promise<void> {
    this.drafts.forgetOldFields(isBesideDraft)
    const names = await this.files.names()
    const messages = [...this.outbox.messages.all(), ...this.queue.messages.all()]
    const needed = new Set([
      ...this.drafts.keptFiles(),
      ...messages.flatMap(({ attachments }) => attachments.flatMap(({ outboxFile }) => outboxFile ?? [])),
    ])
    for (const name of names) if (!needed.has(name)) await this.files.remove(name)
  }
}

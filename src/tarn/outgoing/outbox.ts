// The messages that the user has sent and the computer has not yet been seen to receive. Each is stored before it
// leaves and forgotten once it has arrived, so that neither a tunnel nor a dead battery loses one; and before one
// that may have arrived goes again, the computer is asked for it.
import { t } from '@/i18n'
import { isOwnFailure, OwnFailure } from '@/i18n/failures/ownFailure'
import type { Clock, Stop } from '../clock'
import { ChatGone, deliveryAfter, dropped } from '../link/failures'
import { meaningsOf, type StartChoice } from '../models/startChoice'
import { currentPairingScope, fingerprintOf } from '../pairing/pairingScope'
import type { PayloadRecord } from '../tools/payload'
import type { Attachment } from './attachments'
import type { Courier } from './courier'
import { type Drafts, draftKey, type Written } from './drafts'
import { FileLost, isSafe, type KeptFiles, keepContent, letGoOf, readable } from './keptFiles'
import { OtherWindows, type Windows } from './otherWindows'
import type { OutgoingMessage } from './outgoingMessage'
import { Pauses } from './pauses'
import { type StoredMessage, StoredMessages } from './storedMessages'
import type { Uploads } from './uploads'
import type { WholeStore } from './wholeStore'

export const OUTBOX_KEY = 'tarn.mobile.outbox'
const RECALLED_KEY = 'tarn.mobile.recalled'

/** A disk that writes nothing keeps no message back for longer. A slow one does: another window may have sent it. */
const LONGEST_WRITE_MS = 5000
/** So soon after he has written, its writer looks where a message goes. */
const JUST_WRITTEN_MS = 5000

/** Takes something away from where it lies, and gives it; null when it isn't there any more. */
export type Taking = () => Written | null

interface OutgoingFacilities {
  readonly windows: Windows
  readonly store: WholeStore
  readonly files: KeptFiles
  readonly drafts: Drafts
  readonly uploads: Uploads
  readonly clock: Clock
  newId(): string
  /** What waits behind a chat's turn, and what is written beside its draft. */
  restOf(conversationId: string, fingerprint: string | null): readonly Taking[]
}

export type NewMessage = Pick<OutgoingMessage, 'conversationId' | 'text'> &
  Partial<
    Pick<
      OutgoingMessage,
      'id' | 'owner' | 'createdAt' | 'attachments' | 'appMention' | 'picked' | 'after' | 'start' | 'steer'
    >
  >

/** The computer said no. The message is back in its draft. */
export class MessageRefused extends OwnFailure {
  override name = 'MessageRefused'
  override readonly isOwn: boolean
  /** As it stands in the draft: the chat may have worded it otherwise than the composer. */
  readonly text: string

  constructor(reason: unknown, text: string) {
    super(reason instanceof Error ? reason.message : String(reason), { cause: reason })
    this.isOwn = isOwnFailure(reason)
    this.text = text
  }
}

/** The computer had it before its words came back. */
class ArrivedAllTheSame extends OwnFailure {
  override name = 'ArrivedAllTheSame'
  override readonly title = 'Already sent'

  constructor() {
    super(t('This message couldn’t be cancelled because your computer had already received it.'))
  }
}

/** Another window had a message on its way, and this one hears of it only now. */
class NotItsTurn extends Error {
  override name = 'NotItsTurn'
}

export class Outbox {
  readonly messages: StoredMessages<OutgoingMessage>
  /** Their words are back where they were written, and the computer may have them, or the chat that they began. */
  readonly recalled: StoredMessages<OutgoingMessage>
  private courier: Courier | null = null
  private wasOnline = false
  /** What is being returned must not leave in between. */
  private isReturning = false
  /** The ids of those that are on their way from here, also when they were taken back since. */
  private readonly delivering = new Set<string>()
  private readonly others: OtherWindows
  private readonly pauses: Pauses
  private readonly phone: OutgoingFacilities

  constructor(phone: OutgoingFacilities) {
    this.phone = phone
    this.pauses = new Pauses(phone.clock)
    this.others = new OtherWindows(phone, () => this.work())
    this.messages = new StoredMessages(phone.store, OUTBOX_KEY, restored)
    this.recalled = new StoredMessages(phone.store, RECALLED_KEY, restored)
  }

  /**
   * Stores the message before it returns. Resolves once it has arrived or waits for the computer, and rejects when it
   * was refused. `notSent` takes back a message that could not leave the phone; without it, the message waits here.
   */
  async submitMessage(
    {
      owner = currentPairingScope() ?? undefined,
      id = this.phone.newId(),
      createdAt = this.phone.clock.now(),
      attachments = [],
      ...content
    }: NewMessage,
    notSent?: (message: OutgoingMessage) => void,
  ): Promise<void> {
    if (this.messages.find(id, owner)) return
    // What one person writes in one chat arrives in order, also while an earlier message is still being looked for.
    const isNext =
      this.messages.of(content.conversationId).length === 0 && !this.wasRecalled({ ...content, attachments })
    const canLeave = isNext && owner === currentPairingScope() && this.courier?.isOnline()
    const courier = (canLeave && this.courier) || null
    const { own: window } = this.phone.windows
    const message: OutgoingMessage = {
      ...content,
      ...(owner !== undefined && { owner }),
      id,
      attachments,
      createdAt,
      state: courier ? leaving(attachments) : 'waiting',
      ...(window && { window }),
    }
    this.messages.add(message)
    const safe = attachments.every(isSafe)
      ? message
      : this.messages.replace(message, { attachments: await this.keepAll(attachments) })
    if (safe && courier) await this.deliver(safe, courier, notSent)
  }

  /** It was written in this window, and has waited for nothing. */
  isJustWritten(id: string): boolean {
    const { clock, windows } = this.phone
    const { window = windows.own, createdAt = 0 } = this.messages.find(id) ?? {}
    return window === windows.own && clock.now() - createdAt < JUST_WRITTEN_MS
  }

  /** Those that wait for another computer, without the user's knowledge. */
  quarantined(): readonly OutgoingMessage[] {
    const own = this.messages.own()
    return this.messages.all().filter(message => !message.known && !own.includes(message))
  }

  noteQuarantined(): void {
    for (const message of this.quarantined()) this.messages.replace(message, { known: true })
  }

  /**
   * For a chat that is no longer there: all that was written in it goes to where new chats are written. False when
   * there was nothing.
   */
  async leaveChat(conversationId: string): Promise<boolean> {
    const owner = currentPairingScope() ?? undefined
    this.phone.drafts.flushDrafts()
    // A file that another window has just sent from the draft would count as given back already, and be lost.
    await this.kept()
    return this.returnChat(conversationId, owner)
  }

  /** For a chat that the user has deleted himself: nothing that was written in it is wanted any more. */
  forgetChat(conversationId: string): void {
    const { drafts, files, store, uploads } = this.phone
    drafts.flushDrafts()
    const owner = currentPairingScope() ?? undefined
    const taken = this.everythingIn(conversationId, owner).flatMap(take => store.together(take) || [])
    for (const { attachments } of taken) {
      for (const { id } of attachments) uploads.cancelUpload(id)
      letGoOf(files, attachments)
    }
    this.recalled.removeAll(message => message.conversationId === conversationId)
  }

  /** For the chat that it begins, also while it leaves. */
  choose(id: string, change: StartChoice): void {
    this.messages.choose(id, change, this.phone.clock.now())
  }

  /** With what was chosen for it since, also after it was taken back. */
  newest(message: OutgoingMessage): OutgoingMessage {
    return this.messages.find(message.id) ?? this.recalled.find(message.id) ?? message
  }

  /** Its words go back to where they were written. */
  cancelOutgoing(id: string): void {
    const message = this.messages.find(id)
    if (message) this.returnToDraft(message)
  }

  /** Sends what waits, now and after every change. An attempt under way goes on after the stop. */
  start(courier: Courier): Stop {
    const work = () => this.phone.store.afterwards(() => this.work())
    const stops = [courier.onChange(work), this.messages.subscribe(work)]
    this.courier = courier
    this.wasOnline = false
    work()
    return () => {
      for (const stop of stops) stop()
      if (this.courier === courier) this.courier = null
    }
  }

  /** In each chat the oldest message goes first; the others wait until it is gone. */
  private work(): void {
    const { courier } = this
    if (!courier || this.isReturning) return
    const online = courier.isOnline()
    if (online && !this.wasOnline) this.pauses.endAll()
    this.wasOnline = online

    if (online) for (const message of this.recalled.own()) void this.settle(message, courier)
    const held = new Set<string>()
    for (const message of this.messages.own()) {
      const { id, conversationId, state, start } = message
      if (held.has(conversationId)) continue
      if (this.wasRecalled(message) || this.others.isElsewhere(message, online)) {
        held.add(conversationId)
        continue
      }
      const isLeaving = state === 'sending' || state === 'uploading'
      // What was chosen since for a chat that it began may not be there.
      if (state !== 'sending' && !start && courier.hasArrived(message)) {
        this.forget(message)
        continue
      }
      held.add(conversationId)
      if (!online || isLeaving || this.delivering.has(id) || this.pauses.isWaiting(id)) continue
      const { own } = this.phone.windows
      const sending = this.messages.replace(message, {
        state: leaving(message.attachments),
        ...(own && { window: own }),
        ...(state === 'unsure' && { again: true }),
      })
      const refused = (failure: unknown) => courier.onRefused(failure, conversationId)
      if (sending) this.deliver(sending, courier).catch(refused)
    }
  }

  private async deliver(
    message: OutgoingMessage,
    courier: Courier,
    notSent?: (message: OutgoingMessage) => void,
  ): Promise<void> {
    const { owner, conversationId, attachments } = message
    let sending: OutgoingMessage | null = message
    this.delivering.add(message.id)
    try {
      if (attachments.length > 0) {
        const way = courier.uploadWay(conversationId)
        const uploaded = await this.phone.uploads.ensureUploaded(attachments, way)
        // The chat goes on showing them from here.
        const shown = uploaded.map(each => readable(this.phone.files, each).catch(() => each))
        const files = { attachments: await Promise.all(shown) }
        sending = this.messages.replace(message, { ...files, state: 'sending' })
      }
      // Taken back, or the phone was paired with another computer, while the files travelled.
      if (!sending) return
      if (owner !== currentPairingScope()) throw dropped()
      const held = sending
      const mayLeave = async () => {
        // What was chosen meanwhile hides whether another window was quicker: it is claimed anew.
        for (let claimed: OutgoingMessage | null = held; claimed; ) {
          await this.kept()
          const [next] = this.messages.of(conversationId)
          if (!next || next !== this.messages.current(claimed)) throw new NotItsTurn()
          claimed = next === claimed ? null : this.messages.replace(next, {})
        }
      }
      await courier.send(sending, mayLeave)
      // Another window may have taken it over meanwhile.
      this.forget(this.messages.find(sending.id, owner) ?? sending)
    } catch (failure) {
      if (!sending) return
      if (failure instanceof NotItsTurn)
        this.messages.replace(sending, { state: sending.again ? 'unsure' : 'waiting' })
      else {
        // What comes back is joined with its draft, which must be what the disk has made of it.
        if (deliveryAfter(failure) === 'refused') await this.kept()
        this.failed(sending, failure, notSent)
      }
    } finally {
      this.delivering.delete(message.id)
      this.work()
    }
  }

  /**
   * Resolves once the disk has done all that was written so far. Killed before a message has left its draft there too,
   * the app would offer again what has arrived.
   */
  private async kept(): Promise<void> {
    const { store, clock } = this.phone
    const isKept = store.isKept().then(() => true)
    for (let seen = -1; seen !== store.written; ) {
      seen = store.written
      let stop: Stop = () => {}
      const longEnough = new Promise<boolean>(resolve => {
        stop = clock.after(LONGEST_WRITE_MS, () => resolve(false))
      })
      const isOver = await Promise.race([isKept, longEnough])
      stop()
      if (isOver) return
    }
  }

  private failed(
    message: OutgoingMessage,
    failure: unknown,
    notSent?: (message: OutgoingMessage) => void,
  ): void {
    const delivery = deliveryAfter(failure)
    if (delivery === 'refused') {
      if (this.returnToDraft(message, failure)) throw new MessageRefused(failure, message.text)
    } else if (delivery === 'not sent' && notSent) {
      this.phone.store.together(() => this.messages.remove(message) && notSent(message))
      throw failure
    } else {
      // A new chat is made in several steps, and some of them may be done.
      const mayBeThere = delivery === 'unsure' || message.start !== undefined
      const mayHaveArrived = message.again || (mayBeThere && message.state === 'sending')
      this.pauses.begin(message.id, () => this.work())
      this.messages.replace(message, { state: mayHaveArrived ? 'unsure' : 'waiting' })
    }
  }

  /** What can't be said in its chat, since there is none, goes back to where new chats are written. */
  private returnToDraft(message: OutgoingMessage, failure?: unknown): boolean {
    const { id, owner, conversationId, start } = message
    // Another window may have taken it over: what it hears counts.
    if (!this.messages.current(message)) return false
    this.pauses.forget(id)
    const lost = failure instanceof FileLost ? failure.attachmentId : undefined
    if (start !== undefined || failure instanceof ChatGone) {
      this.returnChat(conversationId, owner, lost)
      return true
    }
    const key = draftKey(fingerprintOf(owner), conversationId)
    return this.giveBack(key, [() => this.recall(message, failure !== undefined)], lost)
  }

  /** All that was written in a chat that isn't there: it would be out of reach. */
  private returnChat(conversationId: string, owner: string | undefined, lost?: string): boolean {
    return this.giveBack(draftKey(fingerprintOf(owner)), this.everythingIn(conversationId, owner), lost)
  }

  private everythingIn(conversationId: string, owner: string | undefined): Taking[] {
    const fingerprint = fingerprintOf(owner)
    const messages = this.messages
      .all()
      .filter(each => each.owner === owner && each.conversationId === conversationId)
    const sent = messages.map(message => () => this.recall(message))
    const unsent = () => this.phone.drafts.take(draftKey(fingerprint, conversationId))
    return [...sent, ...this.phone.restOf(conversationId, fingerprint), unsent]
  }

  /**
   * Puts into a draft what was `taken` for it, all but a file that is `lost`. Each goes by itself: another window may be
   * giving back the same, and each is there once.
   */
  giveBack(key: string, taken: readonly Taking[], lost?: string): boolean {
    const { store, drafts } = this.phone
    drafts.flushDrafts()
    this.isReturning = true
    const given = taken.filter(take =>
      store.together(() => {
        const written = take()
        if (!written) return false
        const attachments = written.attachments.filter(({ id }) => id !== lost)
        drafts.restoreToDraft(key, { ...written, attachments })
        return written.text !== '' || written.attachments.length > 0
      }),
    )
    this.isReturning = false
    this.work()
    return given.length > 0
  }

  /** Takes it out of here as it was written, with all that was chosen for it. */
  recall(held: OutgoingMessage, isRefused = false): Written | null {
    const message = this.messages.remove(held)
    if (!message) return null
    const { state, start, again, window } = message
    // How far another window has come with it is heard late.
    const isElsewhere = window !== undefined && window !== this.phone.windows.own
    const mayBeThere = again || isElsewhere || state === 'unsure' || state === 'sending'
    // Of a new chat that was refused some steps may be done.
    if (mayBeThere && (start || !isRefused)) this.recalled.add(message)
    return { ...message, ...meaningsOf(message) }
  }

  /** The same words, sent anew, wait until it is known whether they need to. */
  private wasRecalled(message: NewMessage): boolean {
    return this.recalled.own().some(each => saysTheSame(message, each))
  }

  private async settle(message: OutgoingMessage, courier: Courier): Promise<void> {
    const { id, text, attachments, conversationId, owner, start } = message
    // While it is on its way it may still get there.
    if (this.delivering.has(id) || this.pauses.isWaiting(id) || this.others.isElsewhere(message, true)) return
    this.pauses.begin(id, () => this.work())
    // What the computer refuses to look for isn't there.
    const isThere = await courier
      .hasReached(message)
      .catch(failure => (deliveryAfter(failure) === 'refused' ? false : null))
    // Its words may be in a draft that is being written here.
    if (isThere) await this.kept()
    if (isThere === null || !this.recalled.remove(message)) return
    this.pauses.forget(id)
    if (isThere) {
      const again = this.messages.own().find(each => saysTheSame(each, message))
      if (again) this.forget(again)
      const key = draftKey(fingerprintOf(owner), start ? null : conversationId)
      this.phone.drafts.takeSent(key, text, attachments)
      courier.onRefused(new ArrivedAllTheSame(), conversationId)
    }
    this.work()
  }

  /** What another window has just chosen for its chat stays, and is brought there once more. */
  private forget(message: OutgoingMessage): void {
    if (!this.messages.remove(message)) return
    this.pauses.forget(message.id)
    letGoOf(this.phone.files, message.attachments)
    for (const { id } of message.attachments) this.phone.uploads.forgetUpload(id)
  }

  private async keepAll(attachments: readonly Attachment[]): Promise<Attachment[]> {
    const kept: Attachment[] = []
    // One after the other: only one lies in memory.
    for (const attachment of attachments) kept.push(await keepContent(this.phone.files, attachment))
    return kept
  }
}

const leaving = (attachments: readonly Attachment[]) =>
  attachments.every(({ uploaded }) => uploaded) ? 'sending' : 'uploading'

const filesOf = ({ attachments = [] }: NewMessage) => attachments.map(({ id }) => id).join()

const saysTheSame = (one: NewMessage, other: NewMessage) =>
  one.text === other.text &&
  filesOf(one) === filesOf(other) &&
  (other.start ? one.start?.projectId === other.start.projectId : one.conversationId === other.conversationId)

function restored(
  row: PayloadRecord,
  message: StoredMessage,
  held?: OutgoingMessage,
): OutgoingMessage | null {
  // What is leaving from here goes on, until another window has taken it over, or had sent some of its words before.
  const isSame = held?.text === message.text && held.attachments.length === message.attachments.length
  const isLeaving = held?.state === 'sending' || held?.state === 'uploading'
  if (isSame && isLeaving && row.window === held.window) return { ...held, start: message.start }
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

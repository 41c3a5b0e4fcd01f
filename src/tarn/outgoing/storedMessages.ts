// A list of messages that outlives the app, each a record of its own. Each belongs to the pairing it was written under:
// those of another computer stay where they are, unseen and unsent, until the phone is paired with it again.
import type { AppMention } from '../appChatReference'
import type { Stop } from '../clock'
import { Listeners } from '../listeners'
import { rechosen, type Start, type StartChoice, start } from '../models/startChoice'
import { currentPairingScope, onPairingScope } from '../pairing/pairingScope'
import { heldList } from '../sameItems'
import { read } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { isRecord, type PayloadRecord } from '../tools/payload'
import { type Attachment, parseAttachment } from './attachments'
import type { WholeStore } from './wholeStore'

export interface StoredMessage {
  /** Absent when there was no pairing. */
  readonly owner?: string
  readonly id: string
  readonly conversationId: string
  readonly text: string
  readonly attachments: readonly Attachment[]
  readonly appMention?: AppMention
  readonly createdAt: number
  /** On the first message of a new chat. */
  readonly start?: Start
}

export class StoredMessages<Message extends StoredMessage> {
  private list: readonly Message[] = []
  /** What the order of the list is stored as, by the message's id. */
  private readonly places = new Map<string, number>()
  /** What was handed out last: a list stays the same one until something in it changed. */
  private shown: readonly Message[] = []
  private readonly shownChats = new Map<string, readonly Message[]>()
  private readonly listeners = new Listeners()
  private readonly store: WholeStore
  private readonly head: string
  private readonly restored: Restore<Message>

  constructor(store: WholeStore, key: string, restored: Restore<Message>) {
    this.store = store
    this.head = `${key}.`
    this.restored = restored
    this.read(store.keys())
    store.onOther(changed => {
      if (this.read(changed.keys())) this.listeners.tell()
    })
  }

  /** Also tells when the phone is paired with another computer. */
  readonly subscribe = (listener: () => void): Stop => {
    const stops = [this.listeners.add(listener), onPairingScope(listener)]
    return () => {
      for (const stop of stops) stop()
    }
  }

  all(): readonly Message[] {
    return this.list
  }

  /** Those of the paired computer. */
  own(): readonly Message[] {
    const scope = currentPairingScope()
    this.shown = heldList(
      this.shown,
      this.list.filter(({ owner }) => scope !== null && owner === scope),
    )
    return this.shown
  }

  of(conversationId: string): readonly Message[] {
    const messages = this.own().filter(message => message.conversationId === conversationId)
    const kept = heldList(this.shownChats.get(conversationId), messages)
    this.shownChats.set(conversationId, kept)
    return kept
  }

  find(id: string, owner = currentPairingScope() ?? undefined): Message | undefined {
    return this.list.find(message => message.id === id && message.owner === owner)
  }

  add(message: Message): void {
    const last = this.list.at(-1)
    // By the clock, so that windows that don't know of each other yet agree.
    this.places.set(message.id, Math.max(message.createdAt, last ? this.placeOf(last) + 1 : 0))
    this.change([...this.list, message])
  }

  putFirst(message: Message): void {
    const [first] = this.list
    this.places.set(message.id, first ? this.placeOf(first) - 1 : message.createdAt)
    this.change([message, ...this.list])
  }

  /**
   * Gives the changed message, or null when this one was changed or removed meanwhile: what comes too late must not
   * undo what came before. Nor does it when another window was quicker, which shows a moment later.
   */
  replace(held: Message, change: Partial<Message>): Message | null {
    const message = this.current(held)
    if (!message) return null
    const changed = { ...message, ...change }
    this.claimed(message, () => this.change(this.list.map(each => (each === message ? changed : each))))
    return changed
  }

  /**
   * Gives what it removed, or null as `replace` does. What is written together with it holds only if no other window was
   * quicker.
   */
  remove(held: Message): Message | null {
    const message = this.current(held)
    if (!message) return null
    this.claimed(message, () => this.change(this.list.filter(each => each !== message)))
    return message
  }

  /** With what was chosen for it since. Undefined once anything else of it was changed. */
  current(held: Message): Message | undefined {
    const now = this.list.find(({ id, owner }) => id === held.id && owner === held.owner)
    return structuralEqual({ ...now, start: null }, { ...held, start: null }) ? now : undefined
  }

  /** What a new chat is to run with may be chosen while its message leaves, and in any window. */
  choose(id: string, change: StartChoice, now: number): void {
    const message = this.find(id)
    if (!message?.start) return
    const start = { ...message.start, choice: rechosen(message.start.choice, change, now) }
    const key = this.head + id
    // How far the message has come is only known where it leaves.
    this.store.set(key, JSON.stringify({ ...parsed(this.store.get(key)), start }))
    this.list = this.list.map(each => (each === message ? { ...message, start } : each))
    this.listeners.tell()
  }

  removeAll(which: (message: Message) => boolean): void {
    if (this.list.some(which)) this.change(this.list.filter(message => !which(message)))
  }

  private claimed(message: Message, work: () => void): void {
    this.store.together(() => {
      this.store.claim(this.head + message.id)
      work()
    })
  }

  private change(list: readonly Message[]): void {
    const gone = new Map(this.list.map(message => [message.id, message]))
    this.store.together(() => {
      for (const message of list) {
        if (gone.get(message.id) !== message)
          this.store.set(this.head + message.id, storedText(message, this.placeOf(message)))
        gone.delete(message.id)
      }
      for (const id of gone.keys()) this.store.remove(this.head + id)
    })
    for (const id of gone.keys()) this.places.delete(id)
    this.list = list
    this.listeners.tell()
  }

  /** False when none of these records is one of its own. */
  private read(keys: Iterable<string>): boolean {
    const own = [...keys].filter(key => key.startsWith(this.head))
    if (own.length === 0) return false
    const messages = new Map(this.list.map(message => [message.id, message]))
    for (const key of own) {
      const id = key.slice(this.head.length)
      const row = parsed(this.store.get(key))
      const message = row && parseMessage(row)
      const found = message && this.restored(row, message, messages.get(id))
      if (found) {
        messages.set(id, found)
        this.places.set(id, Number(row.place) || 0)
      } else messages.delete(id)
    }
    this.list = [...messages.values()].sort((a, b) => this.placeOf(a) - this.placeOf(b))
    return true
  }

  private placeOf({ id }: Message): number {
    return this.places.get(id) ?? 0
  }
}

/**
 * Completes a row whose common fields are sound, or gives null for one that is not. `held` is what stands here of a
 * message that another window has changed.
 */
type Restore<Message> = (row: PayloadRecord, message: StoredMessage, held?: Message) => Message | null

/** What is on the computer already, or in a file, is not stored twice. */
function storedText(message: StoredMessage, place: number): string {
  const attachments = message.attachments.map(each =>
    each.uploaded || each.outboxFile ? { ...each, data: '' } : each,
  )
  return JSON.stringify({ ...message, attachments, place })
}

function parsed(text: string | null): PayloadRecord | null {
  try {
    const row: unknown = JSON.parse(text ?? '')
    return isRecord(row) ? row : null
  } catch {
    return null
  }
}

function parseMessage(row: PayloadRecord): StoredMessage | null {
  const { owner, id, conversationId, text, attachments, appMention, createdAt } = row
  if (typeof id !== 'string' || !id || typeof conversationId !== 'string') return null
  if (typeof text !== 'string' || !Array.isArray(attachments)) return null
  const begins = row.start === undefined ? null : read(start, row.start, 'a new chat')
  return {
    ...(typeof owner === 'string' && { owner }),
    id,
    conversationId,
    text,
    attachments: attachments.flatMap(each => parseAttachment(each) ?? []),
    ...(isRecord(appMention) && { appMention: appMention as unknown as AppMention }),
    createdAt: Number(createdAt) || 0,
    ...(begins && { start: begins }),
  }
}

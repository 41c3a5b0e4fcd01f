// A list of messages that outlives the app. Each belongs to the pairing it was written under: those of another
// computer stay where they are, unseen and unsent, until the phone is paired with it again.
import type { AppMention } from '../appChatReference'
import type { Stop } from '../clock'
import { Listeners } from '../listeners'
import { currentPairingScope, onPairingScope } from '../pairing/pairingScope'
import { keptList } from '../sameItems'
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
}

export class StoredMessages<Message extends StoredMessage> {
  private list: readonly Message[]
  /** What was handed out last: a list stays the same one until something in it changed. */
  private shown: readonly Message[] = []
  private readonly shownChats = new Map<string, readonly Message[]>()
  private readonly listeners = new Listeners()
  private readonly store: WholeStore
  private readonly key: string

  /** `restored` completes a row whose common fields are sound, or gives null for one that is not. */
  constructor(
    store: WholeStore,
    key: string,
    restored: (row: PayloadRecord, message: StoredMessage) => Message | null,
  ) {
    this.store = store
    this.key = key
    this.list = readRows(store, key).flatMap(row => {
      const message = isRecord(row) && parseMessage(row)
      return (message && restored(row as PayloadRecord, message)) || []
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
    this.shown = keptList(
      this.shown,
      this.list.filter(({ owner }) => scope !== null && owner === scope),
    )
    return this.shown
  }

  of(conversationId: string): readonly Message[] {
    const messages = this.own().filter(message => message.conversationId === conversationId)
    const kept = keptList(this.shownChats.get(conversationId), messages)
    this.shownChats.set(conversationId, kept)
    return kept
  }

  find(id: string, owner = currentPairingScope() ?? undefined): Message | undefined {
    return this.list.find(message => message.id === id && message.owner === owner)
  }

  add(message: Message): void {
    this.change([...this.list, message])
  }

  putFirst(message: Message): void {
    this.change([message, ...this.list])
  }

  /**
   * Gives the changed message, or null when this one was changed or removed meanwhile: what comes too late must not
   * undo what came before.
   */
  replace(message: Message, change: Partial<Message>): Message | null {
    if (!this.list.includes(message)) return null
    const changed = { ...message, ...change }
    this.change(this.list.map(each => (each === message ? changed : each)))
    return changed
  }

  /** False, and nothing is removed, when this one was changed or removed meanwhile. `others` go with it. */
  remove(message: Message, others: readonly Message[] = []): boolean {
    if (!this.list.includes(message)) return false
    this.change(this.list.filter(each => each !== message && !others.includes(each)))
    return true
  }

  private change(list: readonly Message[]): void {
    this.list = list
    if (list.length > 0) this.store.set(this.key, JSON.stringify(list.map(forStore)))
    else this.store.remove(this.key)
    this.listeners.tell()
  }
}

/** What is on the computer already, or in a file, is not stored twice. */
function forStore<Message extends StoredMessage>(message: Message): Message {
  const attachments = message.attachments.map(each =>
    each.uploaded || each.outboxFile ? { ...each, data: '' } : each,
  )
  return { ...message, attachments }
}

function readRows(store: WholeStore, key: string): unknown[] {
  try {
    const rows: unknown = JSON.parse(store.get(key) ?? '[]')
    return Array.isArray(rows) ? rows : []
  } catch {
    return []
  }
}

function parseMessage(row: PayloadRecord): StoredMessage | null {
  const { owner, id, conversationId, text, attachments, appMention, createdAt } = row
  if (typeof id !== 'string' || !id || typeof conversationId !== 'string') return null
  if (typeof text !== 'string' || !Array.isArray(attachments)) return null
  return {
    ...(typeof owner === 'string' && { owner }),
    id,
    conversationId,
    text,
    attachments: attachments.flatMap(each => parseAttachment(each) ?? []),
    ...(isRecord(appMention) && { appMention: appMention as unknown as AppMention }),
    createdAt: Number(createdAt) || 0,
  }
}

// A list of messages that survives a restart. Messages for another computer stay in the list, but aren't shown or sent
// until the phone is paired with that computer again.
import type { AppMention } from '../appChatReference'
import type { Stop } from '../clock'
import { ListenerSet } from '../listeners'
import {
  applyNewChatSettingsChange,
  type NewChatProjectAndSettings,
  type NewChatSettings,
  newChatProjectAndSettingsShape,
} from '../models/newChatSettings'
import { currentPairingScope, onCurrentPairingChange } from '../pairing/pairingStorageScope'
import { sameList } from '../reuseUnchangedItems'
import { readValue } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { isRecord, type UnknownRecord } from '../tools/payloadValues'
import { type Attachment, parseAttachment } from './attachments'
import type { TransactionalStore } from './transactionalStore'

export interface StoredMessage {
  /** Missing if the phone wasn't paired. */
  readonly owner?: string
  readonly id: string
  readonly conversationId: string
  readonly text: string
  readonly attachments: readonly Attachment[]
  readonly appMention?: AppMention
  readonly createdAt: number
  /** Only set on the first message of a new chat. */
  readonly start?: NewChatProjectAndSettings
}

export class StoredMessages<Message extends StoredMessage> {
  private list: readonly Message[] = []
  /** Stored numbers that define the order of the list, by message id. */
  private readonly positions = new Map<string, number>()
  /** The lists that were last returned. A list stays the same object until something in it changes. */
  private lastOfCurrentPairing: readonly Message[] = []
  private readonly lastByChat = new Map<string, readonly Message[]>()
  private readonly listeners = new ListenerSet()
  private readonly store: TransactionalStore
  private readonly keyPrefix: string
  private readonly restore: RestoreMessage<Message>

  constructor(store: TransactionalStore, key: string, restore: RestoreMessage<Message>) {
    this.store = store
    this.keyPrefix = `${key}.`
    this.restore = restore
    this.loadMessages(store.keys())
    store.onOtherWindowChange(changed => {
      if (this.loadMessages(changed.keys())) this.listeners.notify()
    })
  }

  /** Also notifies when the phone is paired with another computer. */
  readonly subscribe = (listener: () => void): Stop => {
    const stops = [this.listeners.add(listener), onCurrentPairingChange(listener)]
    return () => {
      for (const stop of stops) stop()
    }
  }

  all(): readonly Message[] {
    return this.list
  }

  /** The messages for the paired computer. */
  ofCurrentPairing(): readonly Message[] {
    const scope = currentPairingScope()
    this.lastOfCurrentPairing = sameList(
      this.lastOfCurrentPairing,
      this.list.filter(({ owner }) => scope !== null && owner === scope),
    )
    return this.lastOfCurrentPairing
  }

  ofChat(conversationId: string): readonly Message[] {
    const messages = this.ofCurrentPairing().filter(message => message.conversationId === conversationId)
    const stableList = sameList(this.lastByChat.get(conversationId), messages)
    this.lastByChat.set(conversationId, stableList)
    return stableList
  }

  find(messageId: string, pairingScope = currentPairingScope() ?? undefined): Message | undefined {
    return this.list.find(message => message.id === messageId && message.owner === pairingScope)
  }

  add(message: Message): void {
    const last = this.list.at(-1)
    // The position is based on the clock, so that all windows use the same order.
    this.positions.set(message.id, Math.max(message.createdAt, last ? this.sortPositionOf(last) + 1 : 0))
    this.saveMessages([...this.list, message])
  }

  prepend(message: Message): void {
    const [first] = this.list
    this.positions.set(message.id, first ? this.sortPositionOf(first) - 1 : message.createdAt)
    this.saveMessages([message, ...this.list])
  }

  /**
   * Returns the changed message, or null if it has been changed or removed since the caller read it. If another window
   * was faster, the change is dropped a moment later.
   */
  updateIfUnchanged(expected: Message, change: Partial<Message>): Message | null {
    const message = this.findIfUnchanged(expected)
    if (!message) return null
    const changed = { ...message, ...change }
    this.writeIfUnchangedByOtherWindow(message, () =>
      this.saveMessages(this.list.map(each => (each === message ? changed : each))),
    )
    return changed
  }

  /**
   * Returns the removed message, or null in the same cases as `updateIfUnchanged`. If another window was faster, the
   * whole transaction is dropped.
   */
  removeIfUnchanged(expected: Message): Message | null {
    const message = this.findIfUnchanged(expected)
    if (!message) return null
    this.writeIfUnchangedByOtherWindow(message, () =>
      this.saveMessages(this.list.filter(each => each !== message)),
    )
    return message
  }

  /** Returns the stored message, or undefined if anything has changed except the settings of its new chat. */
  findIfUnchanged(expected: Message): Message | undefined {
    const storedMessage = this.list.find(({ id, owner }) => id === expected.id && owner === expected.owner)
    return structuralEqual({ ...storedMessage, start: null }, { ...expected, start: null })
      ? storedMessage
      : undefined
  }

  /** Changes the settings of a new chat. Any window can do this, even while the message is being sent. */
  updateNewChatSettings(messageId: string, change: NewChatSettings, now: number): void {
    const message = this.find(messageId)
    if (!message?.start) return
    this.updateNewChat(messageId, { choice: applyNewChatSettingsChange(message.start.choice, change, now) })
  }

  /** Like `updateNewChatSettings`, for the other fields of `start`. */
  updateNewChat(messageId: string, change: Partial<NewChatProjectAndSettings>): void {
    const message = this.find(messageId)
    if (!message?.start) return
    const start = { ...message.start, ...change }
    const key = this.keyPrefix + messageId
    // Change only this part of the record, because only the window that sends the message knows its state.
    this.store.set(key, JSON.stringify({ ...parseRecord(this.store.get(key)), start }))
    this.list = this.list.map(each => (each === message ? { ...message, start } : each))
    this.listeners.notify()
  }

  removeWhere(shouldRemove: (message: Message) => boolean): void {
    if (this.list.some(shouldRemove)) this.saveMessages(this.list.filter(message => !shouldRemove(message)))
  }

  private writeIfUnchangedByOtherWindow(message: Message, write: () => void): void {
    this.store.transaction(() => {
      this.store.abortIfChangedByOtherWindow(this.keyPrefix + message.id)
      write()
    })
  }

  private saveMessages(messages: readonly Message[]): void {
    // Starts with all previous messages. Those that are still in the new list are deleted from this map below.
    const removed = new Map(this.list.map(message => [message.id, message]))
    this.store.transaction(() => {
      for (const message of messages) {
        if (removed.get(message.id) !== message)
          this.store.set(this.keyPrefix + message.id, serializeMessage(message, this.sortPositionOf(message)))
        removed.delete(message.id)
      }
      for (const id of removed.keys()) this.store.remove(this.keyPrefix + id)
    })
    for (const id of removed.keys()) this.positions.delete(id)
    this.list = messages
    this.listeners.notify()
  }

  /** Returns false if none of the keys belongs to this list. */
  private loadMessages(keys: Iterable<string>): boolean {
    const messageKeys = [...keys].filter(key => key.startsWith(this.keyPrefix))
    if (messageKeys.length === 0) return false
    const messages = new Map(this.list.map(message => [message.id, message]))
    for (const key of messageKeys) {
      const id = key.slice(this.keyPrefix.length)
      const row = parseRecord(this.store.get(key))
      const message = row && parseMessage(row)
      const restored = message && this.restore(row, message, messages.get(id))
      if (restored) {
        messages.set(id, restored)
        this.positions.set(id, Number(row.place) || 0)
      } else messages.delete(id)
    }
    this.list = [...messages.values()].sort((a, b) => this.sortPositionOf(a) - this.sortPositionOf(b))
    return true
  }

  private sortPositionOf({ id }: Message): number {
    return this.positions.get(id) ?? 0
  }
}

/**
 * Completes a message from its stored row. Returns null if the rest of the row is invalid. `previousVersion` is the
 * previous version of a message that another window has changed.
 */
type RestoreMessage<Message> = (
  row: UnknownRecord,
  message: StoredMessage,
  previousVersion?: Message,
) => Message | null

/**
 * Returns the message as it is stored. The content of an attachment is left out if it is already on the computer or in
 * a file.
 */
function serializeMessage(message: StoredMessage, position: number): string {
  const attachments = message.attachments.map(each =>
    each.uploaded || each.outboxFile ? { ...each, data: '' } : each,
  )
  return JSON.stringify({ ...message, attachments, place: position })
}

function parseRecord(text: string | null): UnknownRecord | null {
  try {
    const row: unknown = JSON.parse(text ?? '')
    return isRecord(row) ? row : null
  } catch {
    return null
  }
}

function parseMessage(row: UnknownRecord): StoredMessage | null {
  const { owner, id, conversationId, text, attachments, appMention, createdAt } = row
  if (typeof id !== 'string' || !id || typeof conversationId !== 'string') return null
  if (typeof text !== 'string' || !Array.isArray(attachments)) return null
  const parsedStart =
    row.start === undefined ? null : readValue(newChatProjectAndSettingsShape, row.start, 'a new chat')
  return {
    ...(typeof owner === 'string' && { owner }),
    id,
    conversationId,
    text,
    attachments: attachments.flatMap(each => parseAttachment(each) ?? []),
    ...(isRecord(appMention) && { appMention: appMention as unknown as AppMention }),
    createdAt: Number(createdAt) || 0,
    ...(parsedStart && { start: parsedStart }),
  }
}

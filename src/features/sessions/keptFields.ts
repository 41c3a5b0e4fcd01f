// What is typed outside of chats, into the fields of cards, sheets and pages: like a draft it stays until it has
// arrived, whatever becomes of the screen. Who has sent it empties the field.
import { useSyncExternalStore } from 'react'
import { FIELD, fieldKey } from '@/tarn/outgoing/drafts'
import { currentPairingScope, fingerprintOf } from '@/tarn/pairing/pairingScope'
import { readJson, type Shape } from '@/tarn/shapes/shapes'
import { outgoing } from './outgoing'

const { drafts } = outgoing

const fingerprint = () => fingerprintOf(currentPairingScope())

/** `name` says which field of which thing it is. */
export const ownField = (name: string): string => fieldKey(fingerprint(), name)

/** Of the fields in which something stands. */
export function fieldNames(): string[] {
  const chats = drafts.chatsOf(fingerprint() ?? '')
  return chats.flatMap(chat => (chat?.startsWith(FIELD) ? chat.slice(FIELD.length) : []))
}

export function useKeptText(name: string): readonly [text: string, write: (text: string) => void] {
  const key = ownField(name)
  const read = () => drafts.readDraft(key)
  const text = useSyncExternalStore(drafts.subscribe, read, read)
  return [text, next => drafts.writeDraft(key, next)]
}

/** For what is more than a text. Null empties it. */
export function keptValue<Value>(key: string, shape: Shape<Value>) {
  return {
    read: (): Value | null => readJson(shape, drafts.readDraft(key) || null, 'kept field'),
    write: (value: Value | null): void => drafts.writeDraft(key, value === null ? '' : JSON.stringify(value)),
  }
}

// What is typed outside of chats, into the fields of cards, sheets and pages. Like a draft it stays until it has arrived
// or the user throws it away, whatever becomes of the screen: every field of the app keeps its words here, and forms in
// `keptForms`. Passwords, keys and codes are never kept.
import { useSyncExternalStore } from 'react'
import { useComputerId } from '@/features/connection/useConnection'
import type { Stop } from '@/tarn/clock'
import { FIELD, fieldKey } from '@/tarn/outgoing/drafts'
import { currentPairingScope, fingerprintOf } from '@/tarn/pairing/pairingScope'
import { readJson, type Shape } from '@/tarn/shapes/shapes'
import { standingOf } from './edits'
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

/** `takeSent` is for what has arrived: what was written since stays. */
export type KeptText = readonly [
  text: string,
  write: (text: string) => void,
  takeSent: (sent: string) => void,
]

/** What has arrived or was thrown away is gone at once, also for an app that is killed right after. */
export function keep(key: string, text: string, within = drafts): void {
  if (text) within.writeDraft(key, text)
  else within.clearDraft(key)
}

/** The key of a field for whom it is drawn: right after the start the pairing is still being read. */
export const useField = (name: string): string => fieldKey(useComputerId(), name)

export function useStored(key: string): string {
  const read = () => drafts.readDraft(key)
  return useSyncExternalStore(drafts.subscribe, read, read)
}

export function useKeptText(name: string): KeptText {
  const key = useField(name)
  return [useStored(key), text => keep(key, text), sent => drafts.takeSent(key, sent)]
}

/**
 * What the words of a field were sent for, kept with them: the app may end before it hears of their arrival, and can then
 * see by it whether they have.
 */
export function usePurpose(name: string): readonly [purpose: string, write: (purpose: string) => void] {
  const key = useField(name)
  const read = () => drafts.readMeaning(key)
  return [useSyncExternalStore(drafts.subscribe, read, read), purpose => drafts.writeMeaning(key, purpose)]
}

export type KeptSource = ReturnType<typeof keptText>

/** The same for a prompt, and for who shouldn't be drawn with every letter. */
export function keptText(name: string) {
  const key = ownField(name)
  return {
    subscribe: drafts.subscribe,
    read: () => drafts.readDraft(key),
    /** What was typed over this text of the computer's. Once that is the same, there is nothing to keep. */
    over(given: string) {
      const text = drafts.readDraft(key)
      const standing = text ? standingOf(text, drafts.readMeaning(key), given) : 'same'
      if (standing === 'same') keep(key, '')
      return { text: standing === 'same' ? '' : text, isOvertaken: standing === 'overtaken' }
    },
    /** `from` is what it was begun from. */
    write(text: string, from = '') {
      drafts.writeMeaning(key, from)
      keep(key, text)
    },
    takeSent: (sent: string) => drafts.takeSent(key, sent),
    /** The same for what a prompt was answered with: another answer that was begun since stays whole. */
    takeAnswer(answer: string) {
      if (drafts.readDraft(key).trim() === answer.trim()) keep(key, '')
    },
  }
}

/** Another window of the browser may change it at any time. */
export interface KeptValue<Value> {
  subscribe: (listener: () => void) => Stop
  /** The same object until it changes. */
  read: () => Value | null
  /** Null empties it. */
  write: (value: Value | null) => void
}

/** For what is more than a text. */
export function keptValue<Value>(key: string, shape: Shape<Value>, within = drafts): KeptValue<Value> {
  let last: { text: string; value: Value | null } = { text: '', value: null }
  return {
    subscribe: within.subscribe,
    read() {
      const text = within.readDraft(key)
      if (text !== last.text) last = { text, value: readJson(shape, text || null, 'kept field') }
      return last.value
    },
    write(value) {
      last = { text: value === null ? '' : JSON.stringify(value), value }
      keep(key, last.text, within)
    },
  }
}

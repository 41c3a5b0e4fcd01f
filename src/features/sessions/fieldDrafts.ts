// What is typed outside of chats, into the fields of cards, sheets and pages. Like a draft it stays until it has arrived
// or the user throws it away, whatever becomes of the screen: every field of the app keeps its words here, and forms in
// `keptForms`. Passwords, keys and codes are never kept.
import { useSyncExternalStore } from 'react'
import { useComputerId } from '@/features/connection/useConnection'
import type { Stop } from '@/tarn/clock'
import { FIELD_DRAFT_PREFIX, fieldDraftKey } from '@/tarn/outgoing/drafts'
import { computerFingerprintOfScope, currentPairingScope } from '@/tarn/pairing/pairingScope'
import { readJson, type Shape } from '@/tarn/shapes/shapes'
import { fieldEditStatus } from './formEdits'
import { outgoingContent } from './outgoing'

const { drafts } = outgoingContent

const currentFingerprint = () => computerFingerprintOfScope(currentPairingScope())

/** `fieldName` says which field of which thing it is. */
export const currentFieldDraftKey = (fieldName: string): string =>
  fieldDraftKey(currentFingerprint(), fieldName)

/** Of the fields in which something stands. */
export function fieldNamesWithDrafts(): string[] {
  const chats = drafts.chatsAndFieldsWithDrafts(currentFingerprint() ?? '')
  return chats.flatMap(chat =>
    chat?.startsWith(FIELD_DRAFT_PREFIX) ? chat.slice(FIELD_DRAFT_PREFIX.length) : [],
  )
}

/** `takeSent` is for what has arrived: what was written since stays. */
export type FieldDraft = readonly [
  text: string,
  write: (text: string) => void,
  takeSent: (sent: string) => void,
]

/** What has arrived or was thrown away is gone at once, also for an app that is killed right after. */
export function saveFieldDraft(draftKey: string, text: string, store = drafts): void {
  if (text) store.writeDraft(draftKey, text)
  else store.clearDraft(draftKey)
}

/** The key of a field for whom it is drawn: right after the start the pairing is still being read. */
export const useFieldDraftKey = (fieldName: string): string => fieldDraftKey(useComputerId(), fieldName)

export function useDraftText(draftKey: string): string {
  const read = () => drafts.readDraft(draftKey)
  return useSyncExternalStore(drafts.subscribe, read, read)
}

export function useFieldDraft(fieldName: string): FieldDraft {
  const key = useFieldDraftKey(fieldName)
  return [useDraftText(key), text => saveFieldDraft(key, text), sent => drafts.removeSent(key, sent)]
}

/**
 * What the words of a field were sent for, kept with them: the app may end before it hears of their arrival, and can then
 * see by it whether they have.
 */
export function useSentDraftPurpose(
  fieldName: string,
): readonly [purpose: string, write: (purpose: string) => void] {
  const key = useFieldDraftKey(fieldName)
  const read = () => drafts.readDraftOptions(key)
  return [
    useSyncExternalStore(drafts.subscribe, read, read),
    purpose => drafts.writeDraftOptions(key, purpose),
  ]
}

export type FieldDraftStore = ReturnType<typeof fieldDraft>

/** The same for a prompt, and for who shouldn't be drawn with every letter. */
export function fieldDraft(fieldName: string) {
  const key = currentFieldDraftKey(fieldName)
  return {
    subscribe: drafts.subscribe,
    read: () => drafts.readDraft(key),
    /** What was typed over this text of the computer's. Once that is the same, there is nothing to keep. */
    restore(given: string) {
      const text = drafts.readDraft(key)
      const status = text ? fieldEditStatus(text, drafts.readDraftOptions(key), given) : 'same'
      if (status === 'same') saveFieldDraft(key, '')
      return { text: status === 'same' ? '' : text, hasConflict: status === 'overtaken' }
    },
    /** `from` is what it was begun from. */
    write(text: string, from = '') {
      drafts.writeDraftOptions(key, from)
      saveFieldDraft(key, text)
    },
    removeSent: (sent: string) => drafts.removeSent(key, sent),
    /** The same for what a prompt was answered with: another answer that was begun since stays whole. */
    removeAnswer(answer: string) {
      if (drafts.readDraft(key).trim() === answer.trim()) saveFieldDraft(key, '')
    },
  }
}

/** Another window of the browser may change it at any time. */
export interface JsonDraft<Value> {
  subscribe: (listener: () => void) => Stop
  /** The same object until it changes. */
  read: () => Value | null
  /** Null empties it. */
  write: (value: Value | null) => void
}

/** For what is more than a text. */
export function createJsonDraft<Value>(
  draftKey: string,
  shape: Shape<Value>,
  store = drafts,
): JsonDraft<Value> {
  let cached: { text: string; value: Value | null } = { text: '', value: null }
  return {
    subscribe: store.subscribe,
    read() {
      const text = store.readDraft(draftKey)
      if (text !== cached.text) cached = { text, value: readJson(shape, text || null, 'kept field') }
      return cached.value
    },
    write(value) {
      cached = { text: value === null ? '' : JSON.stringify(value), value }
      saveFieldDraft(draftKey, cached.text, store)
    },
  }
}

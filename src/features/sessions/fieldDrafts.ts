// Drafts of text fields outside of chats. The text is stored until it has been sent or the user discards it, even if
// its screen closes. Never store passwords, keys or codes here.
import { useSyncExternalStore } from 'react'
import { useComputerId } from '@/features/connection/useConnection'
import type { Stop } from '@/tarn/clock'
import { FIELD_DRAFT_PREFIX, fieldDraftKey } from '@/tarn/outgoing/drafts'
import { computerFingerprintOfScope, currentPairingScope } from '@/tarn/pairing/pairingStorageScope'
import { readJson, type ShapeValidator } from '@/tarn/shapes/shapes'
import { fieldEditStatus } from './formEdits'
import { outgoingMessageManager } from './outgoingMessages'

const { drafts } = outgoingMessageManager

const currentFingerprint = () => computerFingerprintOfScope(currentPairingScope())

/**
 * Storage key of a field's draft for the paired computer. `fieldName` identifies the field and the item it belongs to.
 */
export const currentComputerFieldDraftKey = (fieldName: string): string =>
  fieldDraftKey(currentFingerprint(), fieldName)

/** Names of all fields that have a draft. */
export function fieldNamesWithDrafts(): string[] {
  const ids = drafts.chatAndFieldIdsWithDrafts(currentFingerprint() ?? '')
  return ids.flatMap(id => (id?.startsWith(FIELD_DRAFT_PREFIX) ? id.slice(FIELD_DRAFT_PREFIX.length) : []))
}

/**
 * The text of a field's draft, and two functions that change it. `removeSent` removes text that has been sent, and
 * keeps what was written since.
 */
export type FieldDraft = readonly [
  text: string,
  write: (text: string) => void,
  removeSent: (sentText: string) => void,
]

/**
 * Saves the draft of a field. An empty text deletes the draft immediately, so that sent or discarded text doesn't come
 * back if the app is killed.
 */
export function saveFieldDraft(draftKey: string, text: string, store = drafts): void {
  if (text) store.writeDraft(draftKey, text)
  else store.clearDraft(draftKey)
}

/**
 * Hook that returns the storage key of a field's draft. Also works right after the start, while the pairing is still
 * being loaded.
 */
export const useFieldDraftKey = (fieldName: string): string => fieldDraftKey(useComputerId(), fieldName)

export function useDraftText(draftKey: string): string {
  const read = () => drafts.readDraft(draftKey)
  return useSyncExternalStore(drafts.subscribe, read, read)
}

export function useFieldDraft(fieldName: string): FieldDraft {
  const key = useFieldDraftKey(fieldName)
  return [useDraftText(key), text => saveFieldDraft(key, text), sentText => drafts.removeSent(key, sentText)]
}

/**
 * Returns a note that is stored with the draft, and a function to change it. The note tells for which request the text
 * was sent, so that the app can check after a restart whether the text was received.
 */
export function useSentDraftPurpose(
  fieldName: string,
): readonly [purpose: string, write: (purpose: string) => void] {
  const key = useFieldDraftKey(fieldName)
  const read = () => drafts.readSerializedDraftOptions(key)
  return [
    useSyncExternalStore(drafts.subscribe, read, read),
    purpose => drafts.writeSerializedDraftOptions(key, purpose),
  ]
}

export type FieldDraftStore = ReturnType<typeof fieldDraft>

/**
 * Like `useFieldDraft`, but not a hook. For dialogs, and for components that shouldn't render again at every keystroke.
 */
export function fieldDraft(fieldName: string) {
  const key = currentComputerFieldDraftKey(fieldName)
  return {
    subscribe: drafts.subscribe,
    read: () => drafts.readDraft(key),
    /**
     * Returns the text that the user typed in place of `currentText`, the computer's current text. If the two are
     * equal, deletes the draft and returns an empty text.
     */
    restore(currentText: string) {
      const text = drafts.readDraft(key)
      const status = text
        ? fieldEditStatus(text, drafts.readSerializedDraftOptions(key), currentText)
        : 'same'
      if (status === 'same') saveFieldDraft(key, '')
      return { text: status === 'same' ? '' : text, hasConflict: status === 'overtaken' }
    },
    /** `baseText` is the computer's text that the user began to edit. */
    write(text: string, baseText = '') {
      drafts.writeSerializedDraftOptions(key, baseText)
      saveFieldDraft(key, text)
    },
    removeSent: (sentText: string) => drafts.removeSent(key, sentText),
    /** Removes an answer that has been sent, unless the user has typed a different one since. */
    removeAnswer(answer: string) {
      if (drafts.readDraft(key).trim() === answer.trim()) saveFieldDraft(key, '')
    },
  }
}

/** A stored draft. Another browser window may change it at any time. */
export interface DraftStore<Value> {
  subscribe: (listener: () => void) => Stop
  /** Returns the same object until the draft changes. */
  read: () => Value | null
  /** Null deletes the draft. */
  write: (value: Value | null) => void
}

/** Draft of any value, stored as JSON. */
export function createDraftStore<Value>(
  draftKey: string,
  shape: ShapeValidator<Value>,
  store = drafts,
): DraftStore<Value> {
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

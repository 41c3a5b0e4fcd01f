// Lets other screens send a quote, a focus request or a hint to a chat's composer.
import { useSyncExternalStore } from 'react'
import { currentComputerFieldDraftKey } from '@/features/sessions/fieldDrafts'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { removeInvisibleCharactersAndLongGaps } from '@/i18n/invisibleCharacters'
import { quoteDraftFieldName } from '@/tarn/outgoing/quotesAndAnswers'
import { firstChars } from '@/tarn/tools/payloadValues'
import { createListeners } from '@/ui/listeners'

export interface ComposerInbox {
  readonly quote: string | null
  /** Increases with every request to focus the composer. */
  readonly focus: number
  /** Shown instead of the composer's usual placeholder. */
  readonly hint: string | null
}

export const QUOTE_MAX_CHARS = 4000

const EMPTY: ComposerInbox = { quote: null, focus: 0, hint: null }
const inboxes = new Map<string, ComposerInbox>()
const listeners = createListeners()

const { drafts } = outgoingMessageManager

/**
 * Storage key of the quote. The quote is stored like a draft, because a message such as "Make it shorter" means nothing
 * without it.
 */
const quoteDraftKey = (inboxKey: string) => currentComputerFieldDraftKey(quoteDraftFieldName(inboxKey))

/** Inboxes are identified by conversation id. A new chat has no id yet, and therefore no inbox. */
export function readInbox(conversationId?: string | null): ComposerInbox {
  if (!conversationId) return EMPTY
  const inbox = inboxes.get(conversationId) ?? EMPTY
  // The stored quote may have changed. For example, another window may have sent it.
  const quote = drafts.readDraft(quoteDraftKey(conversationId)) || null
  if (quote === inbox.quote) return inbox
  const updated = { ...inbox, quote }
  inboxes.set(conversationId, updated)
  return updated
}

function updateInbox(inboxKey: string, fields: Partial<ComposerInbox>): void {
  inboxes.set(inboxKey, { ...readInbox(inboxKey), ...fields })
  if (fields.quote) drafts.writeDraft(quoteDraftKey(inboxKey), fields.quote)
  // Delete the stored quote immediately. Otherwise, a sent quote could return if the app is closed now.
  else if (fields.quote === null) drafts.clearDraft(quoteDraftKey(inboxKey))
  listeners.notify()
}

/** Sets the quote of the chat's next message, and focuses the composer. */
export function quoteInto(conversationId: string, quoteForNextMessage: string): void {
  const quote = firstChars(removeInvisibleCharactersAndLongGaps(quoteForNextMessage).trim(), QUOTE_MAX_CHARS)
  if (quote) updateInbox(conversationId, { quote, focus: readInbox(conversationId).focus + 1, hint: null })
}

/**
 * Adds `message`, which is about `subject` on another screen, to a chat's draft. The subject becomes the quote only if
 * the draft is empty. Otherwise, the existing text would seem to be about it.
 */
export function addMessageWithQuote(
  subject: string,
  message: string,
  inboxKey: string,
  draftKey: string,
): void {
  const isFirst = drafts.readDraft(draftKey) === '' && readInbox(inboxKey).quote === null
  drafts.appendToDraft(
    draftKey,
    isFirst ? message : `${removeInvisibleCharactersAndLongGaps(subject)}\n${message}`,
  )
  if (isFirst) quoteInto(inboxKey, subject)
  else focusComposer(inboxKey)
}

/** Focuses the composer and shows `placeholder` in it. Returns a function that removes this placeholder. */
export function focusComposer(conversationId: string, placeholder: string | null = null): () => void {
  updateInbox(conversationId, { focus: readInbox(conversationId).focus + 1, hint: placeholder })
  return () => {
    if (placeholder !== null && readInbox(conversationId).hint === placeholder)
      updateInbox(conversationId, { hint: null })
  }
}

export function clearHint(conversationId: string): void {
  if (readInbox(conversationId).hint !== null) updateInbox(conversationId, { hint: null })
}

export function clearQuote(conversationId: string): void {
  const { quote, hint } = readInbox(conversationId)
  if (quote !== null || hint !== null) updateInbox(conversationId, { quote: null, hint: null })
}

export function useComposerInbox(conversationId?: string | null): ComposerInbox {
  const read = () => readInbox(conversationId)
  return useSyncExternalStore(subscribe, read, read)
}

/** Also subscribes to the drafts, because a browser may load stored drafts only after the first frame. */
function subscribe(listener: () => void): () => void {
  const stops = [listeners.subscribe(listener), drafts.subscribe(listener)]
  return () => {
    for (const stop of stops) stop()
  }
}

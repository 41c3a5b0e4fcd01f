// How other screens reach a chat's composer without knowing it: a quote for the next message, a wish for the
// keyboard, and a hint in place of the placeholder.
import { useSyncExternalStore } from 'react'
import { currentFieldDraftKey } from '@/features/sessions/fieldDrafts'
import { outgoingContent } from '@/features/sessions/outgoing'
import { removeInvisibleCharactersAndGaps } from '@/i18n/visibleText'
import { quoteDraftFieldName } from '@/tarn/outgoing/quotesAndAnswers'
import { firstChars } from '@/tarn/tools/payloadValues'
import { createListeners } from '@/ui/listeners'

export interface ComposerInbox {
  readonly quote: string | null
  /** Rises with every wish for the keyboard. */
  readonly focus: number
  readonly hint: string | null
}

export const QUOTE_MAX_CHARS = 4000

const EMPTY: ComposerInbox = { quote: null, focus: 0, hint: null }
const inboxes = new Map<string, ComposerInbox>()
const listeners = createListeners()

const { drafts } = outgoingContent

/** With the draft that it belongs to: "Make it shorter" means nothing without what it is about. */
const quoteDraftKey = (inboxKey: string) => currentFieldDraftKey(quoteDraftFieldName(inboxKey))

/** By conversation id; the composer of a new chat has none. */
export function readInbox(conversationId?: string | null): ComposerInbox {
  if (!conversationId) return EMPTY
  const inbox = inboxes.get(conversationId) ?? EMPTY
  // Another window may have taken it, or it went with all that was written in a chat that is gone.
  const quote = drafts.readDraft(quoteDraftKey(conversationId)) || null
  if (quote === inbox.quote) return inbox
  const updated = { ...inbox, quote }
  inboxes.set(conversationId, updated)
  return updated
}

function updateInbox(inboxKey: string, fields: Partial<ComposerInbox>): void {
  inboxes.set(inboxKey, { ...readInbox(inboxKey), ...fields })
  if (fields.quote !== undefined) drafts.writeDraft(quoteDraftKey(inboxKey), fields.quote ?? '')
  listeners.notify()
}

export function quoteInto(conversationId: string, text: string): void {
  const quote = firstChars(removeInvisibleCharactersAndGaps(text).trim(), QUOTE_MAX_CHARS)
  if (quote) updateInbox(conversationId, { quote, focus: readInbox(conversationId).focus + 1, hint: null })
}

/**
 * Words about something that another screen showed. A message quotes only one thing: what comes to words that wait there
 * names its own in the text, or all of them would go out as words about that one.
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
    isFirst ? message : `${removeInvisibleCharactersAndGaps(subject)}\n${message}`,
  )
  if (isFirst) quoteInto(inboxKey, subject)
  else focusComposer(inboxKey)
}

export function focusComposer(conversationId: string, hint: string | null = null): void {
  updateInbox(conversationId, { focus: readInbox(conversationId).focus + 1, hint })
}

export function clearQuote(conversationId: string): void {
  const { quote, hint } = readInbox(conversationId)
  if (quote !== null || hint !== null) updateInbox(conversationId, { quote: null, hint: null })
}

export function useComposerInbox(conversationId?: string | null): ComposerInbox {
  const read = () => readInbox(conversationId)
  return useSyncExternalStore(subscribe, read, read)
}

/** A browser may read what was kept a moment after its first frame. */
function subscribe(listener: () => void): () => void {
  const stops = [listeners.subscribe(listener), drafts.subscribe(listener)]
  return () => {
    for (const stop of stops) stop()
  }
}

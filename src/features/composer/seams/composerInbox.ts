// How other screens reach a chat's composer without knowing it: a quote for the next message, a wish for the
// keyboard, and a hint in place of the placeholder.
import { useSyncExternalStore } from 'react'
import { ownField } from '@/features/sessions/keptFields'
import { outgoing } from '@/features/sessions/outgoing'
import { visibleAtOnce } from '@/i18n/visibleText'
import { quoteField } from '@/tarn/outgoing/besideDrafts'
import { headOf } from '@/tarn/tools/payload'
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

const { drafts } = outgoing

/** With the draft that it belongs to: "Make it shorter" means nothing without what it is about. */
const quoteKey = (key: string) => ownField(quoteField(key))

/** By conversation id; the composer of a new chat has none. */
export function readInbox(key?: string | null): ComposerInbox {
  if (!key) return EMPTY
  const held = inboxes.get(key) ?? EMPTY
  // Another window may have taken it, or it went with all that was written in a chat that is gone.
  const quote = drafts.readDraft(quoteKey(key)) || null
  if (quote === held.quote) return held
  const kept = { ...held, quote }
  inboxes.set(key, kept)
  return kept
}

function change(key: string, fields: Partial<ComposerInbox>): void {
  inboxes.set(key, { ...readInbox(key), ...fields })
  if (fields.quote !== undefined) drafts.writeDraft(quoteKey(key), fields.quote ?? '')
  listeners.notify()
}

export function quoteInto(key: string, text: string): void {
  const quote = headOf(visibleAtOnce(text).trim(), QUOTE_MAX_CHARS)
  if (quote) change(key, { quote, focus: readInbox(key).focus + 1, hint: null })
}

/**
 * Words about something that another screen showed. A message quotes only one thing: what comes to words that wait there
 * names its own in the text, or all of them would go out as words about that one.
 */
export function sayAbout(subject: string, words: string, key: string, draft: string): void {
  const isFirst = drafts.readDraft(draft) === '' && readInbox(key).quote === null
  drafts.addToDraft(draft, isFirst ? words : `${visibleAtOnce(subject)}\n${words}`)
  if (isFirst) quoteInto(key, subject)
  else focusComposer(key)
}

export function focusComposer(key: string, hint: string | null = null): void {
  change(key, { focus: readInbox(key).focus + 1, hint })
}

export function clearQuote(key: string): void {
  const { quote, hint } = readInbox(key)
  if (quote !== null || hint !== null) change(key, { quote: null, hint: null })
}

export function useComposerInbox(key?: string | null): ComposerInbox {
  const read = () => readInbox(key)
  return useSyncExternalStore(subscribe, read, read)
}

/** A browser may read what was kept a moment after its first frame. */
function subscribe(listener: () => void): () => void {
  const stops = [listeners.subscribe(listener), drafts.subscribe(listener)]
  return () => {
    for (const stop of stops) stop()
  }
}

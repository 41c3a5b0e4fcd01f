// How other screens reach a chat's composer without knowing it: a quote for the next message, a wish for the
// keyboard, and a hint in place of the placeholder.
import { useSyncExternalStore } from 'react'
import { ownField } from '@/features/sessions/keptFields'
import { outgoing } from '@/features/sessions/outgoing'
import { visibleAtOnce } from '@/tarn/words/visibleText'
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
const quoteKey = (key: string) => ownField(`quote:${key}`)

/** By conversation id; the composer of a new chat has none. */
export function readInbox(key?: string | null): ComposerInbox {
  if (!key) return EMPTY
  const held = inboxes.get(key)
  if (held) return held
  const quote = drafts.readDraft(quoteKey(key))
  if (!quote) return EMPTY
  const kept = { ...EMPTY, quote }
  inboxes.set(key, kept)
  return kept
}

function change(key: string, fields: Partial<ComposerInbox>): void {
  inboxes.set(key, { ...readInbox(key), ...fields })
  if (fields.quote !== undefined) drafts.writeDraft(quoteKey(key), fields.quote ?? '')
  listeners.notify()
}

export function quoteInto(key: string, text: string): void {
  const quote = visibleAtOnce(text).trim().slice(0, QUOTE_MAX_CHARS)
  if (quote) change(key, { quote, focus: readInbox(key).focus + 1, hint: null })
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

/** The quote stands above the message, in the way agents read it. */
export function quoted(quote: string, message: string): string {
  const lines = quote.split('\n').map(line => `> ${line}`)
  return lines.join('\n') + (message && `\n\n${message}`)
}

/** The same taken apart again; null for a message that only quotes, or doesn't. */
export function takenApart(text: string): { quote: string; message: string } | null {
  const [, quote, message] = /^((?:> .*\n)+)\n([\s\S]+)$/.exec(text) ?? []
  return quote && message ? { quote: quote.replace(/^> /gm, '').trim(), message } : null
}

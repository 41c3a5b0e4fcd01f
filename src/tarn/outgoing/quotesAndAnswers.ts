// What is written for a chat and not in its draft: the quote for its next message, and what the user has answered so far
// to the questions of its agent. Each is kept in a field of its own.
import {
  entries,
  flag,
  list,
  number,
  optional,
  or,
  readJson,
  record,
  type ShapeValue,
  text,
} from '../shapes/shapes'
import { quoted } from '../words/quotes'
import { type DraftContent, type Drafts, FIELD_DRAFT_PREFIX, fieldDraftKey } from './drafts'

const QUOTE_PREFIX = 'quote:'
const ANSWERS_PREFIX = 'answers:'

/** `place` is the chat, or what a group chat's messages wait under. */
export const quoteDraftFieldName = (conversationId: string): string => QUOTE_PREFIX + conversationId
export const answersDraftFieldName = (conversationId: string, requestId = ''): string =>
  `${ANSWERS_PREFIX}${conversationId}:${requestId}`

export const questionAnswersShape = record({
  step: or(number, 0),
  chosen: or(entries(list(text)), {}),
  typed: or(entries(text), {}),
  /** On its way, or there. */
  sent: optional(flag),
})

/** What can be said without the question. */
export function typedAnswerText(answers: ShapeValue<typeof questionAnswersShape> | null): string {
  return answers && !answers.sent ? Object.values(answers.typed).join('\n\n').trim() : ''
}

/** Places by the names of their fields. */
const CONVERSATION_PATTERNS = [/^quote:(.+)$/, /^answers:((?:tarnbot(?:-room)?:)?[^:]+):/]

export const isQuoteOrAnswersField = (name: string): boolean =>
  CONVERSATION_PATTERNS.some(pattern => pattern.test(name))

interface Field {
  readonly key: string
  readonly place: string
  readonly words: string
}

/** By name, so that a quote comes last: the draft is about it. */
function fieldsOf(drafts: Drafts, fingerprint: string | null): Field[] {
  const written = fingerprint === null ? [] : drafts.chatsAndFieldsWithDrafts(fingerprint)
  const names = written.flatMap(chat =>
    chat?.startsWith(FIELD_DRAFT_PREFIX) ? chat.slice(FIELD_DRAFT_PREFIX.length) : [],
  )
  return names.sort().flatMap(name => {
    const place = CONVERSATION_PATTERNS.map(pattern => pattern.exec(name)?.[1]).find(Boolean)
    if (!place) return []
    const key = fieldDraftKey(fingerprint, name)
    const stored = drafts.readDraft(key)
    const words = name.startsWith(QUOTE_PREFIX)
      ? quoted(stored, '')
      : typedAnswerText(readJson(questionAnswersShape, stored, 'kept answers'))
    return { key, place, words }
  })
}

/** What the draft of this place is about, as words of the message. */
export function removeAndReturnQuote(
  drafts: Drafts,
  fingerprint: string | null,
  conversationId: string,
): DraftContent {
  const { text } = drafts.removeAndReturnDraft(
    fieldDraftKey(fingerprint, quoteDraftFieldName(conversationId)),
  )
  return { text: text && quoted(text, ''), attachments: [] }
}

export function conversationsWithQuoteOrAnswers(drafts: Drafts, fingerprint: string | null): string[] {
  return fieldsOf(drafts, fingerprint).flatMap(({ place, words }) => (words ? place : []))
}

/** Each takes one field of this place. */
export function quoteAndAnswerSources(
  drafts: Drafts,
  fingerprint: string | null,
  conversationId: string,
): (() => DraftContent)[] {
  const fields = fieldsOf(drafts, fingerprint).filter(({ place }) => place === conversationId)
  return fields.map(({ key, words }) => () => {
    drafts.removeAndReturnDraft(key)
    return { text: words, attachments: [] }
  })
}

// Stores what the user has prepared for a chat besides the draft itself: the quote for the next message, and unfinished
// answers to the agent's questions. Each is stored in its own field.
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
import { quoted } from '../words/prependQuote'
import { type ChatAndFieldDraftStore, type DraftContent, FIELD_DRAFT_PREFIX, fieldDraftKey } from './drafts'

const QUOTE_PREFIX = 'quote:'
const ANSWERS_PREFIX = 'answers:'

/**
 * Name of the field that stores the quote for a chat's next message. For a group chat, pass the id of its message
 * queue.
 */
export const quoteDraftFieldName = (conversationId: string): string => QUOTE_PREFIX + conversationId
export const answersDraftFieldName = (conversationId: string, requestId = ''): string =>
  `${ANSWERS_PREFIX}${conversationId}:${requestId}`

export const questionAnswersShape = record({
  step: or(number, 0),
  chosen: or(entries(list(text)), {}),
  typed: or(entries(text), {}),
  /** Set once the answers are being sent, and kept after they have arrived. */
  sent: optional(flag),
})

/**
 * The answers that the user typed. Unlike chosen options, they make sense without the question. Empty if the answers
 * were already sent.
 */
export function joinFreeTextAnswers(answers: ShapeValue<typeof questionAnswersShape> | null): string {
  return answers && !answers.sent ? Object.values(answers.typed).join('\n\n').trim() : ''
}

/** Patterns that extract the conversation id from the name of a field. */
const CONVERSATION_PATTERNS = [/^quote:(.+)$/, /^answers:((?:tarnbot(?:-room)?:)?[^:]+):/]

export const isQuoteOrAnswersField = (draftFieldName: string): boolean =>
  CONVERSATION_PATTERNS.some(pattern => pattern.test(draftFieldName))

interface QuoteOrAnswersField {
  readonly key: string
  readonly conversationId: string
  readonly messageText: string
}

/** Sorted by name, so that a quote comes last, directly before the draft that refers to it. */
function quoteAndAnswersFields(
  drafts: ChatAndFieldDraftStore,
  fingerprint: string | null,
): QuoteOrAnswersField[] {
  const draftIds = fingerprint === null ? [] : drafts.chatAndFieldIdsWithDrafts(fingerprint)
  const names = draftIds.flatMap(draftId =>
    draftId?.startsWith(FIELD_DRAFT_PREFIX) ? draftId.slice(FIELD_DRAFT_PREFIX.length) : [],
  )
  return names.sort().flatMap(name => {
    const conversationId = CONVERSATION_PATTERNS.map(pattern => pattern.exec(name)?.[1]).find(Boolean)
    if (!conversationId) return []
    const key = fieldDraftKey(fingerprint, name)
    const stored = drafts.readDraft(key)
    const messageText = name.startsWith(QUOTE_PREFIX)
      ? quoted(stored, '')
      : joinFreeTextAnswers(readJson(questionAnswersShape, stored, 'kept answers'))
    return { key, conversationId, messageText }
  })
}

/** Removes the quote for the next message, and returns it as part of the message text. */
export function removeAndReturnQuote(
  drafts: ChatAndFieldDraftStore,
  fingerprint: string | null,
  conversationId: string,
): DraftContent {
  const { text } = drafts.removeAndReturnDraft(
    fieldDraftKey(fingerprint, quoteDraftFieldName(conversationId)),
  )
  return { text: text && quoted(text, ''), attachments: [] }
}

export function chatIdsWithQuoteOrAnswers(
  drafts: ChatAndFieldDraftStore,
  computerFingerprint: string | null,
): string[] {
  return quoteAndAnswersFields(drafts, computerFingerprint).flatMap(({ conversationId, messageText }) =>
    messageText ? conversationId : [],
  )
}

/**
 * Returns one function for each quote and answer of this conversation. The function removes the stored text and returns
 * it.
 */
export function quoteAndAnswerSources(
  drafts: ChatAndFieldDraftStore,
  fingerprint: string | null,
  conversationId: string,
): (() => DraftContent)[] {
  const fields = quoteAndAnswersFields(drafts, fingerprint).filter(
    field => field.conversationId === conversationId,
  )
  return fields.map(({ key, messageText }) => () => {
    drafts.removeAndReturnDraft(key)
    return { text: messageText, attachments: [] }
  })
}

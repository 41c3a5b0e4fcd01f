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
  type Shaped,
  text,
} from '../shapes/shapes'
import { quoted } from '../words/quotes'
import { type Drafts, FIELD, fieldKey, type Written } from './drafts'

const QUOTE = 'quote:'
const ANSWERS = 'answers:'

/** `place` is the chat, or what a group chat's messages wait under. */
export const quoteField = (place: string): string => QUOTE + place
export const answersField = (place: string, requestId = ''): string => `${ANSWERS}${place}:${requestId}`

export const answersShape = record({
  step: or(number, 0),
  chosen: or(entries(list(text)), {}),
  typed: or(entries(text), {}),
  /** On its way, or there. */
  sent: optional(flag),
})

/** What can be said without the question. */
export function wordsOf(answers: Shaped<typeof answersShape> | null): string {
  return answers && !answers.sent ? Object.values(answers.typed).join('\n\n').trim() : ''
}

/** Places by the names of their fields. */
const PLACES = [/^quote:(.+)$/, /^answers:((?:tarnbot(?:-room)?:)?[^:]+):/]

export const isBesideDraft = (name: string): boolean => PLACES.some(pattern => pattern.test(name))

interface Field {
  readonly key: string
  readonly place: string
  readonly words: string
}

/** By name, so that a quote comes last: the draft is about it. */
function fieldsOf(drafts: Drafts, fingerprint: string | null): Field[] {
  const written = fingerprint === null ? [] : drafts.chatsOf(fingerprint)
  const names = written.flatMap(chat => (chat?.startsWith(FIELD) ? chat.slice(FIELD.length) : []))
  return names.sort().flatMap(name => {
    const place = PLACES.map(pattern => pattern.exec(name)?.[1]).find(Boolean)
    if (!place) return []
    const key = fieldKey(fingerprint, name)
    const kept = drafts.readDraft(key)
    const words = name.startsWith(QUOTE)
      ? quoted(kept, '')
      : wordsOf(readJson(answersShape, kept, 'kept answers'))
    return { key, place, words }
  })
}

/** What the draft of this place is about, as words of the message. */
export function takeQuote(drafts: Drafts, fingerprint: string | null, place: string): Written {
  const { text } = drafts.take(fieldKey(fingerprint, quoteField(place)))
  return { text: text && quoted(text, ''), attachments: [] }
}

export function placesWithWords(drafts: Drafts, fingerprint: string | null): string[] {
  return fieldsOf(drafts, fingerprint).flatMap(({ place, words }) => (words ? place : []))
}

/** Each takes one field of this place. */
export function besideDraft(drafts: Drafts, fingerprint: string | null, from: string): (() => Written)[] {
  const fields = fieldsOf(drafts, fingerprint).filter(({ place }) => place === from)
  return fields.map(({ key, words }) => () => {
    drafts.take(key)
    return { text: words, attachments: [] }
  })
}

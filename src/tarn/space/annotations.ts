// The notes that people put to a place of a page. The computer keeps each as one JSON text.

import { onlyVisible } from '@/i18n/visibleText'
import { isRecord, listOf, textOf } from '../tools/payload'

export interface Annotation {
  quote?: string
  body: string
}

/** What is in no known form is shown as it is. */
export function parseInlineAnnotation(thread: string): Annotation {
  let value: unknown
  try {
    value = JSON.parse(thread)
  } catch {
    return { body: thread }
  }
  if (!isRecord(value)) return { body: thread }
  const quote = textOf(value.quote)
  const said = Array.isArray(value.messages)
    ? listOf(value.messages)
        .flatMap(message => (isRecord(message) && textOf(message.body)) || [])
        .join('\n')
    : typeof value.text === 'string'
      ? value.text
      : ''
  return { ...(quote && { quote }), body: said || thread }
}

export function annotationThread(quote: string, note: string, id: string, now: number): string {
  const message = {
    id,
    author: 'local-user',
    body: onlyVisible(note).trim(),
    createdAt: new Date(now).toISOString(),
  }
  return JSON.stringify({ ...(quote.trim() && { quote: quote.trim() }), messages: [message] })
}

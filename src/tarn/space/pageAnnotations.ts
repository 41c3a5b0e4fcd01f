// The notes that people put to a place of a page. The computer keeps each as one JSON text.

import { removeInvisibleCharacters } from '@/i18n/visibleText'
import { asList, asText, isRecord } from '../tools/payloadValues'

export interface PageAnnotation {
  quote?: string
  body: string
}

/** What is in no known form is shown as it is. */
export function parseInlineAnnotation(annotationJson: string): PageAnnotation {
  let value: unknown
  try {
    value = JSON.parse(annotationJson)
  } catch {
    return { body: annotationJson }
  }
  if (!isRecord(value)) return { body: annotationJson }
  const quote = asText(value.quote)
  const noteText = Array.isArray(value.messages)
    ? asList(value.messages)
        .flatMap(message => (isRecord(message) && asText(message.body)) || [])
        .join('\n')
    : typeof value.text === 'string'
      ? value.text
      : ''
  return { ...(quote && { quote }), body: noteText || annotationJson }
}

export function createAnnotationJson(
  quote: string,
  noteText: string,
  id: string,
  createdAtMs: number,
): string {
  const message = {
    id,
    author: 'local-user',
    body: removeInvisibleCharacters(noteText).trim(),
    createdAt: new Date(createdAtMs).toISOString(),
  }
  return JSON.stringify({ ...(quote.trim() && { quote: quote.trim() }), messages: [message] })
}

// Notes that users attach to a passage of a page. The computer stores each one as a JSON text.

import { removeInvisibleCharacters } from '@/i18n/invisibleCharacters'
import { asText, isRecord, listOrEmpty } from '../tools/payloadValues'

export interface PageAnnotation {
  quote?: string
  body: string
}

/** Text in an unknown format is returned unchanged as the body. */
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
    ? listOrEmpty(value.messages)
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

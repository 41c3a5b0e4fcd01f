// A new chat that still waits to be sent, as a row among the others.
import { t } from '@/i18n'
import type { SessionSummary } from '@/tarn/adapter/records'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { clip } from '@/tarn/tools/payload'
import { NO_PROJECT_ID } from './chatPlace'

const TITLE_LENGTH = 60

export function startRow({ conversationId, text, createdAt, state, start }: OutgoingMessage): SessionSummary {
  const { harness, model } = start?.choice ?? {}
  const [line = ''] = text.trim().split('\n')
  return {
    id: conversationId,
    projectId: start?.projectId || NO_PROJECT_ID,
    title: clip(line.trim(), TITLE_LENGTH) || t('New chat'),
    harness: typeof harness === 'string' ? harness : 'claude',
    model: typeof model === 'string' ? model : 'default',
    branch: '',
    updatedAt: createdAt,
    busy: state === 'sending',
  }
}

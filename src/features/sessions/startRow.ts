// A new chat that still waits to be sent, as a row among the others.
import { t } from '@/i18n'
import type { SessionSummary } from '@/tarn/adapter/records'
import { runtimeModeOf, tarnRuntimeMode } from '@/tarn/agentProviders'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import type { StartChoice } from '@/tarn/outgoing/startChoices'
import { entries, or, read, text } from '@/tarn/shapes/shapes'
import { clip } from '@/tarn/tools/payload'
import { NO_PROJECT_ID } from './chatPlace'

const TITLE_LENGTH = 60
const settings = or(entries(text), {})

/** A chat that the computer has not begun yet goes by its first words. */
export function startTitle({ text: written }: Pick<OutgoingMessage, 'text'>): string {
  const [line = ''] = written.trim().split('\n')
  return clip(line.trim(), TITLE_LENGTH) || t('New chat')
}

/** `since` is what was chosen for it after it was written. */
export function startRow(message: OutgoingMessage, since: StartChoice): SessionSummary {
  const { conversationId, createdAt, state, start } = message
  const choice = { ...start?.choice, ...since }
  const { harness, model, modelSettings, providerAccountId, runtimeMode, title } = choice
  return {
    id: conversationId,
    projectId: start?.projectId || NO_PROJECT_ID,
    title: typeof title === 'string' ? title : startTitle(message),
    harness: typeof harness === 'string' ? harness : 'claude',
    model: typeof model === 'string' ? model : 'default',
    modelSettings: read(settings, modelSettings, 'a new chat') ?? {},
    ...(typeof providerAccountId === 'string' && { providerAccountId }),
    runtimeMode: runtimeModeOf(tarnRuntimeMode(String(runtimeMode))),
    plansFirst: choice.interactionMode === 'plan',
    branch: '',
    updatedAt: createdAt,
    busy: state === 'sending',
  }
}

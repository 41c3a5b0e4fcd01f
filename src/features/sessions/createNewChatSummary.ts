// List row of a new chat that still waits to be sent.
import { t } from '@/i18n'
import type { SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { runtimeModeOf, tarnRuntimeMode } from '@/tarn/agentProviders'
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'
import { truncate } from '@/tarn/tools/payloadValues'
import { NO_PROJECT_ID } from './chatProject'

const TITLE_LENGTH = 60

/** Returns the title of a chat that the computer hasn't started yet: the first line of its message. */
export function chatTitleFromMessage({ text: messageText }: Pick<OutgoingMessage, 'text'>): string {
  const [line = ''] = messageText.trim().split('\n')
  return truncate(line.trim(), TITLE_LENGTH) || t('New chat')
}

export function createNewChatSummary(firstMessage: OutgoingMessage): SessionSummary {
  const { conversationId, createdAt, state, start } = firstMessage
  const { title, harness, model, modelSettings, providerAccountId, runtimeMode, interactionMode } =
    start?.choice ?? {}
  return {
    id: conversationId,
    projectId: start?.projectId || NO_PROJECT_ID,
    title: title ?? chatTitleFromMessage(firstMessage),
    harness: harness ?? 'claude',
    model: model ?? 'default',
    modelSettings: modelSettings ?? {},
    ...(providerAccountId && { providerAccountId }),
    runtimeMode: runtimeModeOf(tarnRuntimeMode(String(runtimeMode))),
    plansFirst: interactionMode === 'plan',
    branch: '',
    updatedAt: createdAt,
    busy: state === 'sending',
  }
}

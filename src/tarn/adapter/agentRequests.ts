// Requests about a chat's agent: inline visuals, slash commands, and compaction of its context.

import { done } from '../link/checkedLink'
import { id, list, nullable, optional, or, record, type ShapeValue, text } from '../shapes/shapes'
import type { Computer } from './computer'
import { cannotCheckOutcome } from './lostResponses'
import { waitForStops } from './pendingStops'

const visual = record({ html: nullable(text) })

const command = record({ name: id, description: optional(text), argumentHint: optional(text) })
/** A slash command of the agent's provider. */
export type ProviderCommand = ShapeValue<typeof command>
const commands = record({ commands: or(list(command), []) })

interface ThreadParams {
  threadId?: string
  conversationId?: string
}

/**
 * `threadId` wins; `conversationId` replaces it only when it is undefined, and with neither the id
 * sent is ''. `conversationId` must stay first in the pattern, because the default of `threadId`
 * reads it.
 */
export function getInlineVisual(
  computer: Computer,
  { conversationId = '', threadId = conversationId, visualId = '' }: ThreadParams & { visualId?: string },
) {
  const payload = { threadId, visualId }
  return computer.query('orchestration.getInlineVisual', payload, visual, { timeoutMs: 15_000 })
}

export function listProviderCommands(
  computer: Computer,
  { provider, instanceId, projectId }: { provider?: string; instanceId?: string; projectId?: string },
) {
  // Only a missing provider becomes 'claudeAgent'; an empty string would be sent as it is. The two
  // ids work differently: undefined or '' leaves the key out of the payload.
  const payload = {
    provider: provider ?? 'claudeAgent',
    ...(instanceId && { instanceId }),
    ...(projectId && { projectId }),
  }
  return computer.query('provider.listCommands', payload, commands, { timeoutMs: 10_000 })
}

export async function compactThread(
  computer: Computer,
  { conversationId = '', threadId = conversationId }: ThreadParams,
) {
  // Compaction is requested only after this wait has ended. If the wait fails, nothing is sent and
  // the caller gets the error.
  await waitForStops(computer)
  return computer.sendOnce('provider.compactThread', { threadId }, done, cannotCheckOutcome)
}

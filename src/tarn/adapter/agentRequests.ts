// Requests that go to an agent's provider as they are.

import { done } from '../link/ask'
import { id, list, nullable, optional, or, record, type Shaped, text } from '../shapes/shapes'
import type { Computer } from './computer'
import { afterStops } from './stops'
import { leavesNoTrace } from './untilKnown'

const visual = record({ html: nullable(text) })

const command = record({ name: id, description: optional(text), argumentHint: optional(text) })
/** As the agent offers it. */
export type ProviderCommand = Shaped<typeof command>
const commands = record({ commands: or(list(command), []) })

interface InThread {
  threadId?: string
  conversationId?: string
}

export function inlineVisual(
  computer: Computer,
  { conversationId = '', threadId = conversationId, visualId = '' }: InThread & { visualId?: string },
) {
  const payload = { threadId, visualId }
  return computer.ask('orchestration.getInlineVisual', payload, visual, { timeoutMs: 15_000 })
}

export function commandList(
  computer: Computer,
  { provider, instanceId, projectId }: { provider?: string; instanceId?: string; projectId?: string },
) {
  const payload = {
    provider: provider ?? 'claudeAgent',
    ...(instanceId && { instanceId }),
    ...(projectId && { projectId }),
  }
  return computer.ask('provider.listCommands', payload, commands, { timeoutMs: 10_000 })
}

export async function compactThread(
  computer: Computer,
  { conversationId = '', threadId = conversationId }: InThread,
) {
  await afterStops(computer)
  return computer.set('provider.compactThread', { threadId }, done, leavesNoTrace)
}

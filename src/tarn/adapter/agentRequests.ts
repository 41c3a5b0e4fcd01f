// Requests that go to an agent's provider as they are. Who asked reads the answer.
import type { Computer } from './computer'

interface InThread {
  threadId?: string
  conversationId?: string
}

const threadOf = (computer: Computer, { threadId, conversationId }: InThread) =>
  computer.threadIdFor(threadId ?? conversationId ?? '')

export async function inlineVisual(computer: Computer, params: InThread & { visualId?: string }) {
  const payload = { threadId: await threadOf(computer, params), visualId: params.visualId ?? '' }
  return computer.link.request('orchestration.getInlineVisual', payload, 15_000)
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
  return computer.link.request('provider.listCommands', payload, 10_000)
}

export async function compactThread(computer: Computer, params: InThread) {
  const payload = { threadId: await threadOf(computer, params) }
  return computer.link.request('provider.compactThread', payload, 30_000)
}

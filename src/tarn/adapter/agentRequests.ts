// Requests that go to an agent's provider as they are. Who asked reads the answer.
import type { TarnAdapter } from './tarnAdapter'

interface InThread {
  threadId?: string
  conversationId?: string
}

const threadOf = (adapter: TarnAdapter, { threadId, conversationId }: InThread) =>
  adapter.threadIdFor(threadId ?? conversationId ?? '')

export async function inlineVisual(adapter: TarnAdapter, params: InThread & { visualId?: string }) {
  const payload = { threadId: await threadOf(adapter, params), visualId: params.visualId ?? '' }
  return adapter.link.request('orchestration.getInlineVisual', payload, 15_000)
}

export function commandList(
  adapter: TarnAdapter,
  { provider, instanceId, projectId }: { provider?: string; instanceId?: string; projectId?: string },
) {
  const payload = {
    provider: provider ?? 'claudeAgent',
    ...(instanceId && { instanceId }),
    ...(projectId && { projectId }),
  }
  return adapter.link.request('provider.listCommands', payload, 10_000)
}

export async function compactThread(adapter: TarnAdapter, params: InThread) {
  const payload = { threadId: await threadOf(adapter, params) }
  return adapter.link.request('provider.compactThread', payload, 30_000)
}

// How many tokens the chats of a hub have used.
import type { Thread } from '../live/records'
import { id, list, number, or, record, type Shaped, text } from '../shapes/shapes'

const threadUsage = record({
  threadId: id,
  title: or(text, ''),
  inputTokens: or(number, 0),
  outputTokens: or(number, 0),
  totalTokens: or(number, 0),
})
export const contextUsage = or(record({ threads: or(list(threadUsage), []) }), { threads: [] })
type ThreadTokens = Shaped<typeof threadUsage>

export interface ProjectContextUsage {
  totalTokens: number
  inputTokens: number
  outputTokens: number
  /** The coordinator first, then those who used most. */
  threads: (ThreadTokens & { isCoordinator: boolean })[]
}

export function summarizeProjectContextUsage(
  coordinatorThreadId: string,
  memberThreadIds: readonly string[],
  threads: ReadonlyMap<string, Thread>,
  told: readonly ThreadTokens[],
): ProjectContextUsage {
  const counted = told.map(usage => {
    const inputTokens = Math.max(0, usage.inputTokens)
    const outputTokens = Math.max(0, usage.outputTokens)
    const title = usage.title || threads.get(usage.threadId)?.title || usage.threadId
    const totalTokens = Math.max(inputTokens + outputTokens, usage.totalTokens)
    return { threadId: usage.threadId, title, inputTokens, outputTokens, totalTokens }
  })
  const known = new Set(counted.map(({ threadId }) => threadId))
  const silent = [...new Set([coordinatorThreadId, ...memberThreadIds])].flatMap(threadId => {
    const thread = threads.get(threadId)
    if (!thread || known.has(threadId)) return []
    return [{ threadId, title: thread.title, inputTokens: 0, outputTokens: 0, totalTokens: 0 }]
  })
  const all = [...counted, ...silent]
    .map(usage => ({ ...usage, isCoordinator: usage.threadId === coordinatorThreadId }))
    .sort((a, b) => Number(b.isCoordinator) - Number(a.isCoordinator) || b.totalTokens - a.totalTokens)
  const sum = (of: 'totalTokens' | 'inputTokens' | 'outputTokens') =>
    all.reduce((total, usage) => total + usage[of], 0)
  return {
    totalTokens: sum('totalTokens'),
    inputTokens: sum('inputTokens'),
    outputTokens: sum('outputTokens'),
    threads: all,
  }
}

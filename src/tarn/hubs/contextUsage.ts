// How many tokens the chats of a hub have used.
import type { Thread } from '../live/projectAndThreadRecords'
import { id, list, number, or, record, type ShapeValue, text } from '../shapes/shapes'

const threadUsageShape = record({
  threadId: id,
  title: or(text, ''),
  inputTokens: or(number, 0),
  outputTokens: or(number, 0),
  totalTokens: or(number, 0),
})
export const contextUsageShape = or(record({ threads: or(list(threadUsageShape), []) }), { threads: [] })
type ThreadTokens = ShapeValue<typeof threadUsageShape>

export interface ProjectContextUsage {
  totalTokens: number
  inputTokens: number
  outputTokens: number
  /** The coordinator comes first, then the other chats by the number of tokens, highest first. */
  threads: (ThreadTokens & { isCoordinator: boolean })[]
}

/**
 * Reported chats are kept even if they are neither the coordinator nor a member. Members without a
 * report are added with zeros, but only if their thread is known.
 */
export function summarizeProjectContextUsage(
  coordinatorThreadId: string,
  memberThreadIds: readonly string[],
  threads: ReadonlyMap<string, Thread>,
  reportedUsage: readonly ThreadTokens[],
): ProjectContextUsage {
  const normalizedUsage = reportedUsage.map(usage => {
    const inputTokens = Math.max(0, usage.inputTokens)
    const outputTokens = Math.max(0, usage.outputTokens)
    // An empty title counts as missing, hence `||`.
    const title = usage.title || threads.get(usage.threadId)?.title || usage.threadId
    // The total is never below its parts: 100 in and 50 out with a reported 120 give 150. A higher
    // reported total stays, so -5 in, 50 out and 400 give 0, 50 and 400.
    const totalTokens = Math.max(inputTokens + outputTokens, usage.totalTokens)
    return { threadId: usage.threadId, title, inputTokens, outputTokens, totalTokens }
  })
  const reportedIds = new Set(normalizedUsage.map(({ threadId }) => threadId))
  // The set keeps a coordinator that is also listed as a member from getting two rows.
  const unreportedThreads = [...new Set([coordinatorThreadId, ...memberThreadIds])].flatMap(threadId => {
    const thread = threads.get(threadId)
    if (!thread || reportedIds.has(threadId)) return []
    return [{ threadId, title: thread.title, inputTokens: 0, outputTokens: 0, totalTokens: 0 }]
  })
  const all = [...normalizedUsage, ...unreportedThreads]
    .map(usage => ({ ...usage, isCoordinator: usage.threadId === coordinatorThreadId }))
    .sort((a, b) => Number(b.isCoordinator) - Number(a.isCoordinator) || b.totalTokens - a.totalTokens)
  // Each key is summed by itself, so the total can exceed input plus output: the two chats above
  // give 550, but 100 and 100.
  const sum = (key: 'totalTokens' | 'inputTokens' | 'outputTokens') =>
    all.reduce((total, usage) => total + usage[key], 0)
  return {
    totalTokens: sum('totalTokens'),
    inputTokens: sum('inputTokens'),
    outputTokens: sum('outputTokens'),
    threads: all,
  }
}

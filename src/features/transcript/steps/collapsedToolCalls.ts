// Whether the tool calls of finished work share a line, which leads to them, or have a line each.
import { keptChoice, useKept } from '@/platform/keptChoice'
import type { HeaderItem, WorkEntry, WorkItem } from '@/tarn/conversation/types'
import { flag, reading } from '@/tarn/shapes/shapes'

const collapsed = keptChoice('toolCalls.collapsed', reading(flag), true)

export const setCollapsedToolCalls = collapsed.set
export const useCollapsedToolCalls = () => useKept(collapsed)

/** What stands below each other once the work is done. */
export function linesOfWork(item: HeaderItem | WorkItem, collapsed: boolean): readonly WorkEntry[] {
  const entries: readonly WorkEntry[] = item.type === 'work' ? item.phases : item.entries
  return collapsed ? entries : entries.flatMap(eachCall)
}

/** A run as one run for each of its calls. */
function eachCall(entry: WorkEntry): WorkEntry[] {
  if (entry.type !== 'phase') return [entry]
  const calls = entry.steps.filter(({ action }) => action !== 'think')
  if (calls.length < 2) return [entry]
  const { summary: _, ...run } = entry
  return calls.map(step => ({ ...run, id: step.id, steps: [step] }))
}

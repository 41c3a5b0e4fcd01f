// Whether the tool calls of finished work share a line, which leads to them, or have a line each.
import { storedPreference, usePreference } from '@/platform/storedPreference'
import type { TurnHeaderItem, WorkEntry, WorkLogItem } from '@/tarn/conversation/types'
import { createValueReader, flag } from '@/tarn/shapes/shapes'

const collapsedPreference = storedPreference('toolCalls.collapsed', createValueReader(flag), true)

export const setToolCallsCollapsed = collapsedPreference.set
export const useCollapsedToolCalls = () => usePreference(collapsedPreference)

/** What stands below each other once the work is done. */
export function visibleWorkEntries(
  item: TurnHeaderItem | WorkLogItem,
  areCallsCollapsed: boolean,
): readonly WorkEntry[] {
  const entries: readonly WorkEntry[] = item.type === 'work' ? item.phases : item.entries
  return areCallsCollapsed ? entries : entries.flatMap(splitIntoCalls)
}

/** A run as one run for each of its calls. */
function splitIntoCalls(entry: WorkEntry): WorkEntry[] {
  if (entry.type !== 'phase') return [entry]
  const calls = entry.steps.filter(({ action }) => action !== 'think')
  if (calls.length < 2) return [entry]
  const { summary: _, ...run } = entry
  return calls.map(step => ({ ...run, id: step.id, steps: [step] }))
}

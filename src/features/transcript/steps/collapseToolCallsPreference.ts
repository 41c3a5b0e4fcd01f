// The user's setting for finished work: one line for each group of tool calls, or one for each call.
import { storedPreference, usePreference } from '@/platform/storedPreference'
import type { TurnHeaderItem, WorkEntry, WorkLogItem } from '@/tarn/conversation/conversationTypes'
import { createValueReader, flag } from '@/tarn/shapes/shapes'

const collapseToolCallsPreference = storedPreference('toolCalls.collapsed', createValueReader(flag), true)

export const setToolCallsCollapsed = collapseToolCallsPreference.set
export const useCollapsedToolCalls = () => usePreference(collapseToolCallsPreference)

/** Returns the entries that are listed after the work is finished. */
export function visibleWorkEntries(
  item: TurnHeaderItem | WorkLogItem,
  areCallsCollapsed: boolean,
): readonly WorkEntry[] {
  const entries: readonly WorkEntry[] = item.type === 'work' ? item.phases : item.entries
  return areCallsCollapsed ? entries : entries.flatMap(splitIntoCalls)
}

/** Splits a group of tool calls into one group for each call. */
function splitIntoCalls(entry: WorkEntry): WorkEntry[] {
  if (entry.type !== 'phase') return [entry]
  const calls = entry.steps.filter(({ action }) => action !== 'think')
  if (calls.length < 2) return [entry]
  const { summary: _, ...group } = entry
  return calls.map(step => ({ ...group, id: step.id, steps: [step] }))
}

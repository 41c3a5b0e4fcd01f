// The stored state of the desktop's automations, and the events that change it.
import { isDeepStrictEqual } from 'node:util'
import type { AutomationRun, AutomationTask } from '@tarn/shared/automations/task'
import type { WatchedSourceState } from './automationSourceWatcher.ts'

export interface StoredAutomationRun extends AutomationRun {
  /** The agent's turn that did the work. The chat may contain other turns before and after it. */
  turnId?: string
}

export interface StoredAutomations {
  /** All scheduled tasks. */
  definitions: AutomationTask[]
  runs: StoredAutomationRun[]
  /** Summaries of earlier runs, by task id. */
  memories: Record<string, string>
  /** State of the watched sources at the last check, by task id. */
  watched: Record<string, WatchedSourceState>
  /**
   * Ids of created tasks, by the id of the request that created them. A phone that repeats its request gets the
   * existing task.
   */
  requested: Record<string, string>
  /** Ids of tasks that were imported from the agents' command-line tools. */
  imported: string[]
}

/** Only the first three events are sent to phones. */
export type AutomationEvent =
  | { type: 'definition-upserted'; definition: AutomationTask; requestId?: string; externalId?: string }
  | { type: 'definition-deleted'; automationId: string }
  | { type: 'run-upserted'; run: StoredAutomationRun }
  | { type: 'remembered'; automationId: string; memory: string }
  | { type: 'watched'; automationId: string; watched: WatchedSourceState }

const MAX_RUNS = 5000

export function applyAutomationEvent(state: StoredAutomations, event: AutomationEvent): StoredAutomations {
  switch (event.type) {
    case 'definition-upserted': {
      const { definition, requestId, externalId } = event
      const previous = state.definitions.find(({ id }) => id === definition.id)
      const hasSameWatch =
        previous && isDeepStrictEqual(watchedSourcesOf(previous), watchedSourcesOf(definition))
      // If a task watches something else from now on, its earlier state says nothing about changes.
      const { [definition.id]: _, ...otherWatched } = state.watched
      return {
        ...state,
        ...(!hasSameWatch && { watched: otherWatched }),
        definitions: upsert(state.definitions, definition),
        ...(requestId && { requested: { ...state.requested, [requestId]: definition.id } }),
        ...(externalId && { imported: [...state.imported, externalId] }),
      }
    }
    case 'definition-deleted':
      return {
        ...state,
        definitions: state.definitions.filter(({ id }) => id !== event.automationId),
        runs: state.runs.filter(({ automationId }) => automationId !== event.automationId),
      }
    case 'run-upserted':
      return { ...state, runs: upsert(state.runs, event.run).slice(-MAX_RUNS) }
    case 'remembered':
      return { ...state, memories: { ...state.memories, [event.automationId]: event.memory } }
    case 'watched':
      return { ...state, watched: { ...state.watched, [event.automationId]: event.watched } }
  }
}

/** Returns what decides which items a task watches. */
const watchedSourcesOf = ({ projectId, watch }: AutomationTask) => [projectId, watch?.sources, watch?.state]

function upsert<Item extends { id: string }>(items: Item[], item: Item): Item[] {
  const index = items.findIndex(({ id }) => id === item.id)
  return index < 0 ? [...items, item] : items.with(index, item)
}

// What the desktop remembers of its automations, and how it changes.
import type { AutomationRun, AutomationTask } from '@tarn/shared/automations/task'
import type { WatchedSourceState } from './automationWatchChecker.ts'

export interface StoredAutomationRun extends AutomationRun {
  /** The agent's turn that did the work. A chat may have had others before and after it. */
  turnId?: string
}

export interface StoredAutomations {
  definitions: AutomationTask[]
  runs: StoredAutomationRun[]
  /** What a task's runs leave for the next one. */
  memories: Record<string, string>
  watched: Record<string, WatchedSourceState>
  /** By the id that a phone gave its request: asked again, it is the same task. */
  requested: Record<string, string>
  /** Tasks of command-line tools that became the desktop's own. */
  imported: string[]
}

/** The first three are what phones are told. */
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
      return {
        ...state,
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

function upsert<Item extends { id: string }>(items: Item[], item: Item): Item[] {
  const index = items.findIndex(({ id }) => id === item.id)
  return index < 0 ? [...items, item] : items.with(index, item)
}

// What the desktop remembers of its automations, and how it changes.
import type { AutomationRun, AutomationTask } from '@tarn/shared/automations/task'
import type { WatchMemory } from './watches.ts'

export interface Run extends AutomationRun {
  /** The agent's turn that did the work. A chat may have had others before and after it. */
  turnId?: string
}

export interface Automations {
  definitions: AutomationTask[]
  runs: Run[]
  /** What a task's runs leave for the next one. */
  memories: Record<string, string>
  watched: Record<string, WatchMemory>
  /** By the id that a phone gave its request: asked again, it is the same task. */
  requested: Record<string, string>
  /** Tasks of command-line tools that became the desktop's own. */
  imported: string[]
}

/** The first three are what phones are told. */
export type AutomationEvent =
  | { type: 'definition-upserted'; definition: AutomationTask; requestId?: string; externalId?: string }
  | { type: 'definition-deleted'; automationId: string }
  | { type: 'run-upserted'; run: Run }
  | { type: 'remembered'; automationId: string; memory: string }
  | { type: 'watched'; automationId: string; watched: WatchMemory }

const RUNS_KEPT = 5000

export function applyAutomationEvent(state: Automations, event: AutomationEvent): Automations {
  switch (event.type) {
    case 'definition-upserted': {
      const { definition, requestId, externalId } = event
      return {
        ...state,
        definitions: put(state.definitions, definition),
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
      return { ...state, runs: put(state.runs, event.run).slice(-RUNS_KEPT) }
    case 'remembered':
      return { ...state, memories: { ...state.memories, [event.automationId]: event.memory } }
    case 'watched':
      return { ...state, watched: { ...state.watched, [event.automationId]: event.watched } }
  }
}

function put<Item extends { id: string }>(items: Item[], item: Item): Item[] {
  const place = items.findIndex(({ id }) => id === item.id)
  return place < 0 ? [...items, item] : items.with(place, item)
}

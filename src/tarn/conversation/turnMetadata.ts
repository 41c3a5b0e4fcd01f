// Stores facts about turns that aren't part of their rows, such as how full the context window was. They are deleted
// when the pairing ends.
import type { Stop } from '../clock'
import { ListenerSet } from '../listeners'
import type { Thread, ThreadActivity } from '../live/projectAndThreadRecords'
import { structuralEqual } from '../structuralEqual'
import { asText, firstNumber, recordOrEmpty } from '../tools/payloadValues'
import { extractTurnMetricsAndContext, type TurnContextWindow } from './metrics'
import type { TurnGroup } from './turnGrouping'
import { type CoordinatorExtras, extractCoordinatorExtras } from './workerChatEvents'

/** What is needed to load a visual that an agent has shown. */
export interface InlineVisualMeta {
  activityId: string
  visualId: string
  threadId: string
  format: 'openui' | 'components' | 'html'
  title?: string
  height?: number
}

const contextWindows = new Map<string, TurnContextWindow>()
const coordinatorExtras = new Map<string, CoordinatorExtras>()
/** Contains each visual twice: under its own id and under the id of its activity. */
const inlineVisuals = new Map<string, InlineVisualMeta>()

// This function and the next one take the id of a `Turn`, not the desktop's turn id.
export function getTurnContextWindow(turnId: string): TurnContextWindow | undefined {
  return contextWindows.get(turnId)
}

export function getTurnCoordinatorExtras(turnId: string): CoordinatorExtras | undefined {
  return coordinatorExtras.get(turnId)
}

export function getInlineVisualMeta(activityOrVisualId: string): InlineVisualMeta | undefined {
  return inlineVisuals.get(activityOrVisualId)
}

const listeners = new ListenerSet()
let isNotifyScheduled = false

/**
 * Calls the listener when facts about any turn have changed. A chat may open with turns from the phone's cache, and
 * their facts arrive later.
 */
export function subscribeTurnMetadata(listener: () => void): Stop {
  return listeners.add(listener)
}

function setIfChanged<Fact>(table: Map<string, Fact>, id: string, fact: Fact | undefined): void {
  if (structuralEqual(table.get(id), fact)) return
  if (fact === undefined) table.delete(id)
  else table.set(id, fact)
  if (isNotifyScheduled) return
  isNotifyScheduled = true
  // Notify the listeners later. Some turns are built during rendering, when components can't be updated.
  queueMicrotask(() => {
    isNotifyScheduled = false
    listeners.notify()
  })
}

/** Called whenever a turn is built. Replaces what was recorded the last time, except visuals, which are only added. */
export function cacheTurnMetadata(thread: Thread, { id, activities }: TurnGroup): void {
  for (const activity of activities) {
    const visual = inlineVisualOf(thread, activity)
    if (!visual) continue
    setIfChanged(inlineVisuals, visual.activityId, visual)
    setIfChanged(inlineVisuals, visual.visualId, visual)
  }
  const { contextWindowTokens, contextUsedPercent } = extractTurnMetricsAndContext(activities)
  const isKnown = contextWindowTokens !== undefined || contextUsedPercent !== undefined
  setIfChanged(contextWindows, id, isKnown ? { contextWindowTokens, contextUsedPercent } : undefined)
  const extras = extractCoordinatorExtras(activities)
  const isEmpty = extras.threadCreations.length + extras.workerNotices.length === 0
  setIfChanged(coordinatorExtras, id, isEmpty ? undefined : extras)
}

export function isVisualShownActivity({ kind }: ThreadActivity): boolean {
  return kind === 'tarn-visual.shown' || kind === 'visual.shown'
}

function inlineVisualOf(thread: Thread, activity: ThreadActivity): InlineVisualMeta | undefined {
  if (!isVisualShownActivity(activity)) return undefined
  const payload = recordOrEmpty(activity.payload)
  const visualId = asText(payload.visualId)
  if (!visualId) return undefined
  const format = asText(payload.format)
  const title = asText(payload.title)
  const height = firstNumber(payload.height)
  return {
    activityId: activity.id,
    visualId,
    threadId: thread.id,
    format: format === 'openui' || format === 'components' ? format : 'html',
    ...(title && { title }),
    ...(height !== undefined && { height }),
  }
}

export function clearCachedTurnMetadata(): void {
  contextWindows.clear()
  coordinatorExtras.clear()
  inlineVisuals.clear()
}

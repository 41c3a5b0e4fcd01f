// The header row of a turn: the log of its work, and what the agent does right now or how the work went.
import { getLanguage } from '@/i18n'
import { harnessOf } from '../agentProviders'
import { copy } from '../copy'
import type { Thread, ThreadActivity } from '../live/records'
import { oncePer } from '../once'
import { tarnToolStepLabel } from '../tools/identity'
import { withoutAbsent } from '../tools/payload'
import { turnWorkMessage } from '../words/plan'
import { formatElapsed } from '../words/times'
import { summarizeToolCalls, toolCallGroupLine } from '../words/toolGroups'
import { groupEntryOf, toolCalls } from './calls'
import type { TurnGroup } from './grouping'
import { progressAt, safetyHeld, waitedMs } from './progress'
import { resolveLatestProviderRetryLabel } from './retry'
import type { DoneHeaderItem, EditedFile, LiveHeaderItem } from './types'
import type { WorkLog } from './workLog'

/** What is known of a turn once it is over. */
export interface DoneFacts {
  completedAt: number
  /**
   * Also decides the summary line: from 1000 up it tells the time worked, below that the calls
   * made.
   */
  durationMs: number
  /** There was a reply. */
  footer: boolean
  /**
   * If this is empty, `doneHeader` adds up the changed lines of the log's steps instead.
   */
  editedFiles: EditedFile[]
}

/**
 * The id depends on the group alone, so a header keeps it when the turn goes from live to done.
 */
function headerFields(thread: Thread, group: TurnGroup, startedAt: number, { entries }: WorkLog) {
  const { model, provider } = thread.modelSelection
  return {
    type: 'header' as const,
    id: `${group.id}:header`,
    startedAt,
    model,
    harness: harnessOf(provider),
    entries,
  }
}

export function liveHeader(
  thread: Thread,
  group: TurnGroup,
  startedAt: number,
  log: WorkLog,
): LiveHeaderItem {
  // Never earlier than `startedAt`. With a start at 1,000, a last event at 61,000 and 20,000 of
  // waiting, `workedMs` is 40,000. A wait can begin before `startedAt`, so the difference is kept
  // from falling below 0.
  const lastEventAt = progressAt(group, startedAt)
  return withoutAbsent<LiveHeaderItem>({
    ...headerFields(thread, group, startedAt, log),
    live: true,
    label: liveLabel(group),
    turnId: group.turnId ?? undefined,
    lastEventAt,
    workedMs: Math.max(0, lastEventAt - startedAt - waitedMs(group.activities, lastEventAt)),
    safetyHold: safetyHeld(group.activities) || undefined,
  })
}

/** Null when there was no work to tell of. */
export function doneHeader(
  thread: Thread,
  group: TurnGroup,
  startedAt: number,
  log: WorkLog,
  { durationMs, editedFiles }: DoneFacts,
): DoneHeaderItem | null {
  if (log.entries.length === 0) return null
  // One source or the other, never a mix, so an edit that is in both isn't counted twice.
  const changed = editedFiles.length > 0 ? editedFiles : log.steps
  const additions = changed.reduce((sum, part) => sum + (part.additions ?? 0), 0)
  const deletions = changed.reduce((sum, part) => sum + (part.deletions ?? 0), 0)
  // The two counts come as a pair: 3 additions and no deletions give 3 and 0, while no changed
  // lines give neither key.
  return withoutAbsent<DoneHeaderItem>({
    ...headerFields(thread, group, startedAt, log),
    live: false,
    durationMs,
    summaryLine: durationMs >= 1000 ? workedFor(durationMs) : callsInShort(group),
    ...(additions + deletions > 0 && { additions, deletions }),
  })
}

function workedFor(durationMs: number): string {
  const time = formatElapsed(durationMs) ?? ''
  return turnWorkMessage(getLanguage(), 'localConversation.workedFor', { time })
}

function callsInShort({ activities }: TurnGroup): string | undefined {
  const calls = [...toolCalls(activities).values()]
  // A call without a group entry becomes an empty list, so `flatMap` drops it from the summary.
  const summary = summarizeToolCalls(calls.flatMap(call => groupEntryOf(call) ?? []))
  if (!summary) return undefined
  const { label, failed } = toolCallGroupLine(summary, getLanguage())
  return label ? label + (failed ?? '') : undefined
}

/** What the agent does right now: trying again, running a tool, or thinking. */
export function liveLabel({ activities, turnId }: TurnGroup): string {
  // A retry goes before a running tool, since an unfinished call may still be in the activities
  // while the provider reconnects.
  const retry = resolveLatestProviderRetryLabel(activities, turnId)
  if (retry) return { en: retry, zh: inChinese(retry) }[getLanguage()]
  const running = runningCall(activities)
  if (!running) return copy.thinking
  return (running.tarnTool && tarnToolStepLabel(running.tarnTool, 'running')) || running.label
}

/**
 * If several calls are unfinished, the last one in the map's order is shown.
 */
const runningCall = oncePer(
  (activities: readonly ThreadActivity[]) => [...toolCalls(activities).values()].findLast(call => !call.done),
  getLanguage,
)

/**
 * The longer phrase has to be replaced first, because the second pattern would take its prefix
 * away. "Retrying: Busy" only matches the second one and keeps "Busy" as the provider wrote it.
 */
function inChinese(retry: string): string {
  const translated = retry.replace(/^retrying:\s*connection lost/i, '正在重连：连接已断开')
  return translated.replace(/^retrying:\s*/i, '正在重试：')
}

// Builds the header row of a turn. It contains the work log, and says what the agent is doing or how the work went.
import { getLanguage } from '@/i18n'
import { harnessOf } from '../agentProviders'
import type { Thread, ThreadActivity } from '../live/projectAndThreadRecords'
import { memoizePerObject } from '../memoizePerObject'
import { omitUndefined } from '../tools/payloadValues'
import { tarnToolStepLabel } from '../tools/toolNames'
import { turnWorkMessage } from '../words/agentProgress'
import { formatElapsed } from '../words/formatTimesAndDurations'
import { summarizeToolCalls, toolCallGroupLine } from '../words/toolGroupSummaries'
import { copy } from '../words/userFacingCopy'
import type { DoneTurnHeaderItem, EditedFile, LiveTurnHeaderItem } from './conversationTypes'
import { resolveLatestProviderRetryLabel } from './providerRetry'
import type { TurnGroup } from './turnGrouping'
import { progressAt, safetyHeld, waitedMs } from './turnTiming'
import { groupEntryOf, toolCalls } from './turnToolCalls'
import type { AgentWorkLog } from './workLog'

/** Facts about a turn that has ended. */
export interface FinishedTurnSummary {
  completedAt: number
  durationMs: number
  /** True if the turn has a reply. */
  footer: boolean
  /**
   * When this is empty, `doneHeader` adds up the line counts of the finished steps in the work log
   * instead.
   */
  editedFiles: EditedFile[]
}

/**
 * Shared by the live and the done header. Both get the same id for the same group, so the row
 * keeps its identity when the turn ends.
 */
function headerFields(thread: Thread, group: TurnGroup, startedAt: number, { entries }: AgentWorkLog) {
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
  log: AgentWorkLog,
): LiveTurnHeaderItem {
  // Work is measured up to the last progress, not up to the current time. With a start at 0,
  // progress at 60,000 and 20,000 ms of waiting, `workedMs` is 40,000.
  const lastEventAt = progressAt(group, startedAt)
  return omitUndefined<LiveTurnHeaderItem>({
    ...headerFields(thread, group, startedAt, log),
    live: true,
    label: liveLabel(group),
    turnId: group.turnId ?? undefined,
    lastEventAt,
    workedMs: Math.max(0, lastEventAt - startedAt - waitedMs(group.activities, startedAt, lastEventAt)),
    safetyHold: safetyHeld(group.activities) || undefined,
  })
}

/** Returns null if there is no work to show. */
export function doneHeader(
  thread: Thread,
  group: TurnGroup,
  startedAt: number,
  log: AgentWorkLog,
  { durationMs, editedFiles }: FinishedTurnSummary,
): DoneTurnHeaderItem | null {
  if (log.entries.length === 0) return null
  // Uses one source or the other, never both, so that an edit isn't counted twice. Steps that are
  // still running don't count.
  const changed = editedFiles.length > 0 ? editedFiles : log.steps.filter(step => !step.running)
  const additions = changed.reduce((sum, part) => sum + (part.additions ?? 0), 0)
  const deletions = changed.reduce((sum, part) => sum + (part.deletions ?? 0), 0)
  // Work shorter than a second gets a summary of its tool calls instead of a time. If there are
  // only deletions, say 3, the header still gets both counts, 0 and 3. If both are 0, it gets
  // neither.
  return omitUndefined<DoneTurnHeaderItem>({
    ...headerFields(thread, group, startedAt, log),
    live: false,
    durationMs,
    summaryLine: durationMs >= 1000 ? workedForText(durationMs) : toolCallSummary(group),
    ...(additions + deletions > 0 && { additions, deletions }),
  })
}

function workedForText(durationMs: number): string {
  const time = formatElapsed(durationMs) ?? ''
  return turnWorkMessage(getLanguage(), 'localConversation.workedFor', { time })
}

/**
 * Calls without a group entry are left out. Undefined if nothing remains to summarize or the label
 * is empty.
 */
function toolCallSummary({ activities }: TurnGroup): string | undefined {
  const calls = [...toolCalls(activities).values()]
  const summary = summarizeToolCalls(calls.flatMap(call => groupEntryOf(call) ?? []))
  if (!summary) return undefined
  const { label, failed } = toolCallGroupLine(summary, getLanguage())
  return label ? label + (failed ?? '') : undefined
}

/** What the agent is doing right now: retrying, running a tool, or thinking. */
export function liveLabel({ activities, turnId }: TurnGroup): string {
  // A retry takes precedence over a tool call that is still open.
  const retry = resolveLatestProviderRetryLabel(activities, turnId)
  if (retry) return { en: retry, zh: retryLabelInChinese(retry) }[getLanguage()]
  const running = runningCall(activities)
  if (!running) return copy.thinking
  return (running.tarnTool && tarnToolStepLabel(running.tarnTool, 'running')) || running.label
}

/**
 * If several calls are open, the last one counts. The cache relies on activity lists not changing
 * once they are returned: `MessageGrouper` copies such a list before it adds to it.
 */
const runningCall = memoizePerObject(
  (activities: readonly ThreadActivity[]) => [...toolCalls(activities).values()].findLast(call => !call.done),
  getLanguage,
)

/**
 * The specific phrase must be replaced first, because the general pattern would remove its prefix.
 * "Retrying: connection lost (2)" becomes "正在重连：连接已断开 (2)", and "Retrying: timeout" becomes
 * "正在重试：timeout". Text without the prefix stays as it is.
 */
function retryLabelInChinese(retry: string): string {
  const translated = retry.replace(/^retrying:\s*connection lost/i, '正在重连：连接已断开')
  return translated.replace(/^retrying:\s*/i, '正在重试：')
}

// Merges all reports about a tool call or a background task into one record.
import { getLanguage } from '@/i18n'
import type { ThreadActivity } from '../live/projectAndThreadRecords'
import { memoizePerObject } from '../memoizePerObject'
import { extractToolDescriptor } from '../tools/describeToolCall'
import {
  firstNonBlankText,
  omitUndefined,
  parseIsoTime,
  recordOrEmpty,
  type UnknownRecord,
} from '../tools/payloadValues'
import { endsWithSearch } from '../tools/shell/commandLineDisplay'
import { isWorkRunNarrationEntry, type ToolGroupEntry } from '../words/classifyToolLogEntries'
import { TASK_ACTIVITY_KINDS, TOOL_ACTIVITY_KINDS } from './activityKinds'
import type { AgentActionKind, ToolCall, ToolWorkKind } from './conversationTypes'
import { extractInterSessionMessage } from './sessionMessages'
import { stepLabel, toTruncatedLine } from './stepLabel'

/** The tool calls of a turn by id, in the order of their first reports. */
export const toolCalls = memoizePerObject(
  (activities: readonly ThreadActivity[]): ReadonlyMap<string, ToolCall> => {
    const calls = new Map<string, ToolCall>()
    const callIdByTask = new Map<string, string>()
    for (const activity of activities) {
      const { id, kind } = activity
      const payload = recordOrEmpty(activity.payload)
      if (TOOL_ACTIVITY_KINDS.has(kind))
        applyReport(calls, toolCallIdOf(payload) ?? id, activity, mergeToolReport)
      else if (kind === 'context-compaction' || kind === 'model.rerouted')
        calls.set(id, eventAsCall(activity))
      else if (endsUnfinishedCalls(activity)) stopUnfinishedCalls(calls)
      else if (TASK_ACTIVITY_KINDS.has(kind) && typeof payload.taskId === 'string') {
        const { taskId, toolUseId } = payload
        const startingCallId = typeof toolUseId === 'string' && calls.has(toolUseId) ? toolUseId : undefined
        const callId = callIdByTask.get(taskId) ?? startingCallId ?? `${TASK_ID_PREFIX}${taskId}`
        if (!calls.has(callId) && isReasoningNote(activity)) continue
        callIdByTask.set(taskId, callId)
        applyReport(calls, callId, activity, mergeTaskReport)
      }
    }
    return calls
  },
  getLanguage,
)

const TASK_ID_PREFIX = 'task:'

/** Some agents report their reasoning as a task. The work log shows it as a note. */
export function isReasoningNote({ kind, summary }: ThreadActivity): boolean {
  return kind === 'task.progress' && isWorkRunNarrationEntry({ label: summary, tone: 'tool' })
}

/** Like `toolCalls`, but for a part of a turn that was stopped or failed after the user had sent another message. */
export const toolCallsOfStoppedTurn = memoizePerObject(
  (activities: readonly ThreadActivity[]): ReadonlyMap<string, ToolCall> => {
    const calls = new Map(toolCalls(activities))
    stopUnfinishedCalls(calls)
    return calls
  },
  getLanguage,
)

/** True if the turn was stopped or failed. */
export function endsUnfinishedCalls({ kind, payload: value }: ThreadActivity): boolean {
  if (kind === 'turn.aborted' || kind === 'turn.failed') return true
  if (kind !== 'turn.completed') return false
  const { errorMessage, errorInfo } = recordOrEmpty(value)
  return firstNonBlankText(errorMessage, errorInfo) !== undefined
}

/** A turn that is aborted or fails also ends its tool calls, but not its background tasks. */
function stopUnfinishedCalls(calls: Map<string, ToolCall>): void {
  for (const [id, call] of calls)
    if (!call.done && !id.startsWith(TASK_ID_PREFIX)) calls.set(id, markStopped(call))
}

const markStopped = memoizePerObject((call: ToolCall): ToolCall => {
  const ended: ToolCall = { ...call, done: true, stopped: true }
  return call.running ? { ...ended, running: false } : ended
})

export function toolCallIdOf(payload: UnknownRecord): string | undefined {
  const data = recordOrEmpty(payload.data)
  return firstNonBlankText(
    data.toolCallId,
    data.toolUseId,
    data.callID,
    data.callId,
    recordOrEmpty(data.item).id,
    payload.toolCallId,
    payload.toolUseId,
    payload.callID,
    payload.callId,
  )
}

type MergeReport = (activity: ThreadActivity, id: string, previous: ToolCall | undefined) => ToolCall

interface CachedReport {
  previous: ToolCall | undefined
  language: string
  call: ToolCall
}

const cachedReports = new WeakMap<ThreadActivity, CachedReport>()

/**
 * Merges a report into the record of its call. Parsing a report is expensive, so the result is cached until the
 * language or an earlier report of the same call changes.
 */
function applyReport(
  calls: Map<string, ToolCall>,
  id: string,
  activity: ThreadActivity,
  merge: MergeReport,
): void {
  const previous = calls.get(id)
  const language = getLanguage()
  let cached = cachedReports.get(activity)
  if (!cached || cached.previous !== previous || cached.language !== language) {
    cached = { previous, language, call: merge(activity, id, previous) }
    cachedReports.set(activity, cached)
  }
  calls.set(id, cached.call)
}

const textOrEmpty = (value: unknown) => (typeof value === 'string' ? value : '')

function mergeToolReport(activity: ThreadActivity, id: string, previous: ToolCall | undefined): ToolCall {
  const { summary, kind: activityKind } = activity
  const payload = recordOrEmpty(activity.payload)
  const data = recordOrEmpty(payload.data)
  const itemType = textOrEmpty(payload.itemType) || textOrEmpty(data.itemType) || (previous?.itemType ?? '')
  const dataToolName = textOrEmpty(data.toolName)
  const rawDetail = textOrEmpty(payload.detail)
  const status = textOrEmpty(payload.status)
  const { labelHint, shellIntent, changedFiles, absolutePaths, ...facts } = extractToolDescriptor(
    activity,
    previous,
  )
  const toolName = facts.toolName || dataToolName || previous?.toolName
  const at = previous?.at ?? parseIsoTime(activity.createdAt)
  const isVague = facts.action === 'tool' || facts.action === 'app'
  const reportedCall = { activityKind, toolName, itemType, payload, data, input: facts.input }
  return omitUndefined<ToolCall>({
    ...previous,
    id,
    kind: (isVague && previous?.kind) || workKindForAction(facts.action, itemType, dataToolName),
    label: labelHint || stepLabel(rawDetail, dataToolName, summary) || previous?.label || summary,
    at,
    done:
      activityKind === 'tool.completed' ||
      ['completed', 'failed', 'declined'].includes(status) ||
      (previous?.done ?? false),
    failed: (status === 'failed' || (previous?.failed ?? false)) && !isSearchWithoutMatches(facts),
    declined: status === 'declined' || previous?.declined ? true : undefined,
    stopped: status === 'completed' ? undefined : previous?.stopped,
    ...facts,
    changedFiles: changedFiles.length > 0 ? changedFiles : previous?.changedFiles,
    absolutePaths: absolutePaths.length > 0 ? absolutePaths : previous?.absolutePaths,
    itemType: itemType || undefined,
    toolName: toolName || undefined,
    message: extractInterSessionMessage(reportedCall, at) ?? previous?.message,
    rawDetail: rawDetail || previous?.rawDetail,
  })
}

/** Agents report a search that found nothing as failed, because of its exit code. */
function isSearchWithoutMatches({ command, exitCode, output }: Partial<ToolCall>): boolean {
  return exitCode === 1 && !output && command !== undefined && endsWithSearch(command)
}

function eventAsCall(activity: ThreadActivity): ToolCall {
  return {
    id: activity.id,
    kind: 'other',
    label: activity.summary,
    at: parseIsoTime(activity.createdAt),
    done: true,
    failed: false,
    action: 'event',
    target: activity.kind,
  }
}

/** A task replaces the tool call that started it. Only the call's label is kept, not its input and output. */
function mergeTaskReport(activity: ThreadActivity, id: string, previous: ToolCall | undefined): ToolCall {
  const payload = recordOrEmpty(activity.payload)
  const status = toTruncatedLine(payload.status)
  const detail = toTruncatedLine(payload.detail)
  const isStopped = status === 'killed' || status === 'stopped'
  const ended = activity.kind === 'task.completed' || (activity.kind === 'task.updated' && isStopped)
  const done = ended || (previous?.done ?? false)
  // The call that started the task may be done, although the task continues in the background. An agent may report
  // the task's end only as its status.
  const hadEnded = previous?.taskId !== undefined && !previous.running
  const isOver = ended || hadEnded || status === 'completed' || status === 'failed'
  return omitUndefined<ToolCall>({
    id,
    kind: previous?.kind ?? 'agent',
    label: previous?.label || toTruncatedLine(payload.description) || detail || activity.summary,
    at: previous?.at ?? parseIsoTime(activity.createdAt),
    done,
    failed: status === 'failed' || (previous?.failed ?? false),
    stopped: (ended && isStopped) || previous?.stopped || undefined,
    action: previous?.action ?? (typeof payload.subagentType === 'string' ? 'agent' : 'task'),
    target:
      previous?.target ??
      toTruncatedLine(payload.description) ??
      toTruncatedLine(payload.subagentTitle) ??
      toTruncatedLine(payload.workflowName) ??
      detail,
    detail: detail ?? previous?.detail,
    running: !isOver,
    taskId: `${payload.taskId}`,
  })
}

const KIND_BY_ACTION: ReadonlyMap<AgentActionKind, ToolWorkKind> = new Map([
  ['run', 'run'],
  ['edit', 'edit'],
  ['write', 'edit'],
  ['read', 'research'],
  ['search', 'research'],
  ['web', 'research'],
  ['fetch', 'research'],
  ['look', 'research'],
  ['agent', 'agent'],
  ['task', 'agent'],
  ['think', 'think'],
])
const KIND_BY_ITEM_TYPE: ReadonlyMap<string, ToolWorkKind> = new Map([
  ['command_execution', 'run'],
  ['file_change', 'edit'],
  ['reasoning', 'think'],
  ['web_search', 'research'],
  ['collab_agent_tool_call', 'agent'],
])
const KIND_BY_TOOL: readonly (readonly [ToolWorkKind, RegExp])[] = [
  ['agent', /^(?:task|agent)$/i],
  ['research', /^(?:read|grep|glob|ls|search|webfetch|websearch|notebookread)$/i],
  ['edit', /^(?:edit|write|multiedit|notebookedit|applypatch)$/i],
  ['run', /^(?:bash|shell|exec)$/i],
]

function workKindForAction(action: AgentActionKind, itemType: string, toolName: string): ToolWorkKind {
  return (
    KIND_BY_ACTION.get(action) ??
    KIND_BY_ITEM_TYPE.get(itemType) ??
    KIND_BY_TOOL.find(([, names]) => names.test(toolName))?.[0] ??
    'other'
  )
}

/**
 * Converts a call to the format that summaries use. Returns null for tasks, events and reasoning, which aren't tool
 * calls of their own.
 */
export const groupEntryOf = memoizePerObject((call: ToolCall): ToolGroupEntry | null => {
  if (call.taskId !== undefined || call.action === 'event' || call.action === 'think') return null
  const { label, done, itemType, toolName, command, rawDetail, changedFiles, filePath } = call
  const isEdit = call.action === 'edit' || call.action === 'write'
  const hadNoEffect = call.declined || (call.stopped && isEdit)
  const kinds = changedFiles?.flatMap(({ path, kind }) => (kind ? [[path, kind] as const] : []))
  return omitUndefined<ToolGroupEntry>({
    ...(call.action === 'agent' && { subagentAction: true }),
    label,
    tone: 'tool',
    activityKind: done ? 'tool.completed' : 'tool.updated',
    toolStatus: call.failed ? 'failed' : hadNoEffect ? 'cancelled' : done ? 'completed' : 'running',
    // Some agents don't report the type of an edit.
    itemType: isEdit ? 'file_change' : itemType,
    toolName,
    command,
    detail: rawDetail,
    changedFiles: changedFiles?.map(file => file.path),
    fileChangeKinds: kinds && new Map(kinds),
    toolDetails: !changedFiles && filePath ? { files: [filePath] } : undefined,
  })
})

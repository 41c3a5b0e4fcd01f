// Merges everything an agent reported of its tool calls and background tasks into one record for each.
import { getLanguage } from '@/i18n'
import type { ThreadActivity } from '../live/records'
import { oncePer } from '../once'
import { extractToolDescriptor } from '../tools/descriptor'
import { firstText, type PayloadRecord, recordOf, timeOf, withoutAbsent } from '../tools/payload'
import { isWorkRunNarrationEntry, type ToolGroupEntry } from '../words/toolGroupEntry'
import { TASK_KINDS, TOOL_KINDS } from './activityKinds'
import { extractInterSessionMessage } from './sessionMessages'
import { clipLine, stepLabel } from './stepLabel'
import type { StepAction, ToolCall, WorkKind } from './types'

/** The calls of a turn by their ids, in the order of their first reports. */
export const toolCalls = oncePer((activities: readonly ThreadActivity[]): ReadonlyMap<string, ToolCall> => {
  // A Map keeps a key in its first place when its value is replaced, which is what keeps the calls
  // in the order of their first reports.
  const calls = new Map<string, ToolCall>()
  // Remembers which call a task went to, since a later report may name only its taskId.
  const callOfTask = new Map<string, string>()
  for (const activity of activities) {
    const { id, kind } = activity
    const payload = recordOf(activity.payload)
    // A report without any call id stands as a call of its own under the activity's id.
    if (TOOL_KINDS.has(kind)) report(calls, toolCallIdOf(payload) ?? id, activity, readReport)
    else if (kind === 'context-compaction' || kind === 'model.rerouted') calls.set(id, eventOf(activity))
    else if (kind === 'turn.aborted' || kind === 'turn.failed') stopAll(calls)
    else if (TASK_KINDS.has(kind) && typeof payload.taskId === 'string') {
      const { taskId, toolUseId } = payload
      const starter = typeof toolUseId === 'string' && calls.has(toolUseId) ? toolUseId : undefined
      // A known task keeps its call. A new one takes over the tool call that started it, if that
      // is already listed, and otherwise gets an entry of its own. With taskId "a" and toolUseId
      // "x", the task replaces call "x"; if "x" is not listed, it becomes "task:a".
      const callId = callOfTask.get(taskId) ?? starter ?? `${TASK}${taskId}`
      // A thought must not open an entry, but it may still update a task that has one.
      if (!calls.has(callId) && isThought(activity)) continue
      callOfTask.set(taskId, callId)
      report(calls, callId, activity, readTask)
    }
  }
  return calls
}, getLanguage)

/**
 * Keeps tasks of their own apart from tool calls in the same map, and lets stopAll recognise them
 * by id.
 */
const TASK = 'task:'

/** Agents count their reasoning as a task too; it is told as a note. */
export function isThought({ kind, summary }: ThreadActivity): boolean {
  return kind === 'task.progress' && isWorkRunNarrationEntry({ label: summary, tone: 'tool' })
}

/** The end of a turn ends its calls, but not what was left to run in the background. */
function stopAll(calls: Map<string, ToolCall>): void {
  // Calls that are done keep their result. Replacing the value of an existing key during the loop
  // neither moves it nor visits it twice.
  for (const [id, call] of calls) if (!call.done && !id.startsWith(TASK)) calls.set(id, stopped(call))
}

/**
 * The result has to stay the same object for the same call: report compares the previous call by
 * identity, and a fresh copy would make it read all later reports of that call again.
 */
const stopped = oncePer((call: ToolCall): ToolCall => {
  const ended: ToolCall = { ...call, done: true, stopped: true }
  return call.running ? { ...ended, running: false } : ended
})

/**
 * Agents put the id under different names and at different depths. Where a payload has several,
 * those inside data come before those beside it.
 */
export function toolCallIdOf(payload: PayloadRecord): string | undefined {
  const data = recordOf(payload.data)
  return firstText(
    data.toolCallId,
    data.toolUseId,
    data.callID,
    data.callId,
    recordOf(data.item).id,
    payload.toolCallId,
    payload.toolUseId,
    payload.callID,
    payload.callId,
  )
}

/**
 * A reader may depend only on its arguments and the language, because report reuses its result for
 * as long as these are the same.
 */
type ReadActivity = (activity: ThreadActivity, id: string, previous: ToolCall | undefined) => ToolCall

interface ReadReport {
  previous: ToolCall | undefined
  language: string
  call: ToolCall
}

/**
 * Holds the latest reading of each activity, and lets go of it together with the activity object.
 */
const readReports = new WeakMap<ThreadActivity, ReadReport>()

/** Reading a report is the dear part: it is done again only when what came before it changed. */
function report(
  calls: Map<string, ToolCall>,
  id: string,
  activity: ThreadActivity,
  read: ReadActivity,
): void {
  const previous = calls.get(id)
  const language = getLanguage()
  let known = readReports.get(activity)
  // Readings form a chain, as each call is the previous one of the next report. If a fourth report
  // joins three known ones, only the fourth is read; if the second is replaced, the second and all
  // after it are read again, while other calls stay untouched.
  if (!known || known.previous !== previous || known.language !== language) {
    known = { previous, language, call: read(activity, id, previous) }
    readReports.set(activity, known)
  }
  calls.set(id, known.call)
}

const asText = (value: unknown) => (typeof value === 'string' ? value : '')

/**
 * Lays one report over what earlier ones said, so a short final report doesn't erase the command
 * or files that came before it.
 */
function readReport(activity: ThreadActivity, id: string, previous: ToolCall | undefined): ToolCall {
  const { summary, kind: activityKind } = activity
  const payload = recordOf(activity.payload)
  const data = recordOf(payload.data)
  // The empty string stands for a missing text here, so the operators must be || to fall through
  // to the next source.
  const itemType = asText(payload.itemType) || asText(data.itemType) || (previous?.itemType ?? '')
  const dataToolName = asText(data.toolName)
  const rawDetail = asText(payload.detail)
  const status = asText(payload.status)
  // The two lists are taken out because they may be empty, and spreading them with the other facts
  // would wipe the files of an earlier report. The hint and the intent are no fields of a call.
  const { labelHint, shellIntent, changedFiles, absolutePaths, ...facts } = extractToolDescriptor(
    activity,
    previous,
  )
  const toolName = facts.toolName || dataToolName || previous?.toolName
  const at = previous?.at ?? timeOf(activity.createdAt)
  // Such an action says little about the kind of work, so a kind found earlier wins: a call known
  // as "run" stays "run" when its next report only says "tool".
  const isVague = facts.action === 'tool' || facts.action === 'app'
  const reported = { activityKind, toolName, itemType, payload, data, input: facts.input }
  // Order matters: later fields override the spread previous call, even with undefined. Done,
  // failed and declined stay set once they are. Stopped is lifted by a report with the status
  // "completed", which can still arrive after the turn was aborted.
  return withoutAbsent<ToolCall>({
    ...previous,
    id,
    kind: (isVague && previous?.kind) || workKindForAction(facts.action, itemType, dataToolName),
    label: labelHint || stepLabel(rawDetail, dataToolName, summary) || previous?.label || summary,
    at,
    done:
      activityKind === 'tool.completed' ||
      ['completed', 'failed', 'declined'].includes(status) ||
      (previous?.done ?? false),
    failed: status === 'failed' || (previous?.failed ?? false),
    declined: status === 'declined' || previous?.declined ? true : undefined,
    stopped: status === 'completed' ? undefined : previous?.stopped,
    ...facts,
    changedFiles: changedFiles.length > 0 ? changedFiles : previous?.changedFiles,
    absolutePaths: absolutePaths.length > 0 ? absolutePaths : previous?.absolutePaths,
    itemType: itemType || undefined,
    toolName: toolName || undefined,
    message: extractInterSessionMessage(reported, at) ?? previous?.message,
    rawDetail: rawDetail || previous?.rawDetail,
  })
}

/**
 * An event is over as soon as it is reported, so it starts out done and stopAll passes it by.
 */
function eventOf(activity: ThreadActivity): ToolCall {
  return {
    id: activity.id,
    kind: 'other',
    label: activity.summary,
    at: timeOf(activity.createdAt),
    done: true,
    failed: false,
    action: 'event',
    target: activity.kind,
  }
}

/** A task takes the place of the tool call that started it, and keeps only its name. */
function readTask(activity: ThreadActivity, id: string, previous: ToolCall | undefined): ToolCall {
  const payload = recordOf(activity.payload)
  const status = clipLine(payload.status)
  const detail = clipLine(payload.detail)
  const isStopped = status === 'killed' || status === 'stopped'
  // An update ends a task only if it says "killed" or "stopped"; with any other status the task
  // goes on until "task.completed" arrives.
  const ended = activity.kind === 'task.completed' || (activity.kind === 'task.updated' && isStopped)
  const done = ended || (previous?.done ?? false)
  // The previous call isn't spread, so its command, output and diff drop out. Its kind, label,
  // time, action and target carry over where they exist.
  return withoutAbsent<ToolCall>({
    id,
    kind: previous?.kind ?? 'agent',
    label: previous?.label || clipLine(payload.description) || detail || activity.summary,
    at: previous?.at ?? timeOf(activity.createdAt),
    done,
    failed: status === 'failed' || (previous?.failed ?? false),
    stopped: (ended && isStopped) || previous?.stopped || undefined,
    action: previous?.action ?? (typeof payload.subagentType === 'string' ? 'agent' : 'task'),
    target:
      previous?.target ??
      clipLine(payload.description) ??
      clipLine(payload.subagentTitle) ??
      clipLine(payload.workflowName) ??
      detail,
    detail: detail ?? previous?.detail,
    running: !done,
    taskId: `${payload.taskId}`,
  })
}

/**
 * Actions that are missing here, such as "tool" and "app", leave the choice to the item type and
 * then to the tool's name.
 */
const KIND_BY_ACTION: ReadonlyMap<StepAction, WorkKind> = new Map([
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
const KIND_BY_ITEM_TYPE: ReadonlyMap<string, WorkKind> = new Map([
  ['command_execution', 'run'],
  ['file_change', 'edit'],
  ['reasoning', 'think'],
  ['web_search', 'research'],
  ['collab_agent_tool_call', 'agent'],
])
/**
 * The patterns match whole names in any case: "Bash" is a run, "bash_output" is not.
 */
const KIND_BY_TOOL: readonly (readonly [WorkKind, RegExp])[] = [
  ['agent', /^(?:task|agent)$/i],
  ['research', /^(?:read|grep|glob|ls|search|webfetch|websearch|notebookread)$/i],
  ['edit', /^(?:edit|write|multiedit|notebookedit|applypatch)$/i],
  ['run', /^(?:bash|shell|exec)$/i],
]

function workKindForAction(action: StepAction, itemType: string, toolName: string): WorkKind {
  // The most telling source comes first. Action "tool" with item type "file_change" gives "edit";
  // without an item type, the tool name "Grep" gives "research".
  return (
    KIND_BY_ACTION.get(action) ??
    KIND_BY_ITEM_TYPE.get(itemType) ??
    KIND_BY_TOOL.find(([, names]) => names.test(toolName))?.[0] ??
    'other'
  )
}

/** The call as the summaries read it; null for what is no tool call of its own. */
export const groupEntryOf = oncePer((call: ToolCall): ToolGroupEntry | null => {
  if (call.taskId !== undefined || call.action === 'event' || call.action === 'think') return null
  const { label, done, itemType, toolName, command, rawDetail, changedFiles, filePath } = call
  const isEdit = call.action === 'edit' || call.action === 'write'
  // A stopped edit counts as cancelled, whereas a stopped command or search still counts as
  // completed because it is done. A failure outranks both.
  const cameToNothing = call.declined || (call.stopped && isEdit)
  // Files without a known kind are left out, and if a path occurs twice, its last kind wins.
  const kinds = changedFiles?.flatMap(({ path, kind }) => (kind ? [[path, kind] as const] : []))
  return withoutAbsent<ToolGroupEntry>({
    ...(call.action === 'agent' && { subagentAction: true }),
    label,
    tone: 'tool',
    activityKind: done ? 'tool.completed' : 'tool.updated',
    toolStatus: call.failed ? 'failed' : cameToNothing ? 'cancelled' : done ? 'completed' : 'running',
    itemType,
    toolName,
    command,
    detail: rawDetail,
    changedFiles: changedFiles?.map(file => file.path),
    fileChangeKinds: kinds && new Map(kinds),
    toolDetails: !changedFiles && filePath ? { files: [filePath] } : undefined,
  })
})

// Builds the log of a turn's work: what the agent said while working, its to-do list, and tool calls grouped into
// phases.
import { getLanguage } from '@/i18n'
import type { ThreadActivity, ThreadMessage } from '../live/projectAndThreadRecords'
import { memoizePerObject } from '../memoizePerObject'
import { omitUndefined, parseIsoTime, recordOrEmpty } from '../tools/payloadValues'
import { tarnToolStepLabel } from '../tools/toolNames'
import { parseTaskListTasks, type TaskListTask } from '../words/agentProgress'
import { formatWorkRunNarrationLine } from '../words/agentProgressNotes'
import type { ToolCallStatus } from '../words/tarnToolTexts'
import {
  MAX_TOOL_GROUP_SUMMARY_PARTS,
  summarizeToolCallGroup,
  type ToolGroupMessageKey,
  toolCallGroupLine,
  toolGroupMessage,
} from '../words/toolGroupSummaries'
import { copy } from '../words/userFacingCopy'
import type { ToolCall, ToolCallGroup, ToolFileChangeSummary, WorkEntry, WorkStep } from './conversationTypes'
import type { TurnGroup } from './turnGrouping'
import { groupEntryOf, isReasoningNote, toolCalls, toolCallsOfStoppedTurn } from './turnToolCalls'

export interface AgentWorkLog {
  entries: WorkEntry[]
  /** One step for each tool call. */
  steps: WorkStep[]
}

type Narration = Extract<WorkEntry, { type: 'narration' }>
type Todo = Extract<WorkEntry, { type: 'todo' }>
type TimelineEntry = { at: number } & ({ call: ToolCall } | { entry: Exclude<WorkEntry, ToolCallGroup> })

/** How the desktop's turn ended. Null while it is running, perhaps in the group of a later message. */
export type TurnEnd = 'finished' | 'stopped' | null

/** Builds the work log of a group, without the replies that are shown below the log. */
export function foldEntries(
  group: TurnGroup,
  idsBelowLog: ReadonlySet<string>,
  live: boolean,
  turnEnd: TurnEnd = live ? null : 'finished',
): AgentWorkLog {
  const replies = group.assistant.filter(message => message.text.trim() && !idsBelowLog.has(message.id))
  const cached = cachedLogs.get(group.activities)
  const language = getLanguage()
  const isSame =
    cached?.language === language &&
    cached.live === live &&
    cached.turnEnd === turnEnd &&
    cached.replies.length === replies.length &&
    cached.replies.every((message, at) => message === replies[at])
  if (isSame) return cached.log
  const log = createWorkLog(replies, group.activities, live, turnEnd)
  cachedLogs.set(group.activities, { replies, language, live, turnEnd, log })
  return log
}

/** Cached, because the log doesn't change while the visible reply is streamed. */
const cachedLogs = new WeakMap<
  readonly ThreadActivity[],
  { replies: readonly ThreadMessage[]; language: string; live: boolean; turnEnd: TurnEnd; log: AgentWorkLog }
>()

function createWorkLog(
  replies: readonly ThreadMessage[],
  activities: readonly ThreadActivity[],
  live: boolean,
  turnEnd: TurnEnd,
): AgentWorkLog {
  const timeline: TimelineEntry[] = [
    ...replies.map(({ id, text, createdAt }) => ({
      at: parseIsoTime(createdAt),
      entry: { type: 'prose' as const, id, text },
    })),
    ...(live ? [...toolCalls(activities).values()] : callsAfterWork(activities, turnEnd)).map(call => ({
      at: call.at,
      call,
    })),
    ...turnWorkEntries(activities),
  ]
  timeline.sort((a, b) => a.at - b.at)

  const log: AgentWorkLog = { entries: [], steps: [] }
  let open: OpenPhase | null = null
  for (const item of timeline) {
    if ('call' in item) {
      open ??= startPhase(log.entries, item.call)
      const runs = !item.call.done && (live || !item.call.taskId)
      const step = runs ? { ...stepOf(item.call), running: true as const } : stepOf(item.call)
      log.steps.push(step)
      open.phase.steps.push(step)
      open.calls.push(item.call)
      open.countedSteps = open.phase.steps.length
    } else if (item.entry.type === 'narration' && open) {
      open.phase.steps.push(narrationStep(item.entry))
    } else {
      if (item.entry.type !== 'narration') {
        finishPhase(open)
        open = null
      }
      log.entries.push(item.entry)
    }
  }
  finishPhase(open)
  return log
}

interface OpenPhase {
  phase: ToolCallGroup
  calls: ToolCall[]
  /** Number of steps up to the last tool call. The title of the phase doesn't count the notes after it. */
  countedSteps: number
}

/** Notes directly before the first call belong to its phase. */
function startPhase(entries: WorkEntry[], { id, kind }: ToolCall): OpenPhase {
  const start = 1 + entries.findLastIndex(entry => entry.type !== 'narration')
  const notes = entries.splice(start).filter(entry => entry.type === 'narration')
  const phase: ToolCallGroup = { type: 'phase', id, kind, title: '', steps: notes.map(narrationStep) }
  entries.push(phase)
  return { phase, calls: [], countedSteps: 0 }
}

function finishPhase(open: OpenPhase | null): void {
  if (!open) return
  const { phase, calls, countedSteps } = open
  phase.title = copy.phaseTitle(phase.kind, countedSteps)
  const agents = calls.filter(startsAgent)
  const entries = calls.flatMap(call => groupEntryOf(call) ?? [])
  const summary = summarizeToolCallGroup(entries, {
    maxParts: MAX_TOOL_GROUP_SUMMARY_PARTS - Math.min(1, agents.length),
  })
  // A single subagent needs no summary, because its step already names the task.
  if (!summary && agents.length < 2) return
  const language = getLanguage()
  const translate = (key: ToolGroupMessageKey, count = 0) => toolGroupMessage(language, key, { count })
  const workLabel = summary ? toolCallGroupLine(summary, language).label : ''
  const agentsLabel = agents.length > 0 ? copy.phaseTitle('agent', agents.length) : ''
  const label =
    workLabel && agentsLabel
      ? agentsLabel +
        translate('chat.toolGroup.separator') +
        workLabel.charAt(0).toLowerCase() +
        workLabel.slice(1)
      : workLabel || agentsLabel
  const failed = (summary?.failedCount ?? 0) + agents.filter(agent => agent.failed).length
  // The user declined all calls. Their steps already say so, so no summary is needed.
  if (!label && failed === 0) return
  // The label is empty if there were only failed reads. Use the title of the phase instead.
  phase.summary = { label: label || phase.title }
  if (failed > 0)
    phase.summary.failed = translate('chat.toolGroup.separator') + translate('chat.toolGroup.failed', failed)
}

/** Whether the call starts a new subagent, rather than waiting for one or writing to it. */
function startsAgent({ action, tarnTool, toolName = '' }: ToolCall): boolean {
  return action === 'agent' && !tarnTool && !/wait|close|send|resume/i.test(toolName)
}

function narrationStep({ id, line }: Narration): WorkStep {
  return { id, label: line, action: 'think', tarnLabel: line }
}

/** The tool calls of a group in which the agent no longer works. */
export function callsAfterWork(activities: readonly ThreadActivity[], turnEnd: TurnEnd): ToolCall[] {
  const calls = turnEnd === 'stopped' ? toolCallsOfStoppedTurn(activities) : toolCalls(activities)
  return [...calls.values()].map(call => {
    if (call.done || call.taskId) return call
    // The edit may still be waiting for an approval, although the user has sent another message.
    if (turnEnd === null && (call.action === 'edit' || call.action === 'write')) return call
    return turnEnd === null ? markDone(call) : endWithTurn(call)
  })
}

/** Some agents don't report the end of their calls, so calls are marked as done when the turn is no longer live. */
const markDone = memoizePerObject((call: ToolCall): ToolCall => ({ ...call, done: true }))

/**
 * Marks a call as ended because its turn is over. Calls for images and videos count as stopped, because their result
 * never arrived.
 */
const endWithTurn = memoizePerObject((call: ToolCall): ToolCall => {
  const isMediaCall = call.action === 'image' || call.action === 'video'
  return isMediaCall ? { ...call, done: true, stopped: true } : markDone(call)
})

const stepOf = memoizePerObject((call: ToolCall): WorkStep => {
  const hadNoEffect = call.failed || call.declined || call.stopped
  return omitUndefined<WorkStep>({
    id: call.id,
    label: call.label,
    action: call.action,
    target: call.target,
    detail: call.detail,
    running: call.running || undefined,
    taskId: call.taskId,
    failed: call.failed || undefined,
    declined: call.declined,
    stopped: call.stopped,
    command: call.command,
    output: call.output,
    exitCode: call.exitCode,
    filePath: call.filePath,
    edits: editsOf(call),
    diff: call.diff,
    additions: hadNoEffect ? undefined : call.additions,
    deletions: hadNoEffect ? undefined : call.deletions,
    mcpServer: call.mcpServer,
    mcpTool: call.mcpTool,
    browserUrl: call.browserUrl,
    icon: call.icon,
    toolName: call.toolName,
    description: call.description,
    input: call.input,
    message: call.message,
    tarnLabel: call.tarnTool && tarnToolStepLabel(call.tarnTool, toolStatusOf(call)),
  })
}, getLanguage)

function editsOf({ action, changedFiles = [] }: ToolCall): ToolFileChangeSummary[] | undefined {
  const isEdit = action === 'edit' || action === 'write'
  const isPlain = changedFiles.length < 2 && (changedFiles[0]?.kind ?? 'update') === 'update'
  if (!isEdit || isPlain) return undefined
  return changedFiles.map(({ path, kind }) => omitUndefined<ToolFileChangeSummary>({ path, kind }))
}

function toolStatusOf(call: ToolCall): ToolCallStatus {
  if (call.failed) return 'failed'
  if (call.stopped) return 'cancelled'
  return call.done ? 'completed' : 'running'
}

/** The notes of the agent's reasoning, and the latest state of its to-do list. */
function turnWorkEntries(activities: readonly ThreadActivity[]): { at: number; entry: Narration | Todo }[] {
  const notes = new Map<string, { at: number; entry: Narration }>()
  let todoList: { id: string; at: number; tasks: TaskListTask[] } | undefined
  for (const activity of activities) {
    const { id, kind, payload, createdAt } = activity
    if (kind === 'turn.tasks.updated') {
      const tasks = parseTaskListTasks(payload)
      if (tasks) todoList = { ...(todoList ?? { id, at: parseIsoTime(createdAt) }), tasks }
    } else if (isReasoningNote(activity)) {
      const { detail } = recordOrEmpty(payload)
      const line = formatWorkRunNarrationLine({ detail: typeof detail === 'string' ? detail : '' })
      const at = notes.get(id)?.at ?? parseIsoTime(createdAt)
      if (line) notes.set(id, { at, entry: { type: 'narration', id, line } })
    }
  }
  const entries: { at: number; entry: Narration | Todo }[] = [...notes.values()]
  if (todoList?.tasks.length)
    entries.push({ at: todoList.at, entry: { type: 'todo', id: todoList.id, tasks: todoList.tasks } })
  return entries
}

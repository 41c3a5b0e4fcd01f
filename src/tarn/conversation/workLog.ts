// The log of a turn's work: what the agent said on the way, its to-do list, and runs of tool calls folded into
// phases.
import { getLanguage } from '@/i18n'
import { copy } from '../copy'
import type { ThreadActivity, ThreadMessage } from '../live/records'
import { oncePer } from '../once'
import { tarnToolStepLabel } from '../tools/identity'
import { recordOf, timeOf, withoutAbsent } from '../tools/payload'
import { formatWorkRunNarrationLine } from '../words/narration'
import type { ToolStatus } from '../words/ownTools'
import { parseTaskListTasks, type TaskListTask } from '../words/plan'
import {
  MOST_PARTS,
  summarizeToolCallGroup,
  type ToolGroupMessageKey,
  toolCallGroupLine,
  toolGroupMessage,
} from '../words/toolGroups'
import { groupEntryOf, isThought, toolCalls } from './calls'
import type { TurnGroup } from './grouping'
import type { FileEdit, ToolCall, WorkEntry, WorkPhase, WorkStep } from './types'

export interface WorkLog {
  entries: WorkEntry[]
  /** One for every tool call. */
  steps: WorkStep[]
}

type Narration = Extract<WorkEntry, { type: 'narration' }>
type Todo = Extract<WorkEntry, { type: 'todo' }>
type Timed = { at: number } & ({ call: ToolCall } | { entry: Exclude<WorkEntry, WorkPhase> })

/** `keptIds` names the replies that show as text of their own. Only in a live turn does a call still run. */
export function foldEntries(
  group: TurnGroup,
  keptIds: ReadonlySet<string>,
  live: boolean,
  isOver = !live,
): WorkLog {
  const said = group.assistant.filter(message => message.text.trim() && !keptIds.has(message.id))
  const known = logs.get(group.activities)
  const language = getLanguage()
  const isSame =
    known?.language === language &&
    known.live === live &&
    known.isOver === isOver &&
    known.said.length === said.length &&
    known.said.every((message, at) => message === said[at])
  if (isSame) return known.log
  const log = fold(said, group.activities, live, isOver)
  logs.set(group.activities, { said, language, live, isOver, log })
  return log
}

/** A word that streams into the shown reply changes nothing here. */
const logs = new WeakMap<
  readonly ThreadActivity[],
  { said: readonly ThreadMessage[]; language: string; live: boolean; isOver: boolean; log: WorkLog }
>()

function fold(
  said: readonly ThreadMessage[],
  activities: readonly ThreadActivity[],
  live: boolean,
  isOver: boolean,
): WorkLog {
  const timeline: Timed[] = [
    ...said.map(({ id, text, createdAt }) => ({
      at: timeOf(createdAt),
      entry: { type: 'prose' as const, id, text },
    })),
    ...[...toolCalls(activities).values()].map(call => ({
      at: call.at,
      call: live || call.done || call.taskId ? call : isOver ? over(call) : ended(call),
    })),
    ...turnWorkEntries(activities),
  ]
  timeline.sort((a, b) => a.at - b.at)

  const log: WorkLog = { entries: [], steps: [] }
  let open: OpenPhase | null = null
  for (const timed of timeline) {
    if ('call' in timed) {
      open ??= openPhase(log.entries, timed.call)
      const runs = live && !timed.call.done
      const step = runs ? { ...stepOf(timed.call), running: true as const } : stepOf(timed.call)
      log.steps.push(step)
      open.phase.steps.push(step)
      open.calls.push(timed.call)
      open.counted = open.phase.steps.length
    } else if (timed.entry.type === 'narration' && open) {
      open.phase.steps.push(narrationStep(timed.entry))
    } else {
      if (timed.entry.type !== 'narration') {
        close(open)
        open = null
      }
      log.entries.push(timed.entry)
    }
  }
  close(open)
  return log
}

interface OpenPhase {
  phase: WorkPhase
  calls: ToolCall[]
  /** Its steps up to the last call: notes after that one are not in the title. */
  counted: number
}

/** What the agent noted right before its first call belongs to the phase. */
function openPhase(entries: WorkEntry[], { id, kind }: ToolCall): OpenPhase {
  const start = 1 + entries.findLastIndex(entry => entry.type !== 'narration')
  const notes = entries.splice(start).filter(entry => entry.type === 'narration')
  const phase: WorkPhase = { type: 'phase', id, kind, title: '', steps: notes.map(narrationStep) }
  entries.push(phase)
  return { phase, calls: [], counted: 0 }
}

function close(open: OpenPhase | null): void {
  if (!open) return
  const { phase, calls, counted } = open
  phase.title = copy.phaseTitle(phase.kind, counted)
  const agents = calls.filter(startsAgent)
  const entries = calls.flatMap(call => groupEntryOf(call) ?? [])
  const summary = summarizeToolCallGroup(entries, { mostParts: MOST_PARTS - Math.min(1, agents.length) })
  // One agent alone is told by its task.
  if (!summary && agents.length < 2) return
  const language = getLanguage()
  const say = (key: ToolGroupMessageKey, count = 0) => toolGroupMessage(language, key, { count })
  const work = summary ? toolCallGroupLine(summary, language).label : ''
  const helpers = agents.length > 0 ? copy.phaseTitle('agent', agents.length) : ''
  const label =
    work && helpers
      ? helpers + say('chat.toolGroup.separator') + work.charAt(0).toLowerCase() + work.slice(1)
      : work || helpers
  const failed = (summary?.failedCount ?? 0) + agents.filter(agent => agent.failed).length
  // Nothing ran, as the user wished: the steps say so themselves.
  if (!label && failed === 0) return
  // Reads that failed are in no label: without any other work there is none.
  phase.summary = { label: label || phase.title }
  if (failed > 0)
    phase.summary.failed = say('chat.toolGroup.separator') + say('chat.toolGroup.failed', failed)
}

/** Waiting for an agent, or writing to it, is a step of its own but no further agent. */
function startsAgent({ action, tarnTool, toolName = '' }: ToolCall): boolean {
  return action === 'agent' && !tarnTool && !/wait|close|send|resume/i.test(toolName)
}

function narrationStep({ id, line }: Narration): WorkStep {
  return { id, label: line, action: 'think', tarnLabel: line }
}

/** Some agents don't tell how their calls end. */
const ended = oncePer((call: ToolCall): ToolCall => ({ ...call, done: true }))

/** Of a picture or a video, the end is what brings it. */
const over = oncePer((call: ToolCall): ToolCall => {
  const isMade = call.action === 'image' || call.action === 'video'
  return isMade ? { ...call, done: true, stopped: true } : ended(call)
})

const stepOf = oncePer((call: ToolCall): WorkStep => {
  const cameToNothing = call.failed || call.declined || call.stopped
  return withoutAbsent<WorkStep>({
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
    additions: cameToNothing ? undefined : call.additions,
    deletions: cameToNothing ? undefined : call.deletions,
    mcpServer: call.mcpServer,
    mcpTool: call.mcpTool,
    browserUrl: call.browserUrl,
    icon: call.icon,
    toolName: call.toolName,
    description: call.description,
    input: call.input,
    message: call.message,
    tarnLabel: call.tarnTool && tarnToolStepLabel(call.tarnTool, stateOf(call)),
  })
}, getLanguage)

function editsOf({ action, changedFiles = [] }: ToolCall): FileEdit[] | undefined {
  const isEdit = action === 'edit' || action === 'write'
  const isPlain = changedFiles.length < 2 && (changedFiles[0]?.kind ?? 'update') === 'update'
  if (!isEdit || isPlain) return undefined
  return changedFiles.map(({ path, kind }) => withoutAbsent<FileEdit>({ path, kind }))
}

function stateOf(call: ToolCall): ToolStatus {
  if (call.failed) return 'failed'
  if (call.stopped) return 'cancelled'
  return call.done ? 'completed' : 'running'
}

/** The notes of the agent's reasoning, and its to-do list as it stands last. */
function turnWorkEntries(activities: readonly ThreadActivity[]): { at: number; entry: Narration | Todo }[] {
  const notes = new Map<string, { at: number; entry: Narration }>()
  let list: { id: string; at: number; tasks: TaskListTask[] } | undefined
  for (const activity of activities) {
    const { id, kind, payload, createdAt } = activity
    if (kind === 'turn.tasks.updated') {
      const tasks = parseTaskListTasks(payload)
      if (tasks) list = { ...(list ?? { id, at: timeOf(createdAt) }), tasks }
    } else if (isThought(activity)) {
      const { detail } = recordOf(payload)
      const line = formatWorkRunNarrationLine({ detail: typeof detail === 'string' ? detail : '' })
      const at = notes.get(id)?.at ?? timeOf(createdAt)
      if (line) notes.set(id, { at, entry: { type: 'narration', id, line } })
    }
  }
  const entries: { at: number; entry: Narration | Todo }[] = [...notes.values()]
  if (list?.tasks.length)
    entries.push({ at: list.at, entry: { type: 'todo', id: list.id, tasks: list.tasks } })
  return entries
}

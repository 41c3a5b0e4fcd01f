/*
 * Checks how activities reported by agents become merged tool calls, and how those calls, together
 * with replies, notes and to-do lists, become the entries of a turn's work log. Some tests look at
 * the merged calls alone; others build a small chat, group it into turns and fold the first turn,
 * so they also cover order, phases and summaries. The leading number of an activity is its second
 * after `CHAT_START`, which is why expected times are given as `CHAT_START + 1000`. Most
 * expectations use `toMatchObject`, which ignores extra properties, so a property that must be
 * absent is checked separately.
 */
import { expect, test } from 'vitest'
import type { ThreadActivity } from '../live/projectAndThreadRecords'
import { reportActivities } from '../testing/agentReports'
import { activity, agentMessage, CHAT_START, sampleChat, toolCall, userMessage } from '../testing/sampleChat'
import { stepText } from '../words/stepTexts'
import { stepLabel } from './stepLabel'
import { computeTurnEditedFiles } from './turnFiles'
import { groupByTurn } from './turnGrouping'
import { groupEntryOf, toolCalls } from './turnToolCalls'
import { foldEntries } from './workLog'

const callsOf = (...activities: ThreadActivity[]) => [...toolCalls(activities).values()]
/**
 * The user message at second 0 opens the turn that the activities then belong to. Only the first
 * group is folded, as a turn that is no longer live. Without a group the result is undefined,
 * hence the `log?.` in the tests.
 */
const logOf = (...happened: Parameters<typeof sampleChat>[0]) => {
  const [group] = groupByTurn(sampleChat([userMessage(0, 'Hi'), ...happened]))
  return group && foldEntries(group, new Set(), false).entries
}
/**
 * Every report carries the call id "c", so several of them describe one call. `data` comes after
 * the payload: a test can add a status this way, but not replace the command.
 */
const report = (seconds: number, kind: string, payload: object = {}) =>
  activity(seconds, kind, {
    ...payload,
    data: { toolCallId: 'c', toolName: 'Bash', input: { command: 'npm test' } },
  })

test('all reports of a tool call are merged into one call', () => {
  const reports = [report(1, 'tool.started'), report(2, 'tool.updated'), report(3, 'tool.completed')]
  // The call keeps the time of its first report, second 1, although an update follows at second 2.
  expect(callsOf(...reports.slice(0, 2))).toMatchObject([{ at: CHAT_START + 1000, done: false }])
  expect(callsOf(...reports)).toMatchObject([
    { id: 'c', at: CHAT_START + 1000, done: true, failed: false, kind: 'run' },
  ])
  // A declined call is over even though no "tool.completed" ever came.
  expect(callsOf(report(1, 'tool.updated', { status: 'declined' }))).toMatchObject([
    { declined: true, done: true },
  ])
})

test('a call is running until its end is reported or its turn is over', () => {
  const [group] = groupByTurn(
    sampleChat([userMessage(0, 'Hi'), toolCall(1, 'Read'), report(2, 'tool.started')]),
  )
  const runs = (live: boolean) =>
    group && foldEntries(group, new Set(), live).steps.map(({ running }) => running)
  // The finished Read never runs. The started command runs only while the turn is live, and
  // `running` is then left out, not set to false.
  expect(runs(true)).toEqual([undefined, true])
  expect(runs(false)).toEqual([undefined, undefined])
})

test('a background task replaces the call that started it', () => {
  const start = activity(1, 'tool.started', {
    data: { toolCallId: 'c', toolName: 'Task', input: { description: 'Look around' } },
  })
  const task = activity(2, 'task.started', { taskId: 't', toolUseId: 'c', detail: 'Reading' })
  // `toolUseId` names the call "c", so both reports give one entry: id, time and label come from
  // the call; detail, `running` and `taskId` from the task.
  expect(callsOf(start, task)).toEqual([
    {
      id: 'c',
      kind: 'agent',
      label: 'Look around',
      at: CHAT_START + 1000,
      done: false,
      failed: false,
      action: 'agent',
      target: 'Look around',
      detail: 'Reading',
      running: true,
      taskId: 't',
    },
  ])
  const killed = activity(3, 'task.updated', { taskId: 't', status: 'killed' })
  // With no call to join, the task stands alone under its own id, prefixed with "task:".
  expect(callsOf(task, killed)).toMatchObject([{ id: 'task:t', action: 'task', running: false, done: true }])
})

test('a background task is running until it ends, even if the call that started it is done', () => {
  const reports = [
    activity(1, 'tool.started', { data: { toolCallId: 'c', toolName: 'Task' } }),
    activity(2, 'task.started', { taskId: 't', toolUseId: 'c' }),
    activity(3, 'tool.completed', { data: { toolCallId: 'c', toolName: 'Task' } }),
    activity(4, 'task.progress', { taskId: 't', detail: 'Reading' }),
    activity(5, 'task.completed', { taskId: 't' }),
    activity(6, 'task.progress', { taskId: 't', detail: 'Reading' }),
  ]
  const isRunningAfter = (count: number) => callsOf(...reports.slice(0, count))[0]?.running
  // After three reports the call itself is completed, but its task still runs. The fifth ends the
  // task, and the late progress report in the sixth must not revive it.
  expect([2, 3, 4, 5, 6].map(isRunningAfter)).toEqual([true, true, true, false, false])
  for (const status of ['completed', 'failed'])
    expect(
      callsOf(...reports.slice(0, 4), activity(5, 'task.updated', { taskId: 't', status })),
    ).toMatchObject([{ running: false }])
  // Here the call completes before its task is reported as started: it is done and running at
  // once.
  const lateTask = callsOf(...[0, 2, 1].flatMap(at => reports[at] ?? []))
  expect(lateTask).toMatchObject([{ running: true, done: true }])
})

test('calls that were running when their turn was stopped count as stopped', () => {
  // The tool's name doubles as the call id, so `toolUseId: 'Task'` below points to the second
  // call.
  const start = (seconds: number, toolName: string, input: object) =>
    activity(seconds, 'tool.started', { data: { toolCallId: toolName, toolName, input } })
  const calls = callsOf(
    start(1, 'Edit', { file_path: 'a.ts', old_string: 'a', new_string: 'b' }),
    start(2, 'Task', { description: 'Look around' }),
    activity(3, 'task.started', { taskId: 't', toolUseId: 'Task' }),
    activity(4, 'task.started', { taskId: 'server', description: 'Serve' }),
    activity(5, 'turn.aborted'),
  )
  // The task "server" was started by no call of this turn, so it outlives the abort. The other
  // task ends with the call it belongs to.
  expect(calls).toMatchObject([
    { stopped: true, done: true },
    { stopped: true, running: false },
    { running: true, target: 'Serve' },
  ])
  // The stopped edit must not count as a changed file.
  expect(computeTurnEditedFiles(calls)).toEqual([])
})

test('a failed edit has no changed lines', () => {
  const edit = { file_path: 'a.ts', old_string: 'a', new_string: 'b' }
  const log = logOf(toolCall(1, 'Edit', edit, { status: 'failed' }), toolCall(2, 'Edit', edit))
  expect(log).toMatchObject([{ steps: [{ failed: true }, { additions: 1, deletions: 1 }] }])
  expect(log?.[0]).not.toHaveProperty('steps.0.additions')
})

// grep and rg exit with 1 when they merely find nothing. That excuses the code only where the
// search decides it: at the end of a pipe, or after a plain `cd`. After `npm test &&` the 1 may
// come from the tests, and code 2 is a real error.
test.each([
  ['rg TODO src', 'Exit code 1', false],
  ["/bin/zsh -lc 'cat package.json | grep foo 2>/dev/null'", 'Exit code 1', false],
  ['rg TODO sources', 'rg: sources: No such file or directory\nExit code 2', true],
  ['cat package.json', 'Exit code 1', true],
  ['grep foo a.txt; npm run lint --silent', 'Exit code 1', true],
  ['npm test > log.txt 2>&1 && grep warning log.txt', 'Exit code 1', true],
  ['cd app && rg TODO src', 'Exit code 1', false],
])('the command %s with the result %j has failed: %s', (command, output, failed) => {
  const data = { toolCallId: 'c', toolName: 'Bash', input: { command } }
  // Both reports say "failed", the first without any output, so the verdict for an empty search
  // has to override the reported status.
  const calls = callsOf(
    activity(1, 'tool.updated', { status: 'failed', data }),
    activity(2, 'tool.completed', { status: 'failed', data: { ...data, output } }),
  )
  expect(calls).toMatchObject([{ failed, done: true }])
})

test('reasoning is shown as a note, even if the agent reports it as a task', () => {
  const thought = { taskId: 'turn-1', detail: '**Reading the tests**' }
  expect(logOf(activity(1, 'task.progress', thought, { summary: 'Reasoning update' }))).toMatchObject([
    { type: 'narration', line: 'Reading the tests' },
  ])
})

test('notes are merged into the work around them, and replies split it', () => {
  const note = (seconds: number) =>
    activity(seconds, 'task.progress', { detail: `**Note ${seconds}**` }, { summary: 'Reasoning update' })
  const log = logOf(
    agentMessage(1, 'First'),
    note(2),
    toolCall(3, 'Bash', { command: 'npm i' }),
    note(4),
    toolCall(5, 'Bash', { command: 'npm test' }),
    agentMessage(6, 'Last'),
    note(7),
  )
  // The title counts all four steps, notes included, while the summary counts only the two
  // commands. Note 7 has no work beside it after the last reply, so it stays a narration.
  expect(log).toMatchObject([
    { type: 'prose', text: 'First' },
    {
      type: 'phase',
      title: 'Ran 4 commands',
      steps: [
        { label: 'Note 2', action: 'think' },
        { label: 'npm i' },
        { label: 'Note 4' },
        { label: 'npm test' },
      ],
      summary: { label: 'Ran 2 commands' },
    },
    { type: 'prose', text: 'Last' },
    { type: 'narration', line: 'Note 7' },
  ])
})

test("a command that starts harmlessly isn't summarized as harmless if it does more", () => {
  const log = logOf(
    toolCall(1, 'Bash', { command: 'cat a.txt\nrm -rf b' }),
    toolCall(2, 'Bash', { command: `cat ${'a.txt '.repeat(40)} && rm -rf b` }),
  )
  // In the second command `rm` begins only after 248 characters, so judging a shortened text would
  // miss it. Counting either command as a read would change this label.
  expect(log).toMatchObject([{ summary: { label: 'Ran 2 commands' } }])
  const steps = log?.flatMap(entry => (entry.type === 'phase' ? entry.steps : [])) ?? []
  expect(steps.map(step => stepText(step).slice(0, 20))).toEqual([
    'Ran cat a.txt; rm -r',
    'Ran cat a.txt a.txt ',
  ])
})

test('a phase that consists only of failed reads has a summary', () => {
  const missing = (seconds: number) => toolCall(seconds, 'Read', { file_path: 'a.md' }, { status: 'failed' })
  // Failed reads are included in the 2, and the parts read together as "Explored 2 places, 2
  // failed".
  expect(logOf(missing(1), missing(2))).toMatchObject([
    { summary: { label: 'Explored 2 places', failed: ', 2 failed' } },
  ])
})

test('edits are summarized as edits, even if the agent reports no type', () => {
  const reports = [...reportActivities('geminiEdit'), ...reportActivities('antigravityWrite')]
  expect(logOf(...reports)).toMatchObject([{ summary: { label: 'Edited 2 files' } }])
})

test('subagents that worked side by side are counted', () => {
  const agent = (seconds: number, payload: object = {}) =>
    toolCall(seconds, 'Task', { description: 'Look around' }, payload)
  expect(logOf(agent(1), agent(2, { status: 'failed' }))).toMatchObject([
    { summary: { label: 'Started 2 subagents', failed: ', 1 failed' } },
  ])
  const wait = toolCall(3, 'wait', {}, { itemType: 'collab_agent_tool_call' })
  const [readCall, commandCall] = [
    toolCall(1, 'Read', { file_path: 'a' }),
    toolCall(4, 'Bash', { command: 'b' }),
  ]
  // The subagent is named first although the read came earlier, and the wait isn't counted
  // although it is a call about agents.
  expect(logOf(readCall, agent(2), wait, commandCall)).toMatchObject([
    { summary: { label: 'Started a subagent, read a file, ran a command' } },
  ])
  // With four counted calls, two kinds are named and the command and the search become "2 more
  // actions".
  expect(logOf(readCall, agent(2), commandCall, toolCall(5, 'Grep', { pattern: 'c' }))).toMatchObject([
    { summary: { label: 'Started a subagent, read a file, and 2 more actions' } },
  ])
  expect(logOf(agent(1), wait)?.[0]).not.toHaveProperty('summary')
})

test('the to-do list appears where it started, in its latest state', () => {
  const list = (seconds: number, tasks: object[]) => activity(seconds, 'turn.tasks.updated', { tasks })
  const first = list(1, [{ task: 'Paint', status: 'pending' }])
  // Position and id come from the first list, the tasks from the one at second 3.
  expect(
    logOf(first, agentMessage(2, 'Hm'), list(3, [{ task: 'Paint', status: 'completed' }])),
  ).toMatchObject([{ type: 'todo', id: first.id, tasks: [{ status: 'completed' }] }, { type: 'prose' }])
  // A later empty list removes the entry altogether.
  expect(logOf(first, list(3, []))).toEqual([])
})

test("an entry that isn't a tool call is shown as a step, but not counted", () => {
  const compaction = activity(1, 'context-compaction', {}, { summary: 'Context compacted' })
  expect(logOf(compaction)).toMatchObject([{ steps: [{ label: 'Context compacted', action: 'event' }] }])
  expect(callsOf(compaction).map(groupEntryOf)).toEqual([null])
})

// The tool's name is taken from the description, as the Grep row shows. A line break inside a
// command becomes a space, unfinished JSON stays as it is, and a blank description falls back to
// the given tool name.
test.each([
  ['Read: {"file_path":"/repo/notes/plan.md"}', 'Read plan.md'],
  ['Bash: {"command":"npm\\ntest"}', 'npm test'],
  ['Grep: {"pattern":"TODO"}', 'Grep TODO'],
  ['Read: {}', 'Read'],
  ['Read: {"file_path"', 'Read: {"file_path"'],
  ['  ', 'Read'],
])('the description %s becomes the label %s', (detail, label) => {
  expect(stepLabel(detail, 'Read', 'Used a tool')).toBe(label)
})

test('messages from other chats are found in all formats', () => {
  const messageIn = (toolName: string, payload: object, input: object = {}) =>
    callsOf(activity(1, 'tool.completed', { ...payload, data: { toolName, input } }))[0]?.message
  const message = { sender: 'Ann', body: 'Hi', at: CHAT_START + 1000 }
  expect(messageIn('anything', { fromSession: 'Ann', body: 'Hi' })).toEqual(message)
  expect(messageIn('tarn_send_message', {}, { from: 'Ann', text: 'Hi' })).toEqual(message)
  expect(messageIn('peer_message', { sender: 'Ann', message: 'Hi' })).toEqual(message)
  // The arguments are those of the case before; only the tool's name differs. Arguments called
  // "sender" and "message" don't make a message by themselves.
  expect(messageIn('bash', { sender: 'Ann', message: 'Hi' })).toBeUndefined()
})

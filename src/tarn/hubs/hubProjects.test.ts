/*
 * Checks what is shown for hubs: the list of hubs, the state of each chat, the workers below the
 * user messages that started them, and the token counts. The tests call the functions directly
 * with small records from the helpers below, in which a case overrides just the fields it is
 * about. Ids tie the records together: `summary('hub')` names 'hub-chat' as its coordinator's
 * thread, so tests use that id for the coordinator's chat.
 */
import { expect, test } from 'vitest'
import type { Thread } from '../live/projectAndThreadRecords'
import type { ProjectAgentSummary } from '../tarnbots/agentSummaries'
import { summarizeProjectContextUsage } from './contextUsage'
import { type HubWorker, hubRows, hubThreads, pullRepo } from './hubProjects'
import { groupWorkersByMessageId, mapRawWorkState } from './hubWorkerRows'

/**
 * Seconds after one fixed moment, so that order depends on these numbers alone. `Date.UTC` drops
 * fractions, so 28.5 gives the same time as 28.
 */
const at = (seconds: number) => new Date(Date.UTC(2026, 0, 5, 9, 0, seconds)).toISOString()
const thread = (id: string, more: Partial<Thread> = {}) =>
  ({ id, projectId: 'hub', title: `About ${id}`, updatedAt: at(0), ...more }) as Thread
const worker = (threadId: string, more: Partial<HubWorker> = {}) =>
  ({ threadId, title: '', needsYou: false, ...more }) as HubWorker
const summary = (projectId: string, more: Partial<ProjectAgentSummary> = {}): ProjectAgentSummary => ({
  agentKind: 'hub',
  projectId,
  configured: true,
  coordinatorName: projectId,
  coordinatorThreadId: `${projectId}-chat`,
  coordinatorStatus: 'idle',
  memberThreadIds: [],
  needsYouThreadIds: [],
  linkedProjectIds: [],
  ...more,
})
/**
 * The lookup by id and the busy check that the functions take along. A thread without a session is
 * not busy.
 */
const knownThreads = (...threads: Thread[]) => ({
  threads: new Map(threads.map(each => [each.id, each])),
  isBusy: ({ session }: Thread) => session?.status === 'running',
})
const running = { session: { status: 'running' } }

test('hubs are sorted by their latest activity, without Tarnbots, and without archived hubs unless requested', () => {
  // 'busy' is dated by its worker, at second 5, and 'old' by its archiving, at second 9, so 'old'
  // leads once archived hubs are requested. No thread is known for 'calm' and 'quiet', and they
  // come last, in the reverse of the order given here. An empty `agentKind` still counts as a hub.
  const summaries = [
    summary('quiet'),
    summary('old', { agentKind: '', archivedAt: at(9) }),
    summary('busy', { memberThreadIds: ['w'], needsYouThreadIds: ['w'] }),
    summary('bot', { agentKind: 'tarnbot' }),
    summary('calm'),
  ]
  const threads = knownThreads(thread('w', { updatedAt: at(5) }), thread('busy-chat', running))
  // Only 'busy' has a project title. The others appear under their coordinator's name, which
  // `summary` sets to the project's id.
  const titleOf = (id: string) => (id === 'busy' ? 'Harbour' : undefined)
  const listed = (all?: boolean) => hubRows(summaries, threads, titleOf, all).map(({ name }) => name)
  expect(listed()).toEqual(['Harbour', 'calm', 'quiet'])
  expect(listed(true)).toEqual(['old', 'Harbour', 'calm', 'quiet'])
  expect(hubRows(summaries, threads, titleOf)[0]).toMatchObject({ working: true, needsYouCount: 1 })
})

// The second case counts the worker 'w' and the coordinator, which gives 2. In the third, both
// sources name the same chat, and it must count once.
test.each([
  ['in its summary', ['hub-chat'], {}, 1],
  ["only in the coordinator's chat", ['w'], { hasPendingUserInput: true }, 2],
  ['in both', ['hub-chat'], { hasPendingApprovals: true }, 1],
])('counts a waiting coordinator if the computer reports it %s', (_, needsYouThreadIds, chat, expected) => {
  const threads = knownThreads(thread('hub-chat', chat))
  const [row] = hubRows([summary('hub', { needsYouThreadIds })], threads, () => undefined)
  expect(row?.needsYouCount).toBe(expected)
})

const open = { number: 4, title: 'Lamp', url: 'https://example.com', state: 'open' }

// Several cases meet more than one condition, to fix which one wins: waiting beats working, and
// both beat an open pull request. Archiving turns an open pull request's chat to resolved, but
// settling alone leaves it in review unless the outcome is 'landing'.
test.each<[string, Partial<Thread>, Partial<HubWorker>]>([
  ['waiting', { lastKnownPr: open, hasPendingUserInput: true, ...running }, {}],
  ['waiting', {}, { needsYou: true }],
  ['working', { lastKnownPr: open, ...running }, {}],
  ['resolved', { lastKnownPr: open, archivedAt: at(1) }, {}],
  ['resolved', { lastKnownPr: { ...open, state: 'merged' } }, {}],
  ['landing', { lastKnownPr: open }, { settledAt: at(1), settleOutcome: 'landing' }],
  ['review', { lastKnownPr: open }, { settledAt: at(1) }],
  ['resolved', {}, { settledAt: at(1) }],
  ['idle', {}, {}],
])("a hub's chat is %s if its thread has %j and its worker has %j", (state, chat, more) => {
  // The coordinator's chat is also listed as a member here, and one worker has no known thread.
  // Neither may get a row.
  const summaryOfHub = summary('hub', { memberThreadIds: ['hub-chat', 'w'] })
  const threads = knownThreads(thread('hub-chat'), thread('w', chat))
  const rows = hubThreads({
    summary: summaryOfHub,
    workers: [worker('w', more), worker('unknown')],
    previews: new Map(),
    ...threads,
  })
  expect(rows.map(row => [row.id, row.state])).toEqual([['w', state]])
})

const userMessage = (id: string, turnId: string | null, seconds: number) =>
  ({ id, role: 'user', text: '', turnId, createdAt: at(seconds) }) as never
/**
 * The kind doubles as the id, so two events of one kind share an id.
 */
const event = (kind: string, payload: object, turnId: string | null, seconds = 0) =>
  ({ id: kind, kind, summary: '', payload, turnId, createdAt: at(seconds) }) as never
/**
 * Only the first message has a turn, so events of 't1' can be matched to it by turn. For other
 * turns, only the times 10 and 30 are left to go by.
 */
const chat = {
  chatId: 'hub-chat',
  messages: [userMessage('first', 't1', 10), userMessage('second', null, 30)],
  activities: [],
  workers: [],
  needsYouThreadIds: [],
  legacyItems: [],
  ...knownThreads(),
}
/**
 * Keeps the order of the messages and of the workers below each, so the tests check position as
 * well as state.
 */
const summarizeLines = (lines: ReturnType<typeof groupWorkersByMessageId>) =>
  [...lines].map(([id, list]) => [id, ...list.map(({ title, state }) => `${title}: ${state}`)])

test('a worker is listed below the user message that started it, and is updated in place', () => {
  // 'a' is created and later settled, and stays one line in its first place. 'b' gets its title
  // and state from the worker record. The 7 is no thread and is skipped, and 'c' gets no line
  // because of its event's kind.
  const lines = groupWorkersByMessageId({
    ...chat,
    activities: [
      event(
        'tarn.threads.created',
        { threads: [{ threadId: 'a', title: 'Lamp' }, { threadId: 'b' }, 7] },
        't1',
      ),
      event('tool.started', { threads: [{ threadId: 'c' }] }, 't1'),
      event('tarn.worker.settled', { thread: { threadId: 'a', title: 'Lamp', outcome: 'errored' } }, 't1'),
      // Recorded shortly before the message that caused this event.
      event('tarn.worker.stuck', { thread: { threadId: 'd', title: 'Bell' } }, 't9', 28.5),
      event('tarn.worker.stuck', { thread: { threadId: 'e', title: 'Rope' } }, 't9', 27),
    ],
    workers: [
      worker('b', { title: 'Wick', needsYou: true }),
      worker('f', { title: 'Oil', createdAt: at(40) }),
    ],
  })
  // No message has the turn 't9', so time decides. Bell, two seconds before the second message,
  // still belongs to it, while Rope, three seconds before, goes to the first. Oil has no event and
  // is placed by its creation at second 40.
  expect(summarizeLines(lines)).toEqual([
    ['first', 'Lamp: failed', 'Wick: waiting', 'Rope: waiting'],
    ['second', 'Bell: waiting', 'Oil: starting'],
  ])
})

// What the chat shows now outweighs an older event: a worker that needed the user is idle once
// nothing is pending. A failed outcome survives archiving, though, and 'queued' holds only until
// the chat has had a turn.
test.each<[string, Partial<Thread>, string, object]>([
  ['idle', {}, 'tarn.worker.needs-you', {}],
  ['waiting', { hasPendingUserInput: true }, 'tarn.worker.needs-you', {}],
  ['completed', { archivedAt: at(50) }, 'tarn.worker.stuck', {}],
  ['failed', { archivedAt: at(50) }, 'tarn.worker.settled', { outcome: 'failed' }],
  ['idle', {}, 'tarn.threads.created', { status: 'running' }],
  ['queued', {}, 'tarn.threads.created', { status: 'queued' }],
  ['idle', { latestTurn: { turnId: 't', state: 'completed' } }, 'tarn.threads.created', { status: 'queued' }],
])('a worker is %s if its chat is now %o, after the event %s', (state, now, kind, fields) => {
  // The payload carries the worker under both `thread` and `threads`, as kinds of event differ in
  // which one they use. It must still give a single line.
  const reported = { threadId: 'a', title: 'Lamp', ...fields }
  const activities = [event(kind, { thread: reported, threads: [reported] }, 't1')]
  const lines = groupWorkersByMessageId({ ...chat, activities, ...knownThreads(thread('a', now)) })
  expect(summarizeLines(lines)).toEqual([['first', `Lamp: ${state}`]])
})

test('work items from older computers keep their position, and keep their own state until their worker is known', () => {
  const item = {
    id: 'item',
    title: 'Old',
    state: 'odd',
    sourceThreadId: 'hub-chat',
    sourceMessageId: 'first',
  }
  // The second item came from another chat and must not appear here.
  const legacyItems = [
    { ...item, workerThreadId: 'a' },
    { ...item, id: 'other', sourceThreadId: 'elsewhere' },
  ]
  // Without any messages, the item's own `sourceMessageId` places it, and the unknown state 'odd'
  // is shown unchanged.
  expect(summarizeLines(groupWorkersByMessageId({ ...chat, messages: [], legacyItems }))).toEqual([
    ['first', 'Old: odd'],
  ])
  // The event has no outcome, which counts as completed. It replaces the title and the state,
  // while the line keeps the item's id.
  const activities = [event('tarn.worker.settled', { thread: { threadId: 'a', title: 'New' } }, 't1')]
  const lines = groupWorkersByMessageId({ ...chat, legacyItems, activities })
  expect(lines.get('first')).toEqual([{ id: 'item', title: 'New', state: 'completed', workerThreadId: 'a' }])
})

test('normalizes work states, pull request URLs and token counts from the computer', () => {
  // Case, outer spaces and spelling are evened out. An unknown or absent state gives null instead
  // of a guess.
  expect([' IN_PROGRESS ', 'canceled', 'paused', undefined].map(mapRawWorkState)).toEqual([
    'working',
    'cancelled',
    null,
    null,
  ])
  expect(pullRepo('https://github.com/harbour/lamp/pull/4')).toBe('harbour/lamp')
  expect(pullRepo('https://github.com/harbour/lamp/issues/4')).toBeNull()
  // The host decides: github.com within the path of another address doesn't count.
  expect(pullRepo('https://evil.example/github.com/harbour/lamp/pull/4')).toBeNull()
  const tokenUsage = (threadId: string, inputTokens: number, outputTokens: number, totalTokens: number) => {
    return { threadId, title: '', inputTokens, outputTokens, totalTokens }
  }
  const { threads } = knownThreads(thread('hub-chat'), thread('w'))
  // 'x' is reported without being a member and has no thread, so its id serves as its title.
  // 'gone' has neither a report nor a thread and is left out. The coordinator leads with 0 tokens.
  const usage = summarizeProjectContextUsage('hub-chat', ['w', 'gone'], threads, [
    tokenUsage('x', 100, 50, 120),
    tokenUsage('w', -5, 50, 400),
  ])
  expect(usage.threads.map(({ title, totalTokens }) => [title, totalTokens])).toEqual([
    ['About hub-chat', 0],
    ['About w', 400],
    ['x', 150],
  ])
  expect(usage.totalTokens).toBe(550)
})

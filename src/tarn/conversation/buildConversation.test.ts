/*
 * Feeds small hand-made chats through the conversation builder and compares the resulting turns,
 * items and durations. The first argument of each message, activity and tool call is its time in
 * seconds after CHAT_START, so expected durations can be worked out by subtracting. A chat
 * combines such a list with thread fields for the session and the latest turn, and the build
 * helper converts it at a chosen moment. The builder keeps turns between calls, so the cache is
 * emptied before each test, while some tests build the same thread several times on purpose.
 * Paging, time stamps, cards and waiting times are also checked by calling their functions
 * directly.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Thread } from '../live/projectAndThreadRecords'
import {
  activity,
  agentMessage,
  CHAT_START,
  endedTurn,
  RUNNING_TURN,
  sampleChat,
  timeAt,
  toolCall,
  userMessage,
} from '../testing/sampleChat'
import { buildConversation, clearConversationCache } from './buildConversation'
import type { Turn } from './conversationTypes'
import { pageBefore, windowStart } from './paging'
import { needsTimeStamp } from './timeStamp'
import { elsewhereCards, pluginSuggestionItems, secretRequests } from './turnCards'
import { getInlineVisualMeta } from './turnMetadata'
import { waitedMs } from './turnTiming'

// Builders are kept in a module-level map by thread id. Without this reset, a test could reuse
// groups and turns of a chat with the same id from the test before it.
beforeEach(clearConversationCache)

/**
 * The second argument is the current time in seconds after CHAT_START. Its default, about eleven
 * and a half days, lies long after every event, so tests of running turns pass a moment close to
 * their last event instead.
 */
const build = (thread: Thread, seconds = 1_000_000) => buildConversation(thread, CHAT_START + seconds * 1000)

test('a chat without messages and activities becomes an empty conversation', () => {
  // Without a group there is no last turn, so no outcome is computed and the usage limit stays
  // null.
  const nothing = { turns: [], busy: false, question: null, usageLimit: null }
  expect(build(sampleChat([]))).toEqual(nothing)
  // The lists themselves may be absent from a thread, which must give the same result as empty
  // lists.
  expect(build(sampleChat([], { messages: undefined, activities: undefined }))).toEqual(nothing)
})

test("a turn that was interrupted by the user's next message shows a notice", () => {
  // With startsNewTurn set to false, B joins the turn that is already running. Both messages then
  // belong to one desktop turn but form two groups.
  const happened = [
    userMessage(0, 'A'),
    activity(1, 'turn.started'),
    userMessage(5, 'B', { startsNewTurn: false }),
    agentMessage(6, 'b'),
  ]
  // The notice is appended after all other items of the turn, so it has to be the very last one.
  const [first, second] = build(sampleChat(happened, endedTurn('completed', 9))).turns
  expect(first?.items.at(-1)).toMatchObject({
    type: 'notice',
    text: 'Tarn stopped here to answer your next message.',
  })
  // A group counts as interrupted only if a later group of the same turn has such a message. B is
  // itself the last one, so it gets no notice.
  expect(second?.items.some(({ type }) => type === 'notice')).toBe(false)
})

test('a message during a turn ends the part before it, whatever happens to the turn later', () => {
  const happened = [
    userMessage(0, 'A'),
    activity(1, 'turn.started'),
    toolCall(10, 'Bash', { command: 'npm test' }),
    userMessage(11, 'B', { startsNewTurn: false }),
    toolCall(20, 'Bash', { command: 'npm test' }),
    activity(600, 'turn.aborted'),
  ]
  const [first, second] = build(sampleChat(happened, endedTurn('interrupted', 600))).turns
  // The first part runs from the start at 1 to its last activity at 10, which makes 9 seconds.
  // Neither the message at 11 nor the abort at 600 may extend it.
  expect(first).toMatchObject({ durationMs: 9000, completedAt: CHAT_START + 10_000 })
  expect(first?.items.filter(({ type }) => type === 'notice')).toHaveLength(1)
  // The second part runs from its message at 11 to the abort at 600.
  expect(second).toMatchObject({ durationMs: 589_000 })
  // Only the last group of a thread receives the outcome, so the stop appears here and not in the
  // first part.
  expect(second?.items.at(-1)).toMatchObject({ type: 'outcome', state: 'stopped' })
})

test("a message during an open question doesn't turn the wait for its answer into working time", () => {
  const question = { requestId: 'q' }
  const happened = [
    userMessage(0, 'A'),
    activity(1, 'user-input.requested', question),
    userMessage(5, 'B', { startsNewTurn: false }),
    activity(1200, 'user-input.resolved', question),
    toolCall(1203, 'Bash', { command: 'npm test' }),
    // Some agents report an answer twice.
    activity(1204, 'user-input.resolved', question),
  ]
  // B was sent at 5 and now is 1204, which is 1199 seconds. The question was open for 1195 of
  // them, from 5 to 1200, so 4 remain. If the repeated answer at 1204 extended the wait, nothing
  // would remain.
  expect(build(sampleChat(happened, RUNNING_TURN), 1204).turns[1]?.items).toContainEqual(
    expect.objectContaining({ live: true, workedMs: 4000 }),
  )
  const { turns } = build(sampleChat(happened, endedTurn('completed', 1206)))
  // The first part ends with the question at 1. The second spans 5 to 1206, and 1201 seconds minus
  // the wait of 1195 leaves 6.
  expect(turns.map(({ durationMs }) => durationMs)).toEqual([1000, 6000])
})

test('an error from which the agent has recovered stays hidden when the next turn starts', () => {
  const happened = [
    userMessage(0, 'A'),
    activity(1, 'turn.started'),
    activity(2, 'runtime.error', { message: 'A tool server couldn’t start' }),
    agentMessage(3, 'a'),
    userMessage(5, 'B', { startsNewTurn: false }),
    agentMessage(6, 'b'),
    activity(7, 'turn.completed'),
  ]
  const hasError = (thread: Thread) =>
    build(thread).turns.some(({ items }) => items.some(item => item.type === 'notice' && item.error))
  expect(hasError(sampleChat(happened, endedTurn('completed', 7)))).toBe(false)
  // The next turn replaces the latest turn of the thread, so the state "completed" is no longer
  // known for the old turn. The error must stay hidden without it.
  const next = [userMessage(10, 'C'), activity(11, 'turn.started', {}, { turnId: 'next' })]
  expect(hasError(sampleChat([...happened, ...next], endedTurn('completed', 12, 'next')))).toBe(false)
})

test('a turn without a message has its own duration and outcome', () => {
  const happened = [
    userMessage(0, 'A'),
    activity(1, 'turn.started'),
    activity(2, 'runtime.error', { message: 'Overloaded' }),
    agentMessage(10, 'a'),
    activity(11, 'turn.completed'),
  ]
  // These activities have their own turn id and no user message, so they form a separate group an
  // hour later instead of extending the answer to A.
  const compaction = [
    activity(3600, 'turn.started', {}, { turnId: 'U' }),
    activity(3620, 'context-compaction', {}, { turnId: 'U' }),
  ]
  const thread = sampleChat([...happened, ...compaction], endedTurn('interrupted', 3620, 'U'))
  const [answer, compacted] = build(thread).turns
  expect(answer?.items.map(({ type }) => type)).toEqual(['user', 'text'])
  // Counted from 3600 to 3620, not from the message at 0.
  expect(compacted).toMatchObject({ durationMs: 20_000 })
  expect(compacted?.items.at(-1)).toMatchObject({ type: 'outcome', state: 'stopped' })
})

test('a message that a stop left unanswered shows a notice, unless the agent answers it later', () => {
  const other = { turnId: 'next' }
  // B waits for a turn of its own, because startsNewTurn is true. It has no reply or activity yet.
  const waits = [
    userMessage(0, 'A'),
    activity(1, 'turn.started'),
    agentMessage(2, 'a'),
    userMessage(3, 'B', { startsNewTurn: true }),
  ]
  const stopped = [...waits, activity(5, 'turn.aborted')]
  // Returns the ids of the turns with an unread notice. The id of a message's turn contains its
  // second, so B is user-3.
  const unread = (happened: typeof stopped, fields: Partial<Thread>) =>
    build(sampleChat(happened, fields), 20).turns.flatMap(({ id, items }) =>
      items.some(item => item.type === 'notice' && item.unread) ? [id] : [],
    )
  // Nothing has been stopped yet, so B may still get its answer.
  expect(unread(waits, RUNNING_TURN)).toEqual([])
  expect(unread(stopped, endedTurn('interrupted', 5))).toEqual(['user-3'])
  const goesOn = [...stopped, userMessage(10, 'C'), activity(11, 'turn.started', {}, other)]
  // The agent went on with C, which doesn't answer B.
  expect(unread(goesOn, endedTurn('completed', 12, 'next'))).toEqual(['user-3'])
  const again = [...stopped, userMessage(10, 'B'), activity(11, 'turn.started', {}, other)]
  // The user sent the same text again, so the first B needs no notice any more.
  expect(unread(again, endedTurn('completed', 12, 'next'))).toEqual([])
  // A reply from another turn without a new message in between counts as the answer to B.
  expect(unread([...stopped, agentMessage(6, 'b', other)], endedTurn('completed', 7, 'next'))).toEqual([])
  // The computer continues with the queued message, but the next turn hasn't reported anything yet.
  const next: Partial<Thread> = { ...RUNNING_TURN, latestTurn: { turnId: 'next', state: 'requested' } }
  // C is put before the abort, so two messages are waiting when the turn stops. A requested turn
  // keeps the computer busy, and while it is busy, messages that are only perhaps skipped aren't
  // marked.
  expect(unread([...stopped.slice(0, -1), userMessage(4, 'C'), ...stopped.slice(-1)], next)).toEqual([])
})

test('a turn without any report yet belongs to the queued message, not to the one that was answered last', () => {
  const happened = [
    userMessage(0, 'A'),
    activity(1, 'turn.started'),
    userMessage(2, 'B', { startsNewTurn: true, dispatchMode: 'queue' }),
    userMessage(3, 'C', { startsNewTurn: false }),
    userMessage(4, 'D', { startsNewTurn: false }),
    agentMessage(4, 'acd'),
    activity(5, 'turn.completed'),
  ]
  // No activity has the turn id "next", and the session names no active turn. The builder
  // therefore has to fall back to the next group to answer, and only after that to the last group.
  const next: Partial<Thread> = {
    session: { status: 'starting', activeTurnId: null },
    latestTurn: { turnId: 'next', state: 'requested', requestedAt: timeAt(5) },
  }
  const { turns } = build(sampleChat(happened, next), 6)
  const live = turns.filter(({ items }) => items.some(item => item.type === 'header' && item.live))
  // B has waited since 2, while C and D were answered within the running turn. Taking the last
  // group would wrongly show D as being worked on.
  expect(live.map(({ id }) => id)).toEqual(['user-2'])
})

test('an agent that wakes up is shown as working at once, and its last reply stays visible', () => {
  // A completed task counts only if an earlier notice has listed its id, so the same id appears in
  // both activities below.
  const tasks = [{ task_id: 'shell' }]
  const rested = [
    userMessage(0, 'A'),
    activity(1, 'runtime.warning', { nativeEventType: 'background_tasks_changed', data: { tasks } }),
    agentMessage(2, 'The build goes on'),
    activity(3, 'turn.completed'),
    activity(60, 'task.completed', { taskId: 'shell' }),
  ]
  const waiting = userMessage(61, 'B', { dispatchMode: 'queue', startsNewTurn: true })
  const woken: Partial<Thread> = {
    session: { status: 'running', activeTurnId: 'next' },
    latestTurn: { turnId: 'next', state: 'running', requestedAt: timeAt(60) },
  }
  // Turns each turn into one string of its item types and marks a live header as "at work", so
  // that the order of turns and items can be compared at once.
  const shownOf = (happened: typeof rested, fields: Partial<Thread>) =>
    build(sampleChat(happened, fields), 62).turns.map(({ items }) =>
      items.map(item => (item.type === 'header' && item.live ? 'at work' : item.type)).join(' '),
    )
  // The end of the task alone adds no turn while the agent is still at rest.
  expect(shownOf(rested, endedTurn('completed', 3))).toEqual(['user header text'])
  // The woken agent gets a turn of its own. If the previous turn were marked as live instead, its
  // reply could be folded away as work in progress.
  expect(shownOf(rested, woken)).toEqual(['user header text', 'at work'])
  // Groups are inserted by start time, so the turn that began at 60 comes before the message sent
  // at 61.
  expect(shownOf([...rested, waiting], woken)).toEqual(['user header text', 'at work', 'user'])
})

test('turns show their start time after a pause and on a new day', () => {
  // Local midnight, because the day changes in the time zone of the user. Months count from 0, so
  // this is in January.
  const midnight = new Date(2026, 0, 6).getTime()
  const minute = 60_000
  expect(needsTimeStamp(null, CHAT_START)).toBe(true)
  expect(needsTimeStamp(CHAT_START, CHAT_START + 29 * minute)).toBe(false)
  // The limit of 30 minutes is inclusive.
  expect(needsTimeStamp(CHAT_START, CHAT_START + 30 * minute)).toBe(true)
  // Only five minutes apart, but on two different days.
  expect(needsTimeStamp(midnight - 2 * minute, midnight + 3 * minute)).toBe(true)
})

test('the first reply after a change of agents names the new agent', () => {
  const turn = (seconds: number, provider?: string) => [
    userMessage(seconds, 'Hi'),
    activity(seconds + 1, 'turn.started', { provider }, { turnId: `T${seconds}` }),
    agentMessage(seconds + 2, 'Hello', { turnId: `T${seconds}` }),
  ]
  // The third turn names no provider and inherits "codex" from the one before. The fourth is
  // compared with that, so the change is noticed across the gap, and the fifth matches the fourth
  // again.
  const { turns } = build(
    sampleChat([
      ...turn(0, 'codex'),
      ...turn(10, 'codex'),
      ...turn(20),
      ...turn(30, 'claudeAgent'),
      ...turn(40, 'claudeAgent'),
    ]),
  )
  expect(turns.map(({ items }) => items.flatMap(item => (item.type === 'text' ? [item.agent] : [])))).toEqual(
    [[undefined], [undefined], [undefined], ['Claude'], [undefined]],
  )
})

test('a running turn shows what it is waiting for', () => {
  const waitingFor = (kind: string) => {
    const { turns } = build(
      sampleChat([userMessage(0, 'Hi'), activity(1, kind, { requestId: 'r' })], RUNNING_TURN),
      2,
    )
    return turns[0]?.items.find(({ type }) => type === 'header')
  }
  expect(waitingFor('approval.requested')).toMatchObject({ live: true, waitingFor: 'approval' })
  expect(waitingFor('user-input.requested')).toMatchObject({ waitingFor: 'question' })
})

test('a running turn waits for a secret until the user enters it, even after another message', () => {
  const request = { requestId: 's' }
  const happened = [userMessage(0, 'Hi'), activity(1, 'secret.requested', request)]
  // The request stays in the group of the first message while the live header moves to the second.
  // The builder therefore searches all groups of the running turn for open requests.
  const steered = [...happened, userMessage(2, 'Hurry', { startsNewTurn: false })]
  const resolved = activity(600, 'secret.resolved', request)
  const headerOf = (...items: typeof happened) =>
    build(sampleChat(items, RUNNING_TURN), 601)
      .turns.at(-1)
      ?.items.find(({ type }) => type === 'header')
  expect(headerOf(...happened)).toMatchObject({ live: true, waitingFor: 'question' })
  expect(headerOf(...steered)).toMatchObject({ live: true, waitingFor: 'question' })
  const steeredHeader = headerOf(...steered, resolved, toolCall(603, 'Bash', { command: 'npm test' }))
  expect(steeredHeader).not.toHaveProperty('waitingFor')
  // From the message at 2 to the tool call at 603 are 601 seconds. The wait from 2 to 600 takes
  // 598 of them, which leaves 3.
  expect(steeredHeader).toMatchObject({ workedMs: 3000 })
  const header = headerOf(...happened, resolved)
  expect(header).not.toHaveProperty('waitingFor')
  // Only the second before the request counts as work, although the last event is the answer at
  // 600.
  expect(header).toMatchObject({ workedMs: 1000, lastEventAt: CHAT_START + 600_000 })
})

// Each row holds a name, the request, the second of its answer and the expected working seconds of
// a turn that lasts 60. A request that already carries an outcome causes no wait, so all 60 count.
// An open one at 50 that is answered at 650 is cut off at the end of the turn, which leaves 50.
test.each([
  [
    'a secret that was entered at once',
    [activity(50, 'secret.requested', { requestId: 's', outcome: 'saved' })],
    55,
    60,
  ],
  [
    'a secret that was entered after the turn',
    [activity(50, 'secret.requested', { requestId: 's' })],
    650,
    50,
  ],
])('the working time leaves out only the wait for %s', (_, request, resolvedAt, workedSeconds) => {
  const activities = [...request, activity(resolvedAt, 'secret.resolved', { requestId: 's' })]
  const end = CHAT_START + 60_000
  expect(end - CHAT_START - waitedMs(activities, CHAT_START, end)).toBe(workedSeconds * 1000)
})

test.each(['approval', 'user-input'])(
  'the agent\'s text before a request of type "%s" stays visible until the user answers',
  kind => {
    // Two requests are opened at the same second, so that answering one of them still leaves the
    // other open.
    const timeline = [
      userMessage(0, 'Hi'),
      agentMessage(1, 'It is ready. May I?'),
      activity(2, 'tool.started', { data: { toolCallId: 'c', command: 'deploy' } }),
      ...['one', 'two'].map(requestId => activity(3, `${kind}.requested`, { requestId })),
    ]
    const isTextVisible = (...more: Parameters<typeof sampleChat>[0]) => {
      const { turns } = build(sampleChat([...timeline, ...more], RUNNING_TURN), 9)
      return turns[0]?.items.some(({ type }) => type === 'text')
    }
    const answer = (requestId: string, more = {}) => activity(4, `${kind}.resolved`, { requestId, ...more })
    expect(isTextVisible()).toBe(true)
    // The request "two" is still waiting, so the text that explains it has to stay.
    expect(isTextVisible(answer('one', { cancelled: true }))).toBe(true)
    // With both requests answered, the turn is working again and the text is no longer shown.
    expect(isTextVisible(answer('one'), answer('two'))).toBe(false)
  },
)

test('a usage limit belongs to the conversation, not to its turns', () => {
  const limit = activity(2, 'account.rate-limited', { status: 'rejected', resetsAt: timeAt(3600) })
  const conversation = build(
    sampleChat([userMessage(0, 'Hi'), activity(1, 'turn.started'), limit], endedTurn('error', 3)),
  )
  // The token is the id of the turn that hit the limit, and the reset time is converted to
  // milliseconds.
  expect(conversation.usageLimit).toMatchObject({
    token: 'T',
    resetsAt: CHAT_START + 3_600_000,
    canResume: false,
  })
  // An outcome of the kind "limit" is withheld from the last turn, so the turn shows neither an
  // outcome nor an error.
  expect(conversation.turns[0]?.items.map(({ type }) => type)).toEqual(['user'])
})

test('a streamed word changes only its own turn', () => {
  // The first turn needs an id other than that of the running turn. Groups that share the running
  // turn's id are built again together. These events are also created once and shared by both
  // threads, so their group can stay the same object.
  const before = [
    userMessage(0, 'A'),
    activity(1, 'turn.started', {}, { turnId: 'S' }),
    agentMessage(2, 'a', { turnId: 'S' }),
  ]
  const thread = (text: string) =>
    sampleChat(
      [...before, userMessage(10, 'B'), activity(11, 'turn.started'), agentMessage(12, text)],
      RUNNING_TURN,
    )
  const first = build(thread('b'), 13)
  const second = build(thread('b c'), 13)
  // Compares identity, not content, because an equal but newly built turn would defeat the reuse.
  expect(second.turns[0]).toBe(first.turns[0])
  expect(second.turns[1]?.copyText).toBe('b c')
  // A conversation that was already returned must not change when the next one is built.
  expect(first.turns[1]?.copyText).toBe('b')
})

test('long chats are paged from the end', () => {
  const turns = ['a', 'b', 'c', 'd'].map((id): Turn => ({ id, items: [], copyText: '' }))
  // With four turns, a tail of 3 starts at index 1. A tail longer than the chat starts at 0, and
  // so does a missing tail.
  expect([windowStart(turns, { tail: 3 }), windowStart(turns, { tail: 9 }), windowStart(turns, {})]).toEqual([
    1, 0, 0,
  ])
  // A known "from" wins over the tail and gives index 1. An unknown one is ignored, so the tail of
  // 1 gives index 3.
  expect([windowStart(turns, { tail: 1, from: 'b' }), windowStart(turns, { tail: 1, from: 'x' })]).toEqual([
    1, 3,
  ])
  const page = (id: string, count: number) => {
    const { turns: earlierTurns, older } = pageBefore(turns, id, count)
    return [earlierTurns.map(turn => turn.id).join(''), older]
  }
  // One turn before c is b, and a is still older. Asking for nine returns both earlier turns with
  // nothing left. The first turn and an unknown id have no earlier page.
  expect([page('c', 1), page('c', 9), page('a', 1), page('x', 1)]).toEqual([
    ['b', true],
    ['ab', false],
    ['', false],
    ['', false],
  ])
})

test('visuals, apps, secret requests and plugin suggestions become cards', () => {
  const visual = activity(1, 'tarn-visual.shown', { visualId: 'v', title: 'Sales', format: 'markdown' })
  const app = toolCall(2, 'mcp__notes__createPage', {}, { result: [{ text: 'text/html;profile=mcp-app' }] })
  // Here the marker of an app lies seven keys deep. The expected list below has two entries and
  // array lengths must match, so this call may not yield a card.
  const deep = toolCall(3, 'x', {}, { a: { b: { c: { d: { e: { f: { g: 'profile=mcp-app' } } } } } } })
  expect(elsewhereCards([visual, app, deep])).toMatchObject([
    { what: 'visual', title: 'Sales' },
    { what: 'app', title: 'create page' },
  ])
  // The result isn't needed. Building the turn stores the metadata of its visuals, which the next
  // lines look up.
  build(sampleChat([userMessage(0, 'Hi'), visual]))
  expect(getInlineVisualMeta('v')).toMatchObject({
    format: 'html',
    threadId: 'thread',
    activityId: visual.id,
  })
  // The visual can be found by its own id and by the id of its activity, and both lead to the same
  // object.
  expect(getInlineVisualMeta(visual.id)).toBe(getInlineVisualMeta('v'))

  const ask = activity(1, 'secret.requested', { requestId: 's', label: 'Key' })
  expect(secretRequests([ask])).toMatchObject([{ label: 'Key' }])
  // An answer with the same request id removes the card.
  expect(secretRequests([ask, activity(2, 'secret.resolved', { requestId: 's' })])).toEqual([])

  const plugin = { pluginId: 'p', displayName: 'P', developerName: 'D', shortDescription: 'S' }
  const suggest = (sourceKind: string) =>
    pluginSuggestionItems([
      activity(1, 'plugin.suggested', { suggestionId: 'x', suggestions: [{ ...plugin, sourceKind }] }),
    ])
  // Icon and sign-in requirement are missing from the payload, so they get the defaults null and
  // false.
  expect(suggest('tarn-app')).toMatchObject([{ suggestions: [{ iconUrl: null, requiresAuth: false }] }])
  // These suggestions don't identify a plugin, so the card could only repeat what the agent claims.
  for (const kind of ['elsewhere', 'mcp-connector']) expect(suggest(kind)).toEqual([])
})

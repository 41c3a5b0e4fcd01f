/*
 * Checks how the messages and activities of a thread are divided into groups, where a group holds
 * a user message and the replies and work that belong to it. A group has no user message if the
 * agent was woken by a background task. Most tests write the groups as short strings and compare
 * those, so a wrong assignment shows up as a word under the wrong message. Others compare a
 * `ThreadGrouping`, which is updated as a chat grows, with a grouping from scratch, or check which
 * objects it reuses.
 */
import { expect, test } from 'vitest'
import { activity, agentMessage, CHAT_START, sampleChat, userMessage } from '../testing/sampleChat'
import { groupByTurn, ThreadGrouping } from './threadGrouping'

/** What each group holds, as "user | replies and work". */
const groupsOf = (...happened: Parameters<typeof sampleChat>[0]) =>
  groupByTurn(sampleChat(happened)).map(
    ({ user, assistant, activities }) =>
      `${user?.text ?? '-'} | ${[...assistant.map(reply => reply.text), ...activities.map(({ kind }) => kind)].join(' ')}`,
  )

/**
 * Passed as the last argument of the helpers, these move an event to a second turn or to no turn.
 * Without them, it belongs to turn T.
 */
const other = { turnId: 'U' }
const none = { turnId: null }

// The strings list replies before activities, whatever their times: "a" of second 2 stands before
// `turn.started` of second 1.
test('a message is answered by the next turn that begins', () => {
  expect(
    groupsOf(
      userMessage(0, 'A'),
      activity(1, 'turn.started'),
      agentMessage(2, 'a'),
      userMessage(10, 'B'),
      activity(11, 'turn.started', {}, other),
    ),
  ).toEqual(['A | a turn.started', 'B | turn.started'])
})

// A stands first in the list although its time, 10.4, is later than the 10.1 of B. The list order
// counts, so turn U goes to A and turn V to B.
test('what two people write at once is answered in the order in which the computer has it', () => {
  const first = [userMessage(0, '-'), agentMessage(1, '-'), activity(2, 'turn.completed')]
  const written = [userMessage(10.4, 'A'), userMessage(10.1, 'B')]
  const answered = [
    activity(10.6, 'turn.started', {}, other),
    agentMessage(12, 'a', other),
    agentMessage(14, 'b', { turnId: 'V' }),
  ]
  const expected = ['- | - turn.completed', 'A | a turn.started', 'B | b']
  expect(groupsOf(...first, ...written, ...answered)).toEqual(expected)
  const grouping = new ThreadGrouping()
  const all = [...first, ...written, ...answered]
  // Feeds one more event in each round, so the last update builds on the state of all shorter
  // chats. It must still give the same groups as a fresh run.
  for (let told = 1; told <= all.length; told++) grouping.updateGroups(sampleChat(all.slice(0, told)))
  expect(grouping.updateGroups(sampleChat(all))).toEqual(groupByTurn(sampleChat(all)))
})

// The reply of second 901 must not go to A just because A is the oldest message without an answer.
// Otherwise all later answers would move up by one message. A steering message that was sent along
// with A is skipped together with it.
test('a message that was lost on the computer leaves each later answer to its own message', () => {
  const answers = [
    userMessage(900, 'B'),
    agentMessage(901, 'b'),
    activity(902, 'turn.completed'),
    userMessage(905, 'C'),
    agentMessage(906, 'c', other),
  ]
  expect(groupsOf(userMessage(0, 'A'), ...answers)).toEqual(['A | ', 'B | b turn.completed', 'C | c'])
  const steered = sampleChat([
    userMessage(0, 'A'),
    userMessage(1, 'And', { startsNewTurn: false }),
    ...answers,
  ])
  expect(groupByTurn(steered).map(({ skipped }) => skipped)).toEqual(['surely', 'surely', false, false])
})

// The counterpart to the lost message: the first reply comes 260 seconds after A and 60 seconds
// after B, but still belongs to A.
test('an agent that takes minutes to begin answers each message under itself', () => {
  const happened = [
    userMessage(0, 'A'),
    userMessage(200, 'B'),
    agentMessage(260, 'a'),
    activity(261, 'turn.completed'),
  ]
  expect(groupsOf(...happened, agentMessage(300, 'b', other))).toEqual(['A | a turn.completed', 'B | b'])
})

// Replies without a turn go to the message before them. They must not disturb the next message,
// whose answer does name a turn.
test('a message whose answer names no turn is answered all the same', () => {
  expect(
    groupsOf(
      userMessage(0, 'A'),
      agentMessage(1, 'a', none),
      userMessage(2, 'B'),
      agentMessage(3, 'b', none),
      userMessage(10, 'C'),
      activity(11, 'turn.started'),
      agentMessage(12, 'c'),
    ),
  ).toEqual(['A | a', 'B | b', 'C | c turn.started'])
})

// Work before the steering message stays with A, and what follows goes to B. Both groups have the
// turn id T, so a turn id doesn't identify a group.
test('a message that steers the running turn takes over what follows', () => {
  const steering = userMessage(5, 'B', { startsNewTurn: false })
  const happened = [
    userMessage(0, 'A'),
    activity(1, 'turn.started'),
    steering,
    activity(6, 'tool.started'),
    agentMessage(7, 'b'),
  ]
  expect(groupsOf(...happened)).toEqual(['A | turn.started', 'B | b tool.started'])
  expect(groupByTurn(sampleChat(happened)).map(({ turnId }) => turnId)).toEqual(['T', 'T'])
})

// The reply of second 2 still belongs to A, although turn T completed at second 1. "Later" waits
// for a turn of its own, so the further reply of T skips it and goes to the steering message.
test('a message that steers a turn which goes on after an answer has ended takes over, too', () => {
  const happened = [
    userMessage(0, 'A'),
    activity(1, 'turn.completed'),
    agentMessage(2, 'a'),
    userMessage(3, 'Later'),
  ]
  const steered = [userMessage(4, 'B', { startsNewTurn: false }), agentMessage(5, 'b')]
  expect(groupsOf(...happened, ...steered)).toEqual(['A | a turn.completed', 'Later | ', 'B | b'])
})

// The whole answer goes to B, the last message before the turn starts, and A stays empty. This
// must hold at the start of a chat as well as after a completed turn; `slice(-3)` cuts off that
// earlier group so that both runs compare alike.
test('a message that steers a turn which has yet to begin is answered with it, and the next one by itself', () => {
  const steered = [userMessage(10, 'A'), userMessage(11, 'B', { startsNewTurn: false })]
  const answered = [
    activity(12, 'turn.started', {}, other),
    agentMessage(13, 'ab', other),
    activity(14, 'turn.completed', {}, other),
  ]
  const later = [userMessage(20, 'C'), agentMessage(21, 'c', { turnId: 'V' })]
  for (const earlier of [
    [],
    [userMessage(0, '-'), activity(1, 'turn.started'), activity(2, 'turn.completed')],
  ])
    expect(groupsOf(...earlier, ...steered, ...answered, ...later).slice(-3)).toEqual([
      'A | ',
      'B | ab turn.started turn.completed',
      'C | c',
    ])
  // An error without a turn takes the place of the answer here. It uses up A and B, so the reply
  // of turn V still goes to C.
  expect(groupsOf(...steered, activity(12, 'runtime.error', {}, none), ...later)).toEqual([
    'A | ',
    'B | runtime.error',
    'C | c',
  ])
})

// B was sent during turn T and no turn had begun for it when T was aborted. Turn U therefore
// belongs to C, the message sent after the stop.
test('a stop closes what nobody had taken up: each answer stands under its own question', () => {
  expect(
    groupsOf(
      userMessage(0, 'A'),
      activity(1, 'turn.started'),
      userMessage(2, 'B'),
      activity(3, 'turn.aborted'),
      userMessage(10, 'C'),
      activity(11, 'turn.started', {}, other),
      agentMessage(12, 'c', other),
    ),
  ).toEqual(['A | turn.started turn.aborted', 'B | ', 'C | c turn.started'])
  // One that the computer takes up all the same is the newest there is.
  expect(
    groupsOf(
      userMessage(0, 'A'),
      activity(1, 'turn.started'),
      userMessage(2, 'B'),
      activity(3, 'turn.aborted'),
      agentMessage(4, 'b', other),
    ).at(-1),
  ).toBe('B | b')
})

// Unlike in the previous test, the messages are marked as queued, so the stop doesn't close them.
// Turns U, V and W answer B, C and D in this order, even though D was sent after the stop, and no
// group is marked as skipped.
test('a computer that goes on with what waited behind a stopped turn answers it in its order', () => {
  const waiting = { dispatchMode: 'queue', startsNewTurn: true } as const
  const happened = [
    userMessage(0, 'A'),
    activity(1, 'turn.started'),
    userMessage(2, 'B', waiting),
    userMessage(3, 'C', waiting),
    activity(4, 'turn.aborted'),
    userMessage(5, 'D', waiting),
    activity(6, 'turn.started', {}, other),
    agentMessage(7, 'b', other),
    agentMessage(9, 'c', { turnId: 'V' }),
    agentMessage(11, 'd', { turnId: 'W' }),
  ]
  expect(groupsOf(...happened)).toEqual([
    'A | turn.started turn.aborted',
    'B | b turn.started',
    'C | c',
    'D | d',
  ])
  expect(groupByTurn(sampleChat(happened)).some(({ skipped }) => skipped)).toBe(false)
})

// The task that the warning listed completes at second 60, and the reply two seconds later comes
// from a new turn. It gets a group without a user message, because B was closed by the stop at
// second 4.
test('what wakes an idle agent up is not answered under a message that a stop has left behind', () => {
  const tasks = [{ task_id: 'shell' }]
  const happened = [
    userMessage(0, 'A'),
    activity(1, 'turn.started'),
    activity(2, 'runtime.warning', { nativeEventType: 'background_tasks_changed', data: { tasks } }),
    userMessage(3, 'B'),
    activity(4, 'turn.aborted'),
    activity(60, 'task.completed', { taskId: 'shell', status: 'completed' }),
    agentMessage(62, 'The build is done', other),
  ]
  expect(groupsOf(...happened).slice(1)).toEqual(['B | ', '- | The build is done'])
})

// The error at second 1 counts as the answer to A. The activity "x", which has no turn either,
// appears in no group.
test('an error without a turn answers the message that has none', () => {
  expect(
    groupsOf(
      userMessage(0, 'A'),
      activity(1, 'runtime.error', {}, none),
      userMessage(2, 'B'),
      activity(3, 'turn.started'),
      activity(4, 'x', {}, none),
    ),
  ).toEqual(['A | runtime.error', 'B | turn.started'])
})

// The completion alone creates no new group and stays with the work of A. A group without a user
// message appears once turn U begins.
test('a background task that ends wakes the agent up, or nothing shows', () => {
  const tasks = [{ task_id: 'shell' }]
  const listed = activity(2, 'runtime.warning', {
    nativeEventType: 'background_tasks_changed',
    data: { tasks },
  })
  const completed = activity(60, 'task.completed', { taskId: 'shell' })
  const before = [userMessage(0, 'A'), activity(1, 'turn.started'), listed, completed]
  expect(groupsOf(...before)).toEqual(['A | turn.started runtime.warning task.completed'])
  expect(
    groupsOf(...before, activity(61, 'turn.started', {}, other), agentMessage(62, 'Done', other)),
  ).toEqual(['A | turn.started runtime.warning task.completed', '- | Done turn.started'])
})

// Nothing follows the completion at second 60 until B is sent at second 70. The turn of second 71
// then answers B and isn't taken for a woken agent.
test('a background task that ended in silence leaves the next answer to the next message', () => {
  const tasks = [{ task_id: 'shell' }]
  const listed = activity(2, 'runtime.warning', {
    nativeEventType: 'background_tasks_changed',
    data: { tasks },
  })
  expect(
    groupsOf(
      userMessage(0, 'A'),
      activity(1, 'turn.started'),
      listed,
      activity(60, 'task.completed', { taskId: 'shell' }),
      userMessage(70, 'B'),
      activity(71, 'turn.started', {}, other),
    ),
  ).toEqual(['A | turn.started runtime.warning task.completed', 'B | turn.started'])
})

// B is queued one second after the task completed, but the first reply still belongs to the woken
// agent. B gets the reply of turn V.
test('what is written before a woken agent has told of itself waits for an answer of its own', () => {
  const tasks = [{ task_id: 'shell' }]
  const waiting = { dispatchMode: 'queue', startsNewTurn: true } as const
  const rested = [
    userMessage(0, 'A'),
    activity(1, 'runtime.warning', { nativeEventType: 'background_tasks_changed', data: { tasks } }),
    activity(2, 'turn.completed'),
  ]
  const completed = activity(60, 'task.completed', { taskId: 'shell' })
  const answers = [agentMessage(65, 'The build is done', other), agentMessage(70, 'b', { turnId: 'V' })]
  expect(groupsOf(...rested, completed, userMessage(61, 'B', waiting), ...answers).slice(1)).toEqual([
    '- | The build is done',
    'B | b',
  ])
  // It answers a message that was there before, and a failed start is told there.
  const failed = activity(61, 'provider.turn.start.failed', {}, none)
  // Here B is older than the completion, so the failed start is shown under it. C then holds the
  // replies of both turns.
  expect(
    groupsOf(...rested, userMessage(59, 'B'), completed, failed, userMessage(64, 'C'), ...answers).slice(1),
  ).toEqual(['B | provider.turn.start.failed', 'C | The build is done b'])
})

// The progress of second 21 belongs to turn T, which completed at second 2. It must not make T
// look like the turn that D steers, so the reply of turn V goes to D and C stays empty.
test('a task of an earlier turn that goes on takes no message that steers another turn', () => {
  const task = { taskId: 't' }
  const happened = [
    userMessage(0, 'A'),
    activity(1, 'task.started', task),
    activity(2, 'turn.completed'),
    userMessage(10, 'B'),
    activity(11, 'turn.completed', {}, other),
    userMessage(20, 'C'),
    activity(21, 'task.progress', task),
    userMessage(22, 'D', { startsNewTurn: false }),
    agentMessage(23, 'cd', { turnId: 'V' }),
  ]
  expect(groupsOf(...happened).slice(2)).toEqual(['C | ', 'D | cd'])
})

// The ids of the call and the task lead back to the group where they started, even if the end is
// reported with another turn, as for the task at second 11. The call id "c" is used again at
// second 12, after its first call completed, so this is new work under C. The group of B notes
// second 4, when work of an earlier group was last reported during it.
test('work is told where it began, also when it ends after a message or turns later', () => {
  const call = { data: { toolCallId: 'c' } }
  const happened = [
    userMessage(0, 'A'),
    activity(1, 'tool.started', call),
    activity(2, 'task.started', { taskId: 't' }),
    userMessage(3, 'B', { startsNewTurn: false }),
    activity(4, 'tool.completed', call),
    userMessage(10, 'C'),
    activity(11, 'task.completed', { taskId: 't' }, other),
    activity(12, 'tool.started', call, other),
  ]
  expect(groupsOf(...happened)).toEqual([
    'A | tool.started task.started tool.completed task.completed',
    'B | ',
    'C | tool.started',
  ])
  // Or the turn that goes on would seem to stand still.
  expect(groupByTurn(sampleChat(happened)).map(({ earlierWorkReportedAt }) => earlierWorkReportedAt)).toEqual(
    [0, CHAT_START + 4000, 0],
  )
})

// Display code can compare groups by identity only if untouched ones stay the same object. An
// update must not change groups that were returned before either: the old second group still has
// one activity after the new one has two. In the last update, a late activity of turn T changes
// the first group but keeps its list of replies, while the reply and the tool call that are gone
// from the thread also disappear from the second group.
test('words and work at the end leave every other group the same object', () => {
  const first = [userMessage(0, 'A'), activity(1, 'turn.started'), agentMessage(2, 'a')]
  const second = [userMessage(10, 'B'), activity(11, 'turn.started', {}, other)]
  const grouping = new ThreadGrouping()
  const before = grouping.updateGroups(sampleChat([...first, ...second]))
  const after = grouping.updateGroups(
    sampleChat([...first, ...second, agentMessage(12, 'b', other), activity(13, 'tool.started', {}, other)]),
  )
  expect(after[0]).toBe(before[0])
  expect(after[1]?.activities).toHaveLength(2)
  expect(before[1]?.activities).toHaveLength(1)
  const late = grouping.updateGroups(sampleChat([...first, ...second, activity(5, 'tool.started')]))
  expect(late[1]).toEqual(before[1])
  expect(late[0]?.assistant).toBe(before[0]?.assistant)
})

/*
 * Checks how the messages, replies and activities of a chat are divided into groups, each with one
 * user message or none. The tests list events with their time in seconds, build a chat from them
 * with `sampleChat` and compare the resulting groups. Where just the contents matter, `groupsOf`
 * turns each group into a string that puts replies before activities, whatever their order in
 * time. Other tests read fields such as `skipped` and `turnId` directly. `MessageGrouper` gets a
 * growing chat through repeated updates, and its result has to agree with `groupByTurn`, which
 * sees the chat at once.
 */
import { expect, test } from 'vitest'
import { activity, agentMessage, CHAT_START, sampleChat, timeAt, userMessage } from '../testing/sampleChat'
import { groupByTurn, MessageGrouper } from './turnGrouping'

/** The content of each group, as "user message | replies and activities". */
const groupsOf = (...happened: Parameters<typeof sampleChat>[0]) =>
  groupByTurn(sampleChat(happened)).map(
    ({ user, assistant, activities }) =>
      `${user?.text ?? '-'} | ${[...assistant.map(reply => reply.text), ...activities.map(({ kind }) => kind)].join(' ')}`,
  )

/**
 * Events without an override belong to turn "T". This one moves an event to a second turn, and
 * `none` stands for events that were reported without any turn.
 */
const other = { turnId: 'U' }
const none = { turnId: null }

test('a message is answered by the next turn that starts', () => {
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

test('a turn without a message gets its own group', () => {
  const answered = [userMessage(0, 'A'), agentMessage(2, 'a'), activity(3, 'turn.completed')]
  // By now "A" has its reply and turn "T" has ended, so no message is waiting that turn "U" could
  // answer. Its group therefore shows "-" in place of a message.
  const compaction = [
    activity(3600, 'turn.started', {}, other),
    activity(3620, 'context-compaction', {}, other),
    activity(3621, 'turn.aborted', {}, other),
  ]
  expect(groupsOf(...answered, ...compaction)).toEqual([
    'A | a turn.completed',
    '- | turn.started context-compaction turn.aborted',
  ])
})

test('a message that comes too late to steer a turn is answered by the next turn', () => {
  // "B" is meant for turn "T", but that turn ends without another reply. The end of "T" still goes
  // to "B", because it comes after the steering message, so this group holds events of two turns.
  const steered = [userMessage(0, 'A'), agentMessage(1, 'a'), userMessage(2, 'B', { startsNewTurn: false })]
  expect(groupsOf(...steered, activity(3, 'turn.completed'), agentMessage(4, 'b', other))).toEqual([
    'A | a',
    'B | b turn.completed',
  ])
})

test('a turn answers its message even if the clock of the phone was ahead', () => {
  const answered = [userMessage(0, 'A'), agentMessage(2, 'a'), activity(3, 'turn.completed')]
  const started = activity(60, 'turn.started', {}, other)
  const reply = agentMessage(65, 'b', other)
  // The message is stamped 0.1 s after the turn that answers it. The start that was reported
  // before the message has to move into its group, instead of staying in a group without a
  // message.
  expect(groupsOf(...answered, started, userMessage(60.1, 'B'), reply)).toEqual([
    'A | a turn.completed',
    'B | b turn.started',
  ])
  // This message was sent while the agent compacted the conversation.
  const queued = userMessage(61, 'B', { dispatchMode: 'queue', startsNewTurn: true })
  // Here the message comes a full second after the start and is marked as queued, so turn "U"
  // keeps its own group and turn "V" answers. The slice leaves out the group of "A".
  expect(
    groupsOf(...answered, started, queued, reply, agentMessage(70, 'c', { turnId: 'V' })).slice(1),
  ).toEqual(['- | b turn.started', 'B | c'])
  // The computer may add the turn's id to the message later.
  expect(groupsOf(...answered, started, userMessage(60.1, 'B', other), reply)[1]).toBe('B | b turn.started')
})

test('a message that is written while a woken agent starts is answered by the next turn', () => {
  // The listed task is what tells this case from a clock that is ahead: its end at 60 s explains
  // why turn "U" started at 61 s without a message. "B" at 62 s then has to wait for turn "V".
  const tasks = [{ task_id: 'shell' }]
  expect(
    groupsOf(
      userMessage(0, 'A'),
      activity(1, 'runtime.warning', { nativeEventType: 'background_tasks_changed', data: { tasks } }),
      activity(2, 'turn.completed'),
      activity(60, 'task.completed', { taskId: 'shell' }),
      activity(61, 'turn.started', {}, other),
      userMessage(62, 'B'),
      agentMessage(65, 'The build is done', other),
      agentMessage(70, 'b', { turnId: 'V' }),
    ).slice(1),
  ).toEqual(['- | The build is done turn.started', 'B | b'])
})

test('a message is answered by the next turn, even if the computer gave it another id', () => {
  const happened = [userMessage(0, 'A', other), activity(1, 'turn.started'), agentMessage(2, 'a')]
  expect(groupsOf(...happened)).toEqual(['A | a turn.started'])
})

test('messages that two people write at once are answered in the order in which the computer received them', () => {
  const first = [userMessage(0, '-'), agentMessage(1, '-'), activity(2, 'turn.completed')]
  // The order in the list is the order of arrival, and the times contradict it on purpose: "A" at
  // 10.4 s comes before "B" at 10.1 s. Sorting by time would swap the two replies.
  const messages = [userMessage(10.4, 'A'), userMessage(10.1, 'B')]
  const replies = [
    activity(10.6, 'turn.started', {}, other),
    agentMessage(12, 'a', other),
    agentMessage(14, 'b', { turnId: 'V' }),
  ]
  const expected = ['- | - turn.completed', 'A | a turn.started', 'B | b']
  expect(groupsOf(...first, ...messages, ...replies)).toEqual(expected)
  const grouping = new MessageGrouper()
  const all = [...first, ...messages, ...replies]
  // Feeds each prefix of the chat to the same grouper, so it passes through every state in
  // between. Nothing that it remembers from an earlier state may change the final groups.
  for (let count = 1; count <= all.length; count++) grouping.updateGroups(sampleChat(all.slice(0, count)))
  expect(grouping.updateGroups(sampleChat(all))).toEqual(groupByTurn(sampleChat(all)))
})

test('after a message was lost on the computer, later replies still belong to their own messages', () => {
  const answers = [
    userMessage(900, 'B'),
    agentMessage(901, 'b'),
    activity(902, 'turn.completed'),
    userMessage(905, 'C'),
    agentMessage(906, 'c', other),
  ]
  // "A" waits 900 s without any sign of an answer, so the reply one second after "B" goes to "B".
  // Simply giving replies to the oldest waiting message would shift each one by a message.
  expect(groupsOf(userMessage(0, 'A'), ...answers)).toEqual(['A | ', 'B | b turn.completed', 'C | c'])
  const steered = sampleChat([
    userMessage(0, 'A'),
    userMessage(1, 'And', { startsNewTurn: false }),
    ...answers,
  ])
  // A message that steers the lost one is lost with it, so both count as surely skipped, while the
  // two answered messages don't.
  expect(groupByTurn(steered).map(({ skipped }) => skipped)).toEqual(['surely', 'surely', false, false])
})

test.each([
  ['a minute', 60],
  ['an hour', 3600],
])(
  'in a fork that ends with a message of the user, the next message gets its own reply after %s',
  (_, sentAt) => {
    const happened = [
      userMessage(0, 'A'),
      agentMessage(1, 'a'),
      activity(2, 'turn.completed'),
      userMessage(10, 'Copied'),
      userMessage(sentAt, 'B'),
      activity(sentAt + 1, 'turn.started', {}, other),
      agentMessage(sentAt + 2, 'b', other),
    ]
    // The thread is created at 30 s, so the events up to 10 s are older than the fork itself, and
    // "B" is the first message written in it.
    const fork = (count: number) => sampleChat(happened.slice(0, count), { createdAt: timeAt(30) })
    const grouping = new MessageGrouper()
    // Starts with four events, when "Copied" is the last one, and stops one short of the full
    // chat. The final update below then has to reach the same groups as a single pass. "Copied"
    // stays without a reply, yet isn't reported as skipped.
    for (let count = 4; count < happened.length; count++) grouping.updateGroups(fork(count))
    const groups = grouping.updateGroups(fork(happened.length))
    expect(groups.map(({ user, assistant, skipped }) => [user?.text, assistant[0]?.text, skipped])).toEqual([
      ['A', 'a', false],
      ['Copied', undefined, false],
      ['B', 'b', false],
    ])
    expect(groups).toEqual(groupByTurn(fork(happened.length)))
  },
)

test('replies of an agent that takes minutes to start belong to their own messages', () => {
  // The reply at 260 s comes after both messages but belongs to the first one. A wait this long
  // must not make "A" count as lost, unlike the 900 s in the test about a lost message.
  const happened = [
    userMessage(0, 'A'),
    userMessage(200, 'B'),
    agentMessage(260, 'a'),
    activity(261, 'turn.completed'),
  ]
  expect(groupsOf(...happened, agentMessage(300, 'b', other))).toEqual(['A | a turn.completed', 'B | b'])
  // The clock of the phone was behind, so the first message seems older than the thread.
  const late = sampleChat(happened, { createdAt: timeAt(2) })
  // With a creation time of 2 s, "A" at 0 s looks like a message that was copied into a fork. The
  // groups must be the same as without that creation time.
  expect(groupByTurn(late)).toEqual(groupByTurn(sampleChat(happened)))
})

test('a reply without a turn id answers its message', () => {
  // Without ids, the position after a message is all that links "a" and "b" to it. The third turn
  // has an id again, which must not disturb the earlier pairs.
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

test('everything after a message that steers the running turn belongs to that message', () => {
  const steering = userMessage(5, 'B', { startsNewTurn: false })
  const happened = [
    userMessage(0, 'A'),
    activity(1, 'turn.started'),
    steering,
    activity(6, 'tool.started'),
    agentMessage(7, 'b'),
  ]
  expect(groupsOf(...happened)).toEqual(['A | turn.started', 'B | b tool.started'])
  // One turn can span several groups, so a turn id doesn't identify a group.
  expect(groupByTurn(sampleChat(happened)).map(({ turnId }) => turnId)).toEqual(['T', 'T'])
})

test('a message can steer a turn that continues after its reported end', () => {
  // The reply at 2 s still carries the id of the turn that was reported as completed at 1 s, so
  // that report can't be taken as final. "B" steers this turn and gets its next reply, although
  // "Later" has been waiting longer.
  const happened = [
    userMessage(0, 'A'),
    activity(1, 'turn.completed'),
    agentMessage(2, 'a'),
    userMessage(3, 'Later'),
  ]
  const steered = [userMessage(4, 'B', { startsNewTurn: false }), agentMessage(5, 'b')]
  expect(groupsOf(...happened, ...steered)).toEqual(['A | a turn.completed', 'Later | ', 'B | b'])
})

test('a message that steers a turn before the turn has started is answered in that turn, and the next message separately', () => {
  // Both messages exist before the turn starts, so the whole turn, including its start, goes to
  // the last of them and "A" stays empty.
  const steered = [userMessage(10, 'A'), userMessage(11, 'B', { startsNewTurn: false })]
  const replies = [
    activity(12, 'turn.started', {}, other),
    agentMessage(13, 'ab', other),
    activity(14, 'turn.completed', {}, other),
  ]
  const later = [userMessage(20, 'C'), agentMessage(21, 'c', { turnId: 'V' })]
  // Runs once with an empty chat before the messages and once after a finished turn. Taking the
  // last three groups drops the group of that earlier turn.
  for (const earlier of [
    [],
    [userMessage(0, '-'), activity(1, 'turn.started'), activity(2, 'turn.completed')],
  ])
    expect(groupsOf(...earlier, ...steered, ...replies, ...later).slice(-3)).toEqual([
      'A | ',
      'B | ab turn.started turn.completed',
      'C | c',
    ])
  // An error without a turn id also uses up the pair of messages. If "A" and "B" still counted as
  // waiting, the reply of turn "V" could go to one of them instead of "C".
  expect(groupsOf(...steered, activity(12, 'runtime.error', {}, none), ...later)).toEqual([
    'A | ',
    'B | runtime.error',
    'C | c',
  ])
})

test('messages that were waiting during a stop stay unanswered, and later replies belong to their own messages', () => {
  // "B" was waiting when turn "T" was stopped, and "C" was written afterwards. Turn "U" must skip
  // "B", or each later reply would be one message behind.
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
  // Without a newer message, a reply after the stop answers the message that was waiting.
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

test('after a stop and a compaction, later replies still belong to their own messages', () => {
  // Both messages are marked as queued, but the compaction that follows the stop is not an answer
  // to either of them. It also must not delay "D", which gets the reply of turn "V".
  const waiting = { dispatchMode: 'queue', startsNewTurn: true } as const
  const happened = [
    userMessage(0, 'A'),
    activity(1, 'turn.started'),
    userMessage(2, 'B', waiting),
    userMessage(3, 'C', waiting),
    activity(4, 'turn.aborted'),
    activity(60, 'context-compaction', {}, other),
    activity(61, 'turn.completed', {}, other),
    userMessage(70, 'D'),
    agentMessage(71, 'd', { turnId: 'V' }),
  ]
  expect(groupsOf(...happened).slice(2)).toEqual(['C | ', 'D | d'])
  expect(groupByTurn(sampleChat(happened))[2]?.skipped).toBe('surely')
})

test('if the computer continues with the queued messages after a stop, it answers them in order', () => {
  const waiting = { dispatchMode: 'queue', startsNewTurn: true } as const
  // Begins like the test before, but real turns follow the stop. Turns "U", "V" and "W" answer
  // "B", "C" and "D" in that order, so even "D", which was sent after the stop, must not pull the
  // first reply to itself.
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
  // Once the replies are there, no message may still be marked as skipped because of the stop.
  expect(groupByTurn(sampleChat(happened)).some(({ skipped }) => skipped)).toBe(false)
})

test("a woken agent doesn't answer a message that was skipped by a stop", () => {
  const tasks = [{ task_id: 'shell' }]
  // "B" isn't marked as queued here, and the task completes 56 s after the stop. The reply of turn
  // "U" is therefore the report of the woken agent and gets a group without a message.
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

test.each([
  [5, 'failed'],
  [5, 'completed'],
  [60, 'killed'],
])(
  'a task that ends because of a stop, after %d s as "%s", leaves the queued message waiting',
  (at, status) => {
    const tasks = [{ task_id: 'shell' }]
    // Differs from the test before in two ways: "B" is marked as queued, and the end of the task
    // is put down to the stop. It either comes one second after the stop or has the status
    // "killed", so it doesn't count as waking the agent.
    const happened = [
      userMessage(0, 'A'),
      activity(1, 'runtime.warning', { nativeEventType: 'background_tasks_changed', data: { tasks } }),
      userMessage(3, 'B', { dispatchMode: 'queue', startsNewTurn: true }),
      activity(4, 'turn.aborted'),
      activity(at, 'task.completed', { taskId: 'shell', status }),
      agentMessage(62, 'b', other),
    ]
    expect(groupsOf(...happened).slice(1)).toEqual(['B | b'])
    // Leaves out the reply. Until it arrives, it's open whether the computer will continue with
    // the queue, so "B" is skipped "perhaps" and not "surely".
    expect(groupByTurn(sampleChat(happened.slice(0, -1)))[1]?.skipped).toBe('perhaps')
  },
)

test('an error without a turn id belongs to the unanswered message', () => {
  // The activity "x" has no turn id either, but it's missing from the expected groups. Having no
  // id is thus not enough to be shown with a message, as the error is.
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

test('a background task that ends gets a group only if it wakes the agent', () => {
  const tasks = [{ task_id: 'shell' }]
  const listed = activity(2, 'runtime.warning', {
    nativeEventType: 'background_tasks_changed',
    data: { tasks },
  })
  const completed = activity(60, 'task.completed', { taskId: 'shell' })
  const before = [userMessage(0, 'A'), activity(1, 'turn.started'), listed, completed]
  // At this point, the end of the task is the last event and stays with the turn that listed the
  // task. The group without a message appears when turn "U" starts, one second later in the next
  // check.
  expect(groupsOf(...before)).toEqual(['A | turn.started runtime.warning task.completed'])
  expect(
    groupsOf(...before, activity(61, 'turn.started', {}, other), agentMessage(62, 'Done', other)),
  ).toEqual(['A | turn.started runtime.warning task.completed', '- | Done turn.started'])
})

test('if a background task ends without waking the agent, the next reply belongs to the next message', () => {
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

test('a message written before a woken agent reports anything gets its own reply', () => {
  const tasks = [{ task_id: 'shell' }]
  const waiting = { dispatchMode: 'queue', startsNewTurn: true } as const
  const rested = [
    userMessage(0, 'A'),
    activity(1, 'runtime.warning', { nativeEventType: 'background_tasks_changed', data: { tasks } }),
    activity(2, 'turn.completed'),
  ]
  const completed = activity(60, 'task.completed', { taskId: 'shell' })
  const answers = [agentMessage(65, 'The build is done', other), agentMessage(70, 'b', { turnId: 'V' })]
  // "B" is queued one second after the task ended, when the woken agent hasn't reported anything
  // yet. The first reply still belongs to the agent's own turn, and "B" gets the second.
  expect(groupsOf(...rested, completed, userMessage(61, 'B', waiting), ...answers).slice(1)).toEqual([
    '- | The build is done',
    'B | b',
  ])
  // This message was written before the task ended, so the next turn answers it. A failed start is shown there, too.
  const failed = activity(61, 'provider.turn.start.failed', {}, none)
  // "B" at 59 s precedes the end of the task, so the failed start is its outcome, and it no longer
  // waits for a reply. Both later replies then go to "C", the newest message.
  expect(
    groupsOf(...rested, userMessage(59, 'B'), completed, failed, userMessage(64, 'C'), ...answers).slice(1),
  ).toEqual(['B | provider.turn.start.failed', 'C | The build is done b'])
})

test("a message that steers a turn isn't assigned to an earlier turn whose task is still running", () => {
  const task = { taskId: 't' }
  // Turn "T" has ended, but its task still reports progress at 21 s, right before "D" steers. That
  // report must not make "T" look like the running turn: "D" belongs with "C", and the reply of
  // turn "V" goes to "D".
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

test('work is shown where it started, even if it ends after another message or several turns later', () => {
  const call = { data: { toolCallId: 'c' } }
  // The call id "c" occurs in two turns. Its completion at 4 s joins the start in "A", but its use
  // in turn "U" is a new call and is shown with "C". A task is followed across turns instead: the
  // end of "t" goes back to "A", although it carries the id of turn "U".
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
  // Otherwise, the running turn would seem to make no progress.
  expect(groupByTurn(sampleChat(happened)).map(({ earlierWorkReportedAt }) => earlierWorkReportedAt)).toEqual(
    [0, CHAT_START + 4000, 0],
  )
})

test('replies and activities at the end leave all other groups the same objects', () => {
  const first = [userMessage(0, 'A'), activity(1, 'turn.started'), agentMessage(2, 'a')]
  const second = [userMessage(10, 'B'), activity(11, 'turn.started', {}, other)]
  const grouping = new MessageGrouper()
  const before = grouping.updateGroups(sampleChat([...first, ...second]))
  const after = grouping.updateGroups(
    sampleChat([...first, ...second, agentMessage(12, 'b', other), activity(13, 'tool.started', {}, other)]),
  )
  // Compares identity, not content: a group that gained nothing has to be the same object as
  // before.
  expect(after[0]).toBe(before[0])
  expect(after[1]?.activities).toHaveLength(2)
  // The earlier result must not change afterwards. The grown group is a new object, and the old
  // one still has its single activity.
  expect(before[1]?.activities).toHaveLength(1)
  // The late activity belongs to the first turn although it's the last event in the list. The
  // second group then just has to be equal, while the first one has to keep its list of replies as
  // the same object, because only its activities changed.
  const late = grouping.updateGroups(sampleChat([...first, ...second, activity(5, 'tool.started')]))
  expect(late[1]).toEqual(before[1])
  expect(late[0]?.assistant).toBe(before[0]?.assistant)
})

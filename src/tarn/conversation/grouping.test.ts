/*
 * Checks how a chat is sorted into groups, mostly by comparing one line of text per group, with
 * replies listed before work whatever their times. Sample events are placed in seconds after START
 * and belong to turn 'T' unless they name another. Most cases group a whole chat at once through
 * groupByTurn. Others feed one ThreadGrouping a growing chat, since it keeps state between updates
 * and must end up with the same groups. Where the text can't show the difference, passedOver,
 * heardAt, turnId or the identity of the objects is compared.
 */
import { expect, test } from 'vitest'
import { chat, did, START, said, user } from '../testing/sampleChat'
import { groupByTurn, ThreadGrouping } from './grouping'

/** What each group holds, as "user | replies and work". */
const groupsOf = (...happened: Parameters<typeof chat>[0]) =>
  groupByTurn(chat(happened)).map(
    ({ user, assistant, activities }) =>
      `${user?.text ?? '-'} | ${[...assistant.map(reply => reply.text), ...activities.map(({ kind }) => kind)].join(' ')}`,
  )

/**
 * A turn id that no group knows yet claims the oldest open group, so a switch from 'T' to 'U' is
 * what moves an answer on to the next message.
 */
const other = { turnId: 'U' }
const none = { turnId: null }

test('a message is answered by the next turn that begins', () => {
  expect(
    groupsOf(
      user(0, 'A'),
      did(1, 'turn.started'),
      said(2, 'a'),
      user(10, 'B'),
      did(11, 'turn.started', {}, other),
    ),
  ).toEqual(['A | a turn.started', 'B | turn.started'])
})

test('what two people write at once is answered in the order in which the computer has it', () => {
  const first = [user(0, '-'), said(1, '-'), did(2, 'turn.completed')]
  // B is listed second but dated 0.3 seconds earlier. That is within the 5 seconds that clocks may
  // differ, so B is moved to 10.4, and the stable sort leaves A in front.
  const written = [user(10.4, 'A'), user(10.1, 'B')]
  const answered = [
    did(10.6, 'turn.started', {}, other),
    said(12, 'a', other),
    said(14, 'b', { turnId: 'V' }),
  ]
  const expected = ['- | - turn.completed', 'A | a turn.started', 'B | b']
  expect(groupsOf(...first, ...written, ...answered)).toEqual(expected)
  const grouping = new ThreadGrouping()
  const all = [...first, ...written, ...answered]
  // Growth alone can't take in B: its own date, 10.1, lies before the last entry at 10.4, so that
  // update groups everything anew. The result must not depend on which way was taken.
  for (let told = 1; told <= all.length; told++) grouping.update(chat(all.slice(0, told)))
  expect(grouping.update(chat(all))).toEqual(groupByTurn(chat(all)))
})

test('a message that was lost on the computer leaves each later answer to its own message', () => {
  // 900 seconds of quiet exceed the 600 that an agent may take to start, and no turn runs. So B's
  // arrival closes A, and 'T' finds B as the first open group.
  const answers = [
    user(900, 'B'),
    said(901, 'b'),
    did(902, 'turn.completed'),
    user(905, 'C'),
    said(906, 'c', other),
  ]
  expect(groupsOf(user(0, 'A'), ...answers)).toEqual(['A | ', 'B | b turn.completed', 'C | c'])
  // "And" steers a turn that never began, so it is joined to A and given up together with it.
  const steered = chat([user(0, 'A'), user(1, 'And', { startsNewTurn: false }), ...answers])
  expect(groupByTurn(steered).map(({ passedOver }) => passedOver)).toEqual(['surely', 'surely', false, false])
})

test('an agent that takes minutes to begin answers each message under itself', () => {
  // Here the quiet lasts only 200 seconds, so A stays open and is claimed before B.
  const happened = [user(0, 'A'), user(200, 'B'), said(260, 'a'), did(261, 'turn.completed')]
  expect(groupsOf(...happened, said(300, 'b', other))).toEqual(['A | a turn.completed', 'B | b'])
})

test('a message whose answer names no turn is answered all the same', () => {
  // A reply without a turn goes to the newest group and closes it. Were A and B still open, 'T'
  // would claim A instead of C.
  expect(
    groupsOf(
      user(0, 'A'),
      said(1, 'a', none),
      user(2, 'B'),
      said(3, 'b', none),
      user(10, 'C'),
      did(11, 'turn.started'),
      said(12, 'c'),
    ),
  ).toEqual(['A | a', 'B | b', 'C | c turn.started'])
})

test('a message that steers the running turn takes over what follows', () => {
  const steering = user(5, 'B', { startsNewTurn: false })
  const happened = [user(0, 'A'), did(1, 'turn.started'), steering, did(6, 'tool.started'), said(7, 'b')]
  expect(groupsOf(...happened)).toEqual(['A | turn.started', 'B | b tool.started'])
  // Steering points the turn at the newer group, while the earlier one keeps its id. Two groups
  // can therefore share a turnId.
  expect(groupByTurn(chat(happened)).map(({ turnId }) => turnId)).toEqual(['T', 'T'])
})

test('a message that steers a turn which goes on after an answer has ended takes over, too', () => {
  // The reply at 2 comes after the turn's end and so marks 'T' as running again. Otherwise B would
  // be joined to "Later", which waits for a turn of its own.
  const happened = [user(0, 'A'), did(1, 'turn.completed'), said(2, 'a'), user(3, 'Later')]
  const steered = [user(4, 'B', { startsNewTurn: false }), said(5, 'b')]
  expect(groupsOf(...happened, ...steered)).toEqual(['A | a turn.completed', 'Later | ', 'B | b'])
})

test('a message that steers a turn which has yet to begin is answered with it, and the next one by itself', () => {
  const steered = [user(10, 'A'), user(11, 'B', { startsNewTurn: false })]
  const answered = [
    did(12, 'turn.started', {}, other),
    said(13, 'ab', other),
    did(14, 'turn.completed', {}, other),
  ]
  const later = [user(20, 'C'), said(21, 'c', { turnId: 'V' })]
  // Nothing runs in either case: the current and the ended turn are both null without the earlier
  // chat, and both 'T' after it.
  for (const earlier of [[], [user(0, '-'), did(1, 'turn.started'), did(2, 'turn.completed')]])
    expect(groupsOf(...earlier, ...steered, ...answered, ...later).slice(-3)).toEqual([
      'A | ',
      'B | ab turn.started turn.completed',
      'C | c',
    ])
  // The error takes A off the open groups but is shown under B, the last message joined to A. C is
  // then free for 'V'.
  expect(groupsOf(...steered, did(12, 'runtime.error', {}, none), ...later)).toEqual([
    'A | ',
    'B | runtime.error',
    'C | c',
  ])
})

test('a stop closes what nobody had taken up: each answer stands under its own question', () => {
  // The stop marks B "perhaps". C has no dispatchMode, so it settles that as "surely" and takes B
  // out of the queue before 'U' looks for a group.
  expect(
    groupsOf(
      user(0, 'A'),
      did(1, 'turn.started'),
      user(2, 'B'),
      did(3, 'turn.aborted'),
      user(10, 'C'),
      did(11, 'turn.started', {}, other),
      said(12, 'c', other),
    ),
  ).toEqual(['A | turn.started turn.aborted', 'B | ', 'C | c turn.started'])
  // One that the computer takes up all the same is the newest there is.
  expect(
    groupsOf(
      user(0, 'A'),
      did(1, 'turn.started'),
      user(2, 'B'),
      did(3, 'turn.aborted'),
      said(4, 'b', other),
    ).at(-1),
  ).toBe('B | b')
})

test('a computer that goes on with what waited behind a stopped turn answers it in its order', () => {
  // With a dispatchMode, D doesn't close what waits. B is still first when 'U' begins, which
  // clears the mark from all that are open.
  const waiting = { dispatchMode: 'queue', startsNewTurn: true } as const
  const happened = [
    user(0, 'A'),
    did(1, 'turn.started'),
    user(2, 'B', waiting),
    user(3, 'C', waiting),
    did(4, 'turn.aborted'),
    user(5, 'D', waiting),
    did(6, 'turn.started', {}, other),
    said(7, 'b', other),
    said(9, 'c', { turnId: 'V' }),
    said(11, 'd', { turnId: 'W' }),
  ]
  expect(groupsOf(...happened)).toEqual([
    'A | turn.started turn.aborted',
    'B | b turn.started',
    'C | c',
    'D | d',
  ])
  expect(groupByTurn(chat(happened)).some(({ passedOver }) => passedOver)).toBe(false)
})

test('what wakes an idle agent up is not answered under a message that a stop has left behind', () => {
  const tasks = [{ task_id: 'shell' }]
  // The completion at 60 opens a group for the wake-up and gives up B, so 'U' finds only the
  // wake-up open.
  const happened = [
    user(0, 'A'),
    did(1, 'turn.started'),
    did(2, 'runtime.warning', { nativeEventType: 'background_tasks_changed', data: { tasks } }),
    user(3, 'B'),
    did(4, 'turn.aborted'),
    did(60, 'task.completed', { taskId: 'shell', status: 'completed' }),
    said(62, 'The build is done', other),
  ]
  expect(groupsOf(...happened).slice(1)).toEqual(['B | ', '- | The build is done'])
})

test('an error without a turn answers the message that has none', () => {
  // The error closes A, which leaves B for 'T'. The last activity has neither a turn nor an error
  // kind and is dropped.
  expect(
    groupsOf(
      user(0, 'A'),
      did(1, 'runtime.error', {}, none),
      user(2, 'B'),
      did(3, 'turn.started'),
      did(4, 'x', {}, none),
    ),
  ).toEqual(['A | runtime.error', 'B | turn.started'])
})

test('a background task that ends wakes the agent up, or nothing shows', () => {
  const tasks = [{ task_id: 'shell' }]
  const listed = did(2, 'runtime.warning', { nativeEventType: 'background_tasks_changed', data: { tasks } })
  const completed = did(60, 'task.completed', { taskId: 'shell' })
  const before = [user(0, 'A'), did(1, 'turn.started'), listed, completed]
  // The group of the wake-up exists already but stays hidden until a reply or work is put into it.
  expect(groupsOf(...before)).toEqual(['A | turn.started runtime.warning task.completed'])
  expect(groupsOf(...before, did(61, 'turn.started', {}, other), said(62, 'Done', other))).toEqual([
    'A | turn.started runtime.warning task.completed',
    '- | Done turn.started',
  ])
})

test('a background task that ended in silence leaves the next answer to the next message', () => {
  const tasks = [{ task_id: 'shell' }]
  const listed = did(2, 'runtime.warning', { nativeEventType: 'background_tasks_changed', data: { tasks } })
  // B is written without a dispatchMode, which discards the empty wake-up before 'U' could claim
  // it.
  expect(
    groupsOf(
      user(0, 'A'),
      did(1, 'turn.started'),
      listed,
      did(60, 'task.completed', { taskId: 'shell' }),
      user(70, 'B'),
      did(71, 'turn.started', {}, other),
    ),
  ).toEqual(['A | turn.started runtime.warning task.completed', 'B | turn.started'])
})

test('what is written before a woken agent has told of itself waits for an answer of its own', () => {
  const tasks = [{ task_id: 'shell' }]
  const waiting = { dispatchMode: 'queue', startsNewTurn: true } as const
  const rested = [
    user(0, 'A'),
    did(1, 'runtime.warning', { nativeEventType: 'background_tasks_changed', data: { tasks } }),
    did(2, 'turn.completed'),
  ]
  const completed = did(60, 'task.completed', { taskId: 'shell' })
  const answers = [said(65, 'The build is done', other), said(70, 'b', { turnId: 'V' })]
  // A queued message keeps the wake-up open if it is first in line and no turn runs. 'U' takes the
  // wake-up and 'V' takes B.
  expect(groupsOf(...rested, completed, user(61, 'B', waiting), ...answers).slice(1)).toEqual([
    '- | The build is done',
    'B | b',
  ])
  // It answers a message that was there before, and a failed start is told there.
  const failed = did(61, 'provider.turn.start.failed', {}, none)
  // The failure discards the wake-up and closes B. C is claimed by 'U', and as nothing is open for
  // 'V', its reply falls to the newest group, C again.
  expect(groupsOf(...rested, user(59, 'B'), completed, failed, user(64, 'C'), ...answers).slice(1)).toEqual([
    'B | provider.turn.start.failed',
    'C | The build is done b',
  ])
})

test('a task of an earlier turn that goes on takes no message that steers another turn', () => {
  const task = { taskId: 't' }
  // The progress at 21 names 'T' but belongs to work begun under A, so the current turn stays 'U',
  // which has ended. D is thus joined to C instead of being bound to 'T'.
  const happened = [
    user(0, 'A'),
    did(1, 'task.started', task),
    did(2, 'turn.completed'),
    user(10, 'B'),
    did(11, 'turn.completed', {}, other),
    user(20, 'C'),
    did(21, 'task.progress', task),
    user(22, 'D', { startsNewTurn: false }),
    said(23, 'cd', { turnId: 'V' }),
  ]
  expect(groupsOf(...happened).slice(2)).toEqual(['C | ', 'D | cd'])
})

test('work is told where it began, also when it ends after a message or turns later', () => {
  const call = { data: { toolCallId: 'c' } }
  const happened = [
    user(0, 'A'),
    did(1, 'tool.started', call),
    did(2, 'task.started', { taskId: 't' }),
    user(3, 'B', { startsNewTurn: false }),
    did(4, 'tool.completed', call),
    user(10, 'C'),
    did(11, 'task.completed', { taskId: 't' }, other),
    did(12, 'tool.started', call, other),
  ]
  // The second call 'c' is not taken for the first, because a call is remembered along with its
  // turn.
  expect(groupsOf(...happened)).toEqual([
    'A | tool.started task.started tool.completed task.completed',
    'B | ',
    'C | tool.started',
  ])
  // Or the turn that goes on would seem to stand still.
  expect(groupByTurn(chat(happened)).map(({ heardAt }) => heardAt)).toEqual([0, START + 4000, 0])
})

test('words and work at the end leave every other group the same object', () => {
  const first = [user(0, 'A'), did(1, 'turn.started'), said(2, 'a')]
  // The events are made once and reused in each chat below, as unchanged groups are recognised by
  // the identity of what they hold.
  const second = [user(10, 'B'), did(11, 'turn.started', {}, other)]
  const grouping = new ThreadGrouping()
  const before = grouping.update(chat([...first, ...second]))
  const after = grouping.update(
    chat([...first, ...second, said(12, 'b', other), did(13, 'tool.started', {}, other)]),
  )
  expect(after[0]).toBe(before[0])
  expect(after[1]?.activities).toHaveLength(2)
  // Groups that were handed out are copied before they grow, so the earlier result still holds one
  // activity.
  expect(before[1]?.activities).toHaveLength(1)
  // This chat has lost the reply at 12, which forces a full regrouping. The first group gains work
  // and becomes a new object, yet its untouched list of replies is carried over.
  const late = grouping.update(chat([...first, ...second, did(5, 'tool.started')]))
  expect(late[1]).toEqual(before[1])
  expect(late[0]?.assistant).toBe(before[0]?.assistant)
})

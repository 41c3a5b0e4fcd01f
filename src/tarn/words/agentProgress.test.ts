/*
 * Checks how an agent's raw to-do payload becomes a list of tasks, and how that list becomes the
 * step, count and percent on display. The parser is tested with malformed payloads, and the plan
 * with short lists of statuses. The last check fills one of the texts with such step numbers.
 */
import { expect, test } from 'vitest'
import {
  parseTaskListTasks,
  resolveTodoPlanPresentation,
  type TaskListTask,
  turnWorkMessage,
} from './agentProgress'

const plan = (...statuses: TaskListTask['status'][]) =>
  resolveTodoPlanPresentation(statuses.map(status => ({ task: 'x', status })))

test('reads a to-do list and skips malformed items', () => {
  // An unknown status such as 'done' becomes 'pending', and an empty task text is kept. Only items
  // without a string `task` are dropped.
  expect(
    parseTaskListTasks({ tasks: [{ task: 'a', status: 'done' }, null, { task: 7 }, { task: '' }] }),
  ).toEqual([
    { task: 'a', status: 'pending' },
    { task: '', status: 'pending' },
  ])
  // An empty list is a valid result, unlike a filled list in which no item is a task, which gives
  // null.
  expect(parseTaskListTasks({ tasks: [] })).toEqual([])
  for (const payload of [null, 'tasks', {}, { tasks: {} }, { tasks: [{ title: 'a' }] }])
    expect(parseTaskListTasks(payload)).toBeNull()
})

test('the plan shows the step in progress, else the next one, else the last', () => {
  expect(plan()).toBeNull()
  expect(plan('completed', 'inProgress', 'pending')).toEqual({
    currentStepIndex: 1,
    stepNumber: 2,
    stepCount: 3,
    completedCount: 1,
    percent: expect.closeTo(100 / 3),
    isComplete: false,
  })
  // The step in progress wins over an earlier pending one: index 2 gives step 3.
  expect(plan('completed', 'pending', 'inProgress')?.stepNumber).toBe(3)
  expect(plan('pending', 'pending')).toMatchObject({ stepNumber: 1, percent: 0 })
  expect(plan('completed', 'completed')).toMatchObject({ stepNumber: 2, percent: 100, isComplete: true })
  expect(turnWorkMessage('zh', 'chat.todoPlan.pillProgress', { stepNumber: 2, stepCount: 3 })).toBe(
    '第 2 / 3 步',
  )
})

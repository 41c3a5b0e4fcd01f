/*
 * Tests the texts shown for scheduled tasks, their runs and their costs, and the order and details
 * of to-dos. Times are passed in as fixed values where a text depends on the current time, and
 * most schedule cases pass the local time zone, so the expected texts don't depend on the clock or
 * zone of the computer.
 */
import type { AutomationRun, AutomationTask, TaskSchedule } from '@tarn/shared/automations/task'
import { expect, test } from 'vitest'
import { groupTodos } from '../live/todos'
import {
  formatAutomationUsageCost,
  nextRunWords,
  runSummary,
  runTone,
  scheduleWords,
  taskDetail,
} from './formatScheduledTasks'
import { todoDetail } from './todoDetailLabels'

// The interval cases pin the choice of unit. Days need more than one whole day, so 86,400 seconds
// stays "24 hours", while 90,000 seconds is 25 whole hours. 5400 seconds isn't a whole number of
// hours and falls through to 90 minutes. Weekday 9 is outside the table and falls back to Sunday.
test.each<[TaskSchedule, string]>([
  [{ type: 'interval', everySeconds: 3600 }, 'Every hour'],
  [{ type: 'interval', everySeconds: 86_400 }, 'Every 24 hours'],
  [{ type: 'interval', everySeconds: 172_800 }, 'Every 2 days'],
  [{ type: 'interval', everySeconds: 90_000 }, 'Every 25 hours'],
  [{ type: 'interval', everySeconds: 5400 }, 'Every 90 min'],
  [{ type: 'interval', everySeconds: 45 }, 'Every 45 sec'],
  [{ type: 'daily', timeOfDay: '09:00', timezone: 'UTC' }, 'Daily at 09:00'],
  [{ type: 'daily', timeOfDay: '09:00', timezone: 'Asia/Tokyo' }, 'Daily at 09:00 (Asia/Tokyo)'],
  [{ type: 'weekly', dayOfWeek: 9, timeOfDay: '09:00' }, 'Every Sunday at 09:00'],
  [{ type: 'cron', expression: '0 9 * * 1-5', timezone: 'UTC' }, 'Weekdays · 09:00'],
  [{ type: 'cron', expression: 'at dawn', timezone: 'Asia/Tokyo' }, 'Custom (at dawn) (Asia/Tokyo)'],
  [{ type: 'once', runAt: 'some day' }, 'Once, some day'],
  [{ type: 'of a newer kind' }, ''],
])('describes %o as "%s"', (schedule, text) => {
  expect(scheduleWords(schedule, 'UTC')).toBe(text)
})

// Comparing the zone names as plain strings would add a needless "(Asia/Calcutta)" here.
test('the old and the new name of a time zone are the same zone', () => {
  const daily = { type: 'daily', timeOfDay: '09:00', timezone: 'Asia/Calcutta' }
  expect(scheduleWords(daily, 'Asia/Kolkata')).toBe('Daily at 09:00')
})

test('a time of day without a time zone is in UTC, and intervals have none', () => {
  expect(scheduleWords({ type: 'daily', timeOfDay: '07:00' }, 'Asia/Tokyo')).toBe('Daily at 07:00 (UTC)')
  expect(scheduleWords({ type: 'cron', expression: '0 7 * * *' }, 'UTC')).toBe('Every day · 07:00')
  expect(scheduleWords({ type: 'interval', everySeconds: 3600 }, 'Asia/Tokyo')).toBe('Every hour')
})

test('shows how far ahead the next run is', () => {
  // Each unit is rounded from the one before it: 89 seconds is 1.48 minutes, so 1 min, while 3570
  // seconds is 59.5 minutes, which rounds to 60 and so moves on to "in 1 h". 26 hours round to 1
  // day. A time that has already passed counts as less than a minute away.
  const ahead = (seconds: number) => nextRunWords(new Date(1e12 + seconds * 1000).toISOString(), 1e12)
  expect([-5, 59, 89, 3570, 26 * 3600, 72 * 3600].map(ahead)).toEqual([
    'any moment',
    'any moment',
    'in 1 min',
    'in 1 h',
    'in 1 d',
    'in 3 d',
  ])
  expect(nextRunWords('soon', 0)).toBeNull()
})

test('shows the status of a task and the result of a run', () => {
  const task = { schedule: { type: 'manual' }, enabled: true } as AutomationTask
  // Without a next run, an enabled one-time task counts as done, whereas the manual task above
  // shows no status at all.
  const once = { ...task, schedule: { type: 'once', runAt: 'x' } }
  expect([
    taskDetail(task, 0),
    taskDetail({ ...task, enabled: false }, 0),
    taskDetail({ ...once, proposalState: 'pending' }, 0),
    taskDetail(once, 0),
  ]).toEqual(['Manual only', 'Manual only · Paused', 'Once, x · Suggested', 'Once, x · Done'])
  // A paused Tarnbot is mentioned only for a task that has a next run, which is why this task gets
  // one. An archived Tarnbot is mentioned even for the manual task.
  const daily = { ...task, schedule: { type: 'interval', everySeconds: 60 }, nextRunAt: '2026-01-01' }
  const ada = { name: 'Ada', inactiveReason: 'paused' } as const
  expect(taskDetail(daily, 0, ada)).toBe('Every minute · Ada is paused')
  expect(taskDetail(daily, 0, { ...ada, inactiveReason: 'archived' })).toBe('Every minute · Ada is archived')
  expect(taskDetail(task, 0, ada)).toBe('Manual only')
  expect(taskDetail(task, 0, { ...ada, inactiveReason: 'archived' })).toBe('Manual only · Ada is archived')

  // This summary starts with the prefix that marks it as empty, so the status label replaces it.
  const run = { status: 'succeeded', result: { summary: 'Automation run finished' } } as AutomationRun
  expect(runSummary(run)).toBe('Succeeded')
  expect(runSummary({ ...run, status: 'failed', error: 'No wind' })).toBe('No wind')
  expect(runTone({ ...run, result: { outcome: 'needs-attention' } })).toBe('caution')
  expect(runTone({ ...run, status: 'of a newer kind' })).toBe('muted')
  const cost = (costUsd: number, costEstimated = false) =>
    formatAutomationUsageCost({ costUsd, costEstimated })
  // Zero isn't above 0, so it is written as an exact amount and not as less than a cent.
  expect([cost(0), cost(0.004), cost(1.5, true)]).toEqual(['$0.00', '<$0.01', '≈$1.50'])
})

test('sorts to-dos by priority and due date', () => {
  const todo = (title: string, priority: string, dueDate?: string, createdAt = '2026-05-01') => ({
    id: title,
    title,
    priority,
    dueDate,
    createdAt,
  })
  const done = { ...todo('done', 'high', '2026-05-01'), completedAt: '2026-05-02' }
  const todos = [
    todo('odd', 'whenever'),
    done,
    todo('new', 'none', undefined, '2026-05-02'),
    todo('high', 'high', '2026-05-12'),
    todo('urgent', 'urgent'),
    todo('due', 'none', '2026-05-13'),
  ]
  // "due" and "new" have the same priority, and the one with a due date comes first. The completed
  // to-do isn't among the open ones.
  expect(groupTodos(todos).open.map(({ id }) => id)).toEqual(['urgent', 'high', 'due', 'new', 'odd'])
  // Months count from 0, so this is noon on May 12 in local time.
  const now = new Date(2026, 4, 12, 12).getTime()
  const detail = (dueDate: string) => todoDetail(todo('a', 'low', dueDate), () => undefined, now)
  expect(detail('2026-05-13')).toEqual({ text: 'Low priority · Due Tomorrow', late: false })
  expect(detail('2026-05-11')).toEqual({ text: 'Low priority · Due May 11', late: true })
  // It was due on May 1, but a completed to-do is never late.
  expect(todoDetail(done, () => undefined, now).late).toBe(false)
})

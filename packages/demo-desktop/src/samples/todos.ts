// The sample to-do list of a new desktop.
import type { Todo } from '@tarn/shared/automations/todo'

/**
 * Returns a fixed list of tasks whose times move with the given now. Creation and completion are
 * exact moments, counted back in hours, while due dates are plain calendar days, counted forward,
 * so that a negative number is overdue.
 */
const HOUR = 60 * 60_000

export function createSampleTodos(now: number): Todo[] {
  const at = (hours: number) => new Date(now - hours * HOUR).toISOString()
  // Uses the local parts of the date, so day(0) is today on the user's own calendar; toISOString
  // would give the UTC day. Months count from 0, hence the + 1: 5 March ends in "-03-05".
  const day = (days: number) => {
    const date = new Date(now + days * 24 * HOUR)
    const two = (part: number) => String(part).padStart(2, '0')
    return `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`
  }
  return [
    {
      id: 'todo-lens',
      title: 'Order the new lens before the autumn storms',
      priority: 'urgent',
      dueDate: day(-1),
      projectId: 'project-lighthouse',
      createdAt: at(50),
    },
    {
      id: 'todo-horn',
      title: 'Find out why the fog horn stays silent',
      priority: 'high',
      dueDate: day(0),
      projectId: 'project-lighthouse',
      threadId: 'thread-failed',
      createdAt: at(7),
    },
    {
      id: 'todo-ferry',
      title: 'Answer the ferry company',
      priority: 'medium',
      dueDate: day(1),
      createdAt: at(20),
    },
    {
      id: 'todo-logs',
      title: 'Bind the logs of 1911',
      priority: 'low',
      projectId: 'project-logbook',
      createdAt: at(90),
    },
    { id: 'todo-hinges', title: 'Oil the hinges', priority: 'none', createdAt: at(3) },
    {
      id: 'todo-paint',
      title: 'Choose a colour for the tower',
      priority: 'medium',
      dueDate: day(-4),
      completedAt: at(30),
      createdAt: at(200),
    },
    { id: 'todo-oil', title: 'Buy lamp oil', priority: 'none', completedAt: at(70), createdAt: at(120) },
  ]
}

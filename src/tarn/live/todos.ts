// The computer's to-dos as the phone holds them, and the order in which people see them.
import type { Todo } from '@tarn/shared/automations/todo'
import type { Clock } from '../clock'
import { ask } from '../link/ask'
import { sameItems } from '../sameItems'
import { timeOf } from '../tools/payload'
import { LiveState } from './liveState'
import type { LiveLink } from './openThread'
import { type TodoEvent, todoEvent, todoListing } from './taskShapes'
import { withItem, without } from './tasks'
import type { Told } from './told'

export type LiveTodos = LiveState<Todo[], TodoEvent>

export const liveTodos = (link: LiveLink, clock: Clock, told: Told): LiveTodos =>
  new LiveState<Todo[], TodoEvent>(link, clock, told, {
    stream: 'todo.subscribe',
    event: todoEvent,
    start: [],
    apply: applyTodoEvent,
    isWhole: ({ type }) => type === 'snapshot',
    ask: async (way, options) => ({
      type: 'snapshot',
      ...(await ask(way, 'todo.list', {}, todoListing, options)),
    }),
  })

/** The very same list when the event tells nothing new. */
export function applyTodoEvent(todos: Todo[], event: TodoEvent): Todo[] {
  if (event.type === 'snapshot') return sameItems(todos, event.todos)
  if (event.type === 'todo-upserted') return withItem(todos, event.todo)
  return event.type === 'todo-deleted' ? without(todos, ({ id }) => id === event.todoId) : todos
}

const RANKS = ['urgent', 'high', 'medium', 'low', 'none']
const LAST = '9999'

/** A word that this phone doesn't know is no priority. */
const rankOf = ({ priority }: Todo) => (RANKS.includes(priority) ? RANKS.indexOf(priority) : RANKS.length - 1)

export function groupTodos(todos: readonly Todo[]): { open: Todo[]; done: Todo[] } {
  const open = todos.filter(({ completedAt }) => !completedAt)
  const done = todos.filter(({ completedAt }) => completedAt)
  return {
    open: open.sort(
      (a, b) =>
        rankOf(a) - rankOf(b) ||
        compare(a.dueDate || LAST, b.dueDate || LAST) ||
        timeOf(b.createdAt) - timeOf(a.createdAt),
    ),
    done: done.sort((a, b) => timeOf(b.completedAt) - timeOf(a.completedAt)),
  }
}

const compare = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)

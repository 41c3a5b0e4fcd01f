// The computer's to-dos, and the order in which they are shown.
import type { Todo } from '@tarn/shared/automations/todo'
import type { Clock } from '../clock'
import { query } from '../link/validatedRequests'
import { sameItems } from '../reuseUnchangedItems'
import { parseIsoTime } from '../tools/payloadValues'
import { replaceOrAppendItem, withoutMatchingItems } from './automationTasks'
import { LiveState } from './liveState'
import type { StreamingLink } from './openThread'
import type { SyncStatusTracker } from './syncStatusTracker'
import { type TodoEvent, todoEventShape, todoListResponseShape } from './taskShapes'

export type LiveTodoStore = LiveState<Todo[], TodoEvent>

/**
 * Streamed events and complete reads both change the list through `applyTodoEvent`, because
 * `readAll` presents its answer as a snapshot event.
 */
export const createLiveTodoStore = (
  link: StreamingLink,
  clock: Clock,
  sync: SyncStatusTracker,
): LiveTodoStore =>
  new LiveState<Todo[], TodoEvent>(link, clock, sync, {
    stream: 'todo.subscribe',
    eventShape: todoEventShape,
    initialState: [],
    apply: applyTodoEvent,
    isSnapshot: ({ type }) => type === 'snapshot',
    readAll: async (streamingLink, options) => ({
      type: 'snapshot',
      ...(await query(streamingLink, 'todo.list', {}, todoListResponseShape, options)),
    }),
  })

/** Returns the same list if the event changes nothing. */
export function applyTodoEvent(todos: Todo[], event: TodoEvent): Todo[] {
  if (event.type === 'snapshot') return sameItems(todos, event.todos)
  if (event.type === 'todo-upserted') return replaceOrAppendItem(todos, event.todo)
  // An event of any other type falls through and leaves the list as it is.
  return event.type === 'todo-deleted' ? withoutMatchingItems(todos, ({ id }) => id === event.todoId) : todos
}

/**
 * The position is the rank, so "urgent" sorts as 0 and "none" as 4. Reordering this list reorders
 * the to-dos on screen.
 */
const PRIORITIES = ['urgent', 'high', 'medium', 'low', 'none']
/**
 * Compared as text, this comes after a date such as "2027-01-31", so to-dos without a due date go
 * last within their priority.
 */
const NO_DUE_DATE = '9999'

/** An unknown priority counts as "none". */
const priorityRank = ({ priority }: Todo) =>
  PRIORITIES.includes(priority) ? PRIORITIES.indexOf(priority) : PRIORITIES.length - 1

/**
 * `filter` creates new arrays, so the sorting below never reorders the list passed in. A null,
 * missing or empty `completedAt` counts as open.
 */
export function groupTodos(allTodos: readonly Todo[]): { open: Todo[]; done: Todo[] } {
  const open = allTodos.filter(({ completedAt }) => !completedAt)
  const done = allTodos.filter(({ completedAt }) => completedAt)
  // Each later criterion decides only when the earlier ones give 0: of two "high" to-dos the one
  // due sooner comes first, and with equal due dates the newer one.
  return {
    open: open.sort(
      (a, b) =>
        priorityRank(a) - priorityRank(b) ||
        compareTexts(a.dueDate || NO_DUE_DATE, b.dueDate || NO_DUE_DATE) ||
        parseIsoTime(b.createdAt) - parseIsoTime(a.createdAt),
    ),
    done: done.sort((a, b) => parseIsoTime(b.completedAt) - parseIsoTime(a.completedAt)),
  }
}

/**
 * Must give 0 for equal texts, so that `||` moves on to the creation time.
 */
const compareTexts = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)

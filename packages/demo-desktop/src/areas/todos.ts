// To-dos that users and agents share.
import type { Todo } from '@tarn/shared/automations/todo'
import type { Clock } from '../clock.ts'
import type { DesktopStateStorage } from '../desktopStateStorage.ts'
import { createSampleTodos } from '../samples/todos.ts'
import type { ApiEndpoints } from '../service/endpoints.ts'
import {
  type JsonObject,
  readOptionalBooleanField,
  readOptionalChoiceField,
  readOptionalTextField,
  readTextField,
} from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import type { DesktopWorkspace } from '../workspace/desktopWorkspace.ts'

/**
 * Keeps the to-dos as one stored list that changes through two recorded events, an upsert and a
 * deletion. Request handlers check the payload against the current list and the workspace's
 * projects, then record an event, from which the store's callback computes the next list.
 * Subscribers first get the whole list and then the changes. A check that throws does so before
 * anything is recorded, so a refused request leaves the list as it was.
 */
type TodoEvent = { type: 'todo-upserted'; todo: Todo } | { type: 'todo-deleted'; todoId: string }

const priorities = ['urgent', 'high', 'medium', 'low', 'none'] as const
const MAX_TITLE_LENGTH = 500
const DATE_PATTERN = /^\d{4}-\d\d-\d\d$/

export function todoEndpoints(
  storage: DesktopStateStorage,
  workspace: DesktopWorkspace,
  clock: Clock,
): ApiEndpoints {
  const todos = storage.openStore<Todo[], TodoEvent>(
    'todos',
    () => createSampleTodos(clock.now()),
    (currentTodos, event) => {
      if (event.type === 'todo-deleted') return currentTodos.filter(({ id }) => id !== event.todoId)
      const index = currentTodos.findIndex(({ id }) => id === event.todo.id)
      // A known to-do is replaced at its old position, and a new one goes to the end. Both ways
      // build a new array, so lists handed out earlier don't change.
      return index < 0 ? [...currentTodos, event.todo] : currentTodos.with(index, event.todo)
    },
  )
  const saveTodo = (todo: Todo) => {
    todos.record({ type: 'todo-upserted', todo })
    return todo
  }
  const readTitle = (payload: JsonObject) => {
    const title = readTextField(payload, 'title').trim()
    // The length is measured after trimming, so a title of only spaces is refused and surrounding
    // spaces don't count towards the 500.
    if (!title || title.length > MAX_TITLE_LENGTH)
      throw new RequestError('"title" must have 1 to 500 characters.')
    return title
  }
  const readProjectId = (payload: JsonObject) => {
    const projectId = readOptionalTextField(payload, 'projectId')
    if (projectId && !workspace.findProject(projectId)) throw new RequestError('There is no such project.')
    return projectId
  }
  const readDueDate = (payload: JsonObject) => {
    const day = readOptionalTextField(payload, 'dueDate')
    if (day && !DATE_PATTERN.test(day)) throw new RequestError('"dueDate" must be a date like 2024-05-12.')
    return day
  }

  return {
    requests: {
      'todo.list': () => ({ todos: todos.current }),
      'todo.create'(payload) {
        const id = readTextField(payload, 'id')
        // A phone that got no response repeats its request with the same id.
        const existing = todos.current.find(todo => todo.id === id)
        // This comes before the other fields are read, so a repeated request records nothing and
        // gets the to-do in its current state, including later edits.
        if (existing) return existing
        const projectId = readProjectId(payload)
        const dueDate = readDueDate(payload)
        return saveTodo({
          id,
          title: readTitle(payload),
          ...(projectId && { projectId }),
          ...(dueDate && { dueDate }),
          priority: readOptionalChoiceField(payload, 'priority', priorities) ?? 'none',
          createdAt: new Date(clock.now()).toISOString(),
        })
      },
      'todo.update'(payload) {
        const id = readTextField(payload, 'id')
        const before = todos.current.find(todo => todo.id === id)
        if (!before) throw new RequestError('This to-do is no longer there.', { code: 'NOT_FOUND' })
        // `completedAt` is taken out here because spreading `before` would bring it back when a
        // to-do is reopened.
        const { completedAt, ...openTodo } = before
        // The choice 'none' is a non-empty string, so it passes the check below and replaces an
        // earlier 'high'. A missing priority keeps the old one.
        const priority = readOptionalChoiceField(payload, 'priority', priorities)
        const projectId = readProjectId(payload)
        const dueDate = readDueDate(payload)
        // Without `completed` in the payload, a to-do stays as done or open as it was. Completing
        // one again keeps its first time: done at 9:00 and sent again at 10:00, it still says
        // 9:00.
        const isDone = readOptionalBooleanField(payload, 'completed') ?? Boolean(completedAt)
        return saveTodo({
          ...openTodo,
          ...(payload.title !== undefined && { title: readTitle(payload) }),
          ...(priority && { priority }),
          ...(projectId && { projectId }),
          ...(dueDate && { dueDate }),
          ...(isDone && { completedAt: completedAt ?? new Date(clock.now()).toISOString() }),
        })
      },
      'todo.delete'(payload) {
        const todoId = readTextField(payload, 'id')
        // Deleting an unknown id succeeds without an event, so a repeated deletion doesn't reach
        // subscribers.
        if (todos.current.some(({ id }) => id === todoId)) todos.record({ type: 'todo-deleted', todoId })
      },
    },
    streams: {
      'todo.subscribe'(_, subscriber) {
        subscriber.send({ type: 'snapshot', todos: todos.current })
        // `send` is passed without its object, so it must work without `this`.
        return todos.subscribe(subscriber.send)
      },
    },
  }
}

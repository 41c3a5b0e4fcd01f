// The to-dos that people and agents share.
import type { Todo } from '@tarn/shared/automations/todo'
import type { Clock } from '../clock.ts'
import type { Memory } from '../keep.ts'
import { sampleTodos } from '../samples/todos.ts'
import type { Area } from '../service/area.ts'
import { type Fields, oneOf, optionalFlag, optionalText, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import type { Workspace } from '../workspace/workspace.ts'

type TodoEvent = { type: 'todo-upserted'; todo: Todo } | { type: 'todo-deleted'; todoId: string }

const priorities = ['urgent', 'high', 'medium', 'low', 'none'] as const
const LONGEST_TITLE = 500
const DAY = /^\d{4}-\d\d-\d\d$/

export function todosArea(memory: Memory, workspace: Workspace, clock: Clock): Area {
  const todos = memory.keep<Todo[], TodoEvent>(
    'todos',
    () => sampleTodos(clock.now()),
    (now, event) => {
      if (event.type === 'todo-deleted') return now.filter(({ id }) => id !== event.todoId)
      const place = now.findIndex(({ id }) => id === event.todo.id)
      return place < 0 ? [...now, event.todo] : now.with(place, event.todo)
    },
  )
  const put = (todo: Todo) => {
    todos.record({ type: 'todo-upserted', todo })
    return todo
  }
  const titleFrom = (payload: Fields) => {
    const title = text(payload, 'title').trim()
    if (!title || title.length > LONGEST_TITLE) throw new Refusal('"title" must have 1 to 500 characters.')
    return title
  }
  const projectFrom = (payload: Fields) => {
    const projectId = optionalText(payload, 'projectId')
    if (projectId && !workspace.project(projectId)) throw new Refusal('There is no such project.')
    return projectId
  }
  const dayFrom = (payload: Fields) => {
    const day = optionalText(payload, 'dueDate')
    if (day && !DAY.test(day)) throw new Refusal('"dueDate" must be a date like 2024-05-12.')
    return day
  }

  return {
    requests: {
      'todo.list': () => ({ todos: todos.now }),
      'todo.create'(payload) {
        const id = text(payload, 'id')
        // Asked again after a lost answer, it is the same to-do.
        const made = todos.now.find(todo => todo.id === id)
        if (made) return made
        const projectId = projectFrom(payload)
        const dueDate = dayFrom(payload)
        return put({
          id,
          title: titleFrom(payload),
          ...(projectId && { projectId }),
          ...(dueDate && { dueDate }),
          priority: oneOf(payload, 'priority', priorities) ?? 'none',
          createdAt: new Date(clock.now()).toISOString(),
        })
      },
      'todo.update'(payload) {
        const id = text(payload, 'id')
        const before = todos.now.find(todo => todo.id === id)
        if (!before) throw new Refusal('This to-do is no longer there.', { code: 'NOT_FOUND' })
        const { completedAt, ...open } = before
        const priority = oneOf(payload, 'priority', priorities)
        const projectId = projectFrom(payload)
        const dueDate = dayFrom(payload)
        const isDone = optionalFlag(payload, 'completed') ?? Boolean(completedAt)
        return put({
          ...open,
          ...(payload.title !== undefined && { title: titleFrom(payload) }),
          ...(priority && { priority }),
          ...(projectId && { projectId }),
          ...(dueDate && { dueDate }),
          ...(isDone && { completedAt: completedAt ?? new Date(clock.now()).toISOString() }),
        })
      },
      'todo.delete'(payload) {
        const todoId = text(payload, 'id')
        if (todos.now.some(({ id }) => id === todoId)) todos.record({ type: 'todo-deleted', todoId })
      },
    },
    streams: {
      'todo.subscribe'(_, subscriber) {
        subscriber.send({ type: 'snapshot', todos: todos.now })
        return todos.follow(subscriber.send)
      },
    },
  }
}

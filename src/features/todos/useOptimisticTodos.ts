// A tick shows at once, and every to-do keeps its place until the user has paused: whoever ticks three in a row finds
// the next one where it was.
import type { Todo } from '@tarn/shared/automations/todo'
import { useEffect, useMemo, useRef, useState } from 'react'
import { groupTodos } from '@/tarn/live/todos'
import { useStableCallback } from '@/ui/useStableCallback'

const REORDER_DELAY_MS = 1500

interface OptimisticTick {
  completedAt: string | null
}

const NO_TICKS: ReadonlyMap<string, OptimisticTick> = new Map()

/** `toggleTodo` tells the computer. When it resolves, `todos` have what became of it there; it rejects when that refused. */
export function useOptimisticTodos(todos: readonly Todo[], toggleTodo: (todo: Todo) => Promise<unknown>) {
  /** What the user did to them, until the computer tells the same or has answered. */
  const [optimisticTicks, setOptimisticTicks] = useState(NO_TICKS)
  /** As they stood when the user began. */
  const [frozenGroups, setFrozenGroups] = useState<ReturnType<typeof groupTodos> | null>(null)
  const reorderTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(reorderTimer.current), [])

  const unconfirmedTicks = [...optimisticTicks].filter(([id, { completedAt }]) => {
    const todo = todos.find(each => each.id === id)
    return todo && Boolean(todo.completedAt) !== Boolean(completedAt)
  })
  if (unconfirmedTicks.length < optimisticTicks.size) setOptimisticTicks(new Map(unconfirmedTicks))

  const groups = useMemo(() => {
    const todosById = new Map(
      todos.map(todo => {
        const optimisticTick = optimisticTicks.get(todo.id)
        return [todo.id, optimisticTick ? { ...todo, ...optimisticTick } : todo]
      }),
    )
    if (!frozenGroups) return groupTodos([...todosById.values()])
    const withLatestValues = (frozenTodos: readonly Todo[]) =>
      frozenTodos.flatMap(({ id }) => todosById.get(id) ?? [])
    return { open: withLatestValues(frozenGroups.open), done: withLatestValues(frozenGroups.done) }
  }, [todos, optimisticTicks, frozenGroups])

  const tick = useStableCallback((todo: Todo) => {
    const { id, completedAt } = todo
    setFrozenGroups(groups)
    clearTimeout(reorderTimer.current)
    reorderTimer.current = setTimeout(() => setFrozenGroups(null), REORDER_DELAY_MS)
    const optimisticTick: OptimisticTick = { completedAt: completedAt ? null : new Date().toISOString() }
    setOptimisticTicks(now => new Map(now).set(id, optimisticTick))
    // Somebody may have taken it back there before anything was drawn, and a later tick has its own answer.
    const removeOptimisticTick = () =>
      setOptimisticTicks(now => new Map([...now].filter(([, each]) => each !== optimisticTick)))
    toggleTodo(todo).then(removeOptimisticTick, removeOptimisticTick)
  })
  return { groups, tick }
}

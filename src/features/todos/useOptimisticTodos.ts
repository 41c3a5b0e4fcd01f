// Shows a ticked to-do as done before the computer has confirmed it. The list is sorted again only after a pause, so
// that the next to-do doesn't move away while the user is ticking.
import type { Todo } from '@tarn/shared/automations/todo'
import { useEffect, useMemo, useRef, useState } from 'react'
import { groupTodos } from '@/tarn/live/todos'
import { useStableCallback } from '@/ui/useStableCallback'

const REORDER_DELAY_MS = 1500

interface OptimisticTick {
  completedAt: string | null
  /**
   * True if `todos` may still change to an earlier tick of the same to-do. The tick then lasts until its own request
   * has finished, even if `todos` seems to contain it already.
   */
  isRepeated: boolean
}

const NO_TICKS: ReadonlyMap<string, OptimisticTick> = new Map()

/**
 * `sendToggle` sends a change to the computer, and rejects if the computer refuses it. By the time it resolves, `todos`
 * must contain the change.
 */
export function useOptimisticTodos(todos: readonly Todo[], sendToggle: (todo: Todo) => Promise<unknown>) {
  /** What the user has ticked or unticked, by to-do id, until `todos` contains the change. */
  const [optimisticTicks, setOptimisticTicks] = useState(NO_TICKS)
  /**
   * The order of the to-dos while the user is ticking several in a row. Null after a pause, when the list is sorted
   * again.
   */
  const [frozenGroups, setFrozenGroups] = useState<ReturnType<typeof groupTodos> | null>(null)
  const reorderTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(reorderTimer.current), [])

  const unconfirmedTicks = [...optimisticTicks].filter(([id, { completedAt, isRepeated }]) => {
    const todo = todos.find(each => each.id === id)
    return todo && (isRepeated || Boolean(todo.completedAt) !== Boolean(completedAt))
  })
  if (unconfirmedTicks.length < optimisticTicks.size) setOptimisticTicks(new Map(unconfirmedTicks))

  const groups = useMemo(() => {
    const todosById = new Map(
      todos.map(todo => {
        const optimisticTick = optimisticTicks.get(todo.id)
        return [todo.id, optimisticTick ? { ...todo, completedAt: optimisticTick.completedAt } : todo]
      }),
    )
    if (!frozenGroups) return groupTodos([...todosById.values()])
    const withLatestValues = (frozenTodos: readonly Todo[]) =>
      frozenTodos.flatMap(({ id }) => todosById.get(id) ?? [])
    return { open: withLatestValues(frozenGroups.open), done: withLatestValues(frozenGroups.done) }
  }, [todos, optimisticTicks, frozenGroups])

  /** Marks an open to-do as done, or a done one as open. */
  const tick = useStableCallback((todo: Todo) => {
    const { id, completedAt } = todo
    setFrozenGroups(groups)
    clearTimeout(reorderTimer.current)
    reorderTimer.current = setTimeout(() => setFrozenGroups(null), REORDER_DELAY_MS)
    const optimisticTick: OptimisticTick = {
      completedAt: completedAt ? null : new Date().toISOString(),
      isRepeated: optimisticTicks.has(id),
    }
    setOptimisticTicks(now => new Map(now).set(id, optimisticTick))
    // When the request has finished, show what `todos` contains, even if it isn't what the user has ticked. If the user
    // has ticked the to-do again since, keep the newer tick until its own request has finished.
    const removeOptimisticTick = () =>
      setOptimisticTicks(now => new Map([...now].filter(([, each]) => each !== optimisticTick)))
    sendToggle(todo).then(removeOptimisticTick, removeOptimisticTick)
  })
  return { groups, tick }
}

// A tick shows at once, and every to-do keeps its place until the user has paused: whoever ticks three in a row finds
// the next one where it was.
import type { Todo } from '@tarn/shared/automations/todo'
import { useEffect, useMemo, useRef, useState } from 'react'
import { groupTodos } from '@/tarn/live/todos'
import { useStableCallback } from '@/ui/useStableCallback'

const PAUSE_MS = 1500

interface Tick {
  completedAt: string | null
}

const NONE: ReadonlyMap<string, Tick> = new Map()

/** `send` tells the computer. When it resolves, `todos` have what became of it there; it rejects when that refused. */
export function useTicks(todos: readonly Todo[], send: (todo: Todo) => Promise<unknown>) {
  /** What the user did to them, until the computer tells the same or has answered. */
  const [ticked, setTicked] = useState(NONE)
  /** As they stood when the user began. */
  const [places, setPlaces] = useState<ReturnType<typeof groupTodos> | null>(null)
  const pause = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(pause.current), [])

  const open = [...ticked].filter(([id, { completedAt }]) => {
    const todo = todos.find(each => each.id === id)
    return todo && Boolean(todo.completedAt) !== Boolean(completedAt)
  })
  if (open.length < ticked.size) setTicked(new Map(open))

  const groups = useMemo(() => {
    const now = new Map(
      todos.map(todo => {
        const shown = ticked.get(todo.id)
        return [todo.id, shown ? { ...todo, ...shown } : todo]
      }),
    )
    if (!places) return groupTodos([...now.values()])
    const asNow = (some: readonly Todo[]) => some.flatMap(({ id }) => now.get(id) ?? [])
    return { open: asNow(places.open), done: asNow(places.done) }
  }, [todos, ticked, places])

  const tick = useStableCallback((todo: Todo) => {
    const { id, completedAt } = todo
    setPlaces(groups)
    clearTimeout(pause.current)
    pause.current = setTimeout(() => setPlaces(null), PAUSE_MS)
    const shown: Tick = { completedAt: completedAt ? null : new Date().toISOString() }
    setTicked(now => new Map(now).set(id, shown))
    // Somebody may have taken it back there before anything was drawn, and a later tick has its own answer.
    const end = () => setTicked(now => new Map([...now].filter(([, each]) => each !== shown)))
    send(todo).then(end, end)
  })
  return { groups, tick }
}

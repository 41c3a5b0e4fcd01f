// React's tasks: the most urgent first, one for each turn of the event loop, so that touches come between them.
import type { Host } from '../host.ts'
import type { Foreign } from './engine.ts'

interface Task {
  run: ((isLate: boolean) => unknown) | null
  due: number
  order: number
}

/** How long a task of each priority may wait; the keys are React's own numbers. */
const PATIENCE: Record<number, number> = { 1: 0, 2: 250, 3: 5000, 4: 10_000, 5: 300_000 }

export function scheduler(host: Host): Foreign {
  const tasks: Task[] = []
  const known = new WeakMap<object, Task>()
  let awake = false
  let order = 0

  const wake = () => {
    if (awake || tasks.length === 0 || host.ended) return
    awake = true
    setImmediate(work)
  }
  const work = () => {
    awake = false
    const task = tasks.sort((a, b) => a.due - b.due || a.order - b.order).shift()
    if (task?.run) {
      const { run } = task
      const more = host.guard('A task of the app', () => run(performance.now() >= task.due))
      if (typeof more === 'function') {
        task.run = more as Task['run']
        tasks.push(task)
      }
    }
    wake()
  }

  return {
    unstable_scheduleCallback: (priority: number, run: Task['run']) => {
      const task = { run, due: performance.now() + PATIENCE[priority]!, order: order++ }
      tasks.push(task)
      wake()
      const name = new host.app.global.Object()
      known.set(name, task)
      return name
    },
    unstable_cancelCallback: (name: object) => {
      const task = known.get(name)
      if (task) task.run = null
    },
    unstable_shouldYield: () => false,
    unstable_requestPaint: () => {},
    unstable_now: () => performance.now(),
    unstable_getCurrentPriorityLevel: () => 3,
    unstable_ImmediatePriority: 1,
    unstable_UserBlockingPriority: 2,
    unstable_NormalPriority: 3,
    unstable_LowPriority: 4,
    unstable_IdlePriority: 5,
  }
}

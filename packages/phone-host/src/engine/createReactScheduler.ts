// Runs React's tasks. The most urgent task runs first, and only one runs per turn of the event loop, so that touch
// events can be handled in between.
import type { SimulatedAppHost } from '../appHost.ts'
import type { JsEngineValue } from './jsEngine.ts'

interface Task {
  run: ((isLate: boolean) => unknown) | null
  due: number
  order: number
}

/** How long a task of each priority may wait, in milliseconds. The keys are React's priority numbers. */
const PRIORITY_TIMEOUTS_MS: Record<number, number> = { 1: 0, 2: 250, 3: 5000, 4: 10_000, 5: 300_000 }

export function createReactScheduler(host: SimulatedAppHost): JsEngineValue {
  const tasks: Task[] = []
  const tasksByHandle = new WeakMap<object, Task>()
  let isScheduled = false
  let order = 0

  const scheduleNextTask = () => {
    if (isScheduled || tasks.length === 0 || host.hasEnded) return
    isScheduled = true
    setImmediate(runNextTask)
  }
  const runNextTask = () => {
    isScheduled = false
    const task = tasks.sort((a, b) => a.due - b.due || a.order - b.order).shift()
    if (task?.run) {
      const { run } = task
      const more = host.runSafely('A task of the app', () => run(performance.now() >= task.due))
      if (typeof more === 'function') {
        task.run = more as Task['run']
        tasks.push(task)
      }
    }
    scheduleNextTask()
  }

  return {
    unstable_scheduleCallback: (priority: number, run: Task['run']) => {
      const task = { run, due: performance.now() + PRIORITY_TIMEOUTS_MS[priority]!, order: order++ }
      tasks.push(task)
      scheduleNextTask()
      const handle = new host.app.global.Object()
      tasksByHandle.set(handle, task)
      return handle
    },
    unstable_cancelCallback: (handle: object) => {
      const task = tasksByHandle.get(handle)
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

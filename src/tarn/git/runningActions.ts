// An action may take longer than a phone can wait for one answer. Who asks again under the same id joins the action
// that runs, and gets its end also for a while after it.
import type { Computer } from '../adapter/computer'

const MOST_WAIT_MS = 20_000
const KEPT_MS = 60_000

type OrPending<Result> = Result & { pending?: true }

const runningOn = new WeakMap<Computer, Map<string, Promise<object>>>()

export function joinAction<Result extends object>(
  computer: Computer,
  id: string,
  begin: () => Promise<Result>,
): Promise<OrPending<Result>> {
  const { clock } = computer.phone
  const running = runningOn.get(computer) ?? new Map<string, Promise<object>>()
  runningOn.set(computer, running)
  const start = () => {
    const action = begin()
    running.set(id, action)
    const forgetLater = () => void clock.after(KEPT_MS, () => running.delete(id))
    action.then(forgetLater, forgetLater)
    return action
  }
  // An id names one action, so what runs under it has the result that its callers expect.
  const action = (running.get(id) as Promise<Result> | undefined) ?? start()
  return new Promise((resolve, reject) => {
    const stop = clock.after(MOST_WAIT_MS, () => resolve({ pending: true } as OrPending<Result>))
    action.then(resolve, reject).finally(stop)
  })
}

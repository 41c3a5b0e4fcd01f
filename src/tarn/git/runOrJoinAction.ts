// Runs git actions that may take longer than one request. Another request with the same id waits for the same action,
// and still gets its result for a minute after the action has ended.
import type { ComputerClient } from '../adapter/computerClient'

const MAX_WAIT_MS = 20_000
const RESULT_LIFETIME_MS = 60_000

type OrPending<Result> = Result & { pending?: true }

const actionsByComputer = new WeakMap<ComputerClient, Map<string, Promise<object>>>()

export function runOrJoinAction<Result extends object>(
  computer: ComputerClient,
  id: string,
  run: () => Promise<Result>,
): Promise<OrPending<Result>> {
  const { clock } = computer.phone
  const actions = actionsByComputer.get(computer) ?? new Map<string, Promise<object>>()
  actionsByComputer.set(computer, actions)
  const start = () => {
    const action = run()
    actions.set(id, action)
    const deleteLater = () => void clock.after(RESULT_LIFETIME_MS, () => actions.delete(id))
    action.then(deleteLater, deleteLater)
    return action
  }
  // The cast is safe, because each id belongs to a single action.
  const action = (actions.get(id) as Promise<Result> | undefined) ?? start()
  return new Promise((resolve, reject) => {
    const stop = clock.after(MAX_WAIT_MS, () => resolve({ pending: true } as OrPending<Result>))
    action.then(resolve, reject).finally(stop)
  })
}

// What a page reads of the computer: anew whenever it is looked at, and every few seconds while it is. What changes
// there, or on another phone, shows on an open page as it does in lists.
import type { Stop } from '@/tarn/clock'
import type { CommandParams, CommandResult, ComputerCommandName } from '@/tarn/methods/command'
import { useWhileVisible } from '@/ui/activity/useWhileVisible'
import { useStableCallback } from '@/ui/useStableCallback'
import { queryCooldownMs } from './cachedQuery'
import type { QueryResult } from './queryResult'
import { useIsComputerConnected } from './useConnection'
import { type RemoteQueryResult, useCachedQuery, useQueryResult } from './useRemote'

const POLL_INTERVAL_MS = 10_000

export type PolledQueryResult<Name extends ComputerCommandName> = QueryResult<CommandResult<Name>> &
  Pick<RemoteQueryResult<Name>, 'refresh' | 'set'>

/** Without `params` it asks nothing. */
export function usePolledQuery<Name extends ComputerCommandName>(
  method: Name,
  params: CommandParams<Name> | null,
): PolledQueryResult<Name> {
  const query = useCachedQuery(method, params)
  usePolling(query.load)
  return { ...useQueryResult(query), set: query.set }
}

/** For what a page reads in a way of its own. `load` ends with the answer, and never rejects. */
export function usePolling(load: () => unknown): void {
  const latest = useStableCallback(load)
  useWhileVisible(() => startPolling(latest), useIsComputerConnected() || null)
}

function startPolling(load: () => unknown): Stop {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isStopped = false
  const poll = async () => {
    const startedAt = Date.now()
    await load()
    if (isStopped) return
    timer = setTimeout(poll, Math.max(POLL_INTERVAL_MS, queryCooldownMs(Date.now() - startedAt)))
  }
  void poll()
  return () => {
    isStopped = true
    clearTimeout(timer)
  }
}

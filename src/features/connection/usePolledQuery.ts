// Loads data whenever a page becomes visible, and every few seconds while it stays visible.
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
  Pick<RemoteQueryResult<Name>, 'refresh' | 'setData'>

/** Sends nothing if `params` is null. */
export function usePolledQuery<Name extends ComputerCommandName>(
  method: Name,
  params: CommandParams<Name> | null,
): PolledQueryResult<Name> {
  const query = useCachedQuery(method, params)
  usePolling(query.load)
  return { ...useQueryResult(query), setData: query.set }
}

/**
 * Calls `load` every few seconds while the page is visible. Its promise should resolve after the response and never
 * reject.
 */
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
    timer = setTimeout(poll, Math.max(POLL_INTERVAL_MS, queryCooldownMs(startedAt)))
  }
  void poll()
  return () => {
    isStopped = true
    clearTimeout(timer)
  }
}

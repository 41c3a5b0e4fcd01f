// Loads data from the computer for a screen. Returns the last response at once, and reloads after each reconnect or
// return to the screen.
import { useEffect, useRef, useSyncExternalStore } from 'react'
import type { CommandParams, CommandResult, ComputerCommandName } from '@/tarn/methods/command'
import { useWhileVisible } from '@/ui/activity/useWhileVisible'
import { type CachedQuery, queryCacheOf } from './cachedQuery'
import { usePerPairingCache } from './pairingCache'
import type { QueryResult } from './queryResult'
import { useIsComputerConnected } from './useConnection'
import { useMissingContentReason } from './useConnectionLine'
import { useRetryWhenOnline } from './useRetryOnReconnect'

/** The parameters can be left out if the method needs none. Null sends no request. */
type Params<Name extends ComputerCommandName> =
  Record<never, never> extends CommandParams<Name>
    ? [params?: CommandParams<Name> | null]
    : [params: CommandParams<Name> | null]

export interface RemoteQueryResult<Name extends ComputerCommandName>
  extends QueryResult<CommandResult<Name>> {
  /** Also true while known data is being reloaded. */
  loading: boolean
  /** `more` contains additional parameters. The response replaces the last one. */
  refresh: (more?: Partial<CommandParams<Name>>) => Promise<void>
  /** Shows data that came from elsewhere, such as the response to a change. */
  setData: (data: CommandResult<Name>) => void
}

export function useRemote<Name extends ComputerCommandName>(
  method: Name,
  ...params: Params<Name>
): RemoteQueryResult<Name> {
  const query = useCachedQuery(method, ...params)
  const result = useQueryResult(query)
  const connected = useIsComputerConnected()
  const readIsFetching = () => query.snapshot().isFetching
  const isFetching = useSyncExternalStore(query.subscribe, readIsFetching, readIsFetching)
  return { ...result, loading: result.loading || (isFetching && connected), setData: query.set }
}

/** Returns the same object to all components that send the same request. */
export function useCachedQuery<Name extends ComputerCommandName>(
  method: Name,
  ...[params = {} as CommandParams<Name>]: Params<Name>
): CachedQuery<CommandResult<Name>> {
  return usePerPairingCache(queryCacheOf).get(method, params)
}

/**
 * Rerenders only if the data changes. The request is repeated whenever `refreshKey` changes, and isn't sent at all
 * while `refreshKey` is null.
 */
export function useQueryResult<Reply>(query: CachedQuery<Reply>, refreshKey?: unknown): QueryResult<Reply> {
  const { subscribe, snapshot, load, refresh, reloadAfterChange, isEnabled } = query
  const readData = () => snapshot().data
  const readFailure = () => snapshot().failure
  const data = useSyncExternalStore(subscribe, readData, readData)
  const failure = useSyncExternalStore(subscribe, readFailure, readFailure)
  const connected = useIsComputerConnected()
  const last = useRef({ loader: load, key: refreshKey })
  useEffect(() => {
    const hasChanged = last.current.loader === load && last.current.key !== refreshKey
    last.current = { loader: load, key: refreshKey }
    if (connected && refreshKey !== null) void (hasChanged ? reloadAfterChange() : load())
  }, [connected, load, reloadAfterChange, refreshKey])
  useRetryWhenOnline(failure !== null, load)
  // Reload when the page becomes visible again, but not when the component mounts. The effect above already sends that
  // request.
  const hasMounted = useRef(false)
  useWhileVisible(() => {
    const isWanted = hasMounted.current && connected && refreshKey !== null
    const timer = isWanted ? setTimeout(query.reloadQuietly, query.remainingCooldownMs()) : undefined
    return () => clearTimeout(timer)
  })
  useEffect(() => {
    hasMounted.current = true
  }, [])
  const missingReason = useMissingContentReason(data !== null, failure)
  const error = isEnabled ? missingReason : null
  return { data, error, loading: isEnabled && data === null && error === null, refresh }
}

// What a screen reads of the computer: the last answer at once, then a fresh one, and another whenever the computer is
// back or the screen is looked at again. Who asks another question never sees the answer to the last.
import { useEffect, useRef, useSyncExternalStore } from 'react'
import type { CommandParams, CommandResult, ComputerCommandName } from '@/tarn/methods/command'
import { useWhileVisible } from '@/ui/activity/useWhileVisible'
import { type CachedQuery, queryCacheOf } from './cachedQuery'
import { usePairingCache } from './pairingCache'
import type { QueryResult } from './queryResult'
import { useIsComputerConnected } from './useConnection'
import { useMissingContentReason } from './useConnectionLine'
import { useRetryWhenOnline } from './useRetryOnReconnect'

/** What has to be said with a method, if anything. Null asks nothing. */
type Params<Name extends ComputerCommandName> =
  Record<never, never> extends CommandParams<Name>
    ? [params?: CommandParams<Name> | null]
    : [params: CommandParams<Name> | null]

export interface RemoteQueryResult<Name extends ComputerCommandName>
  extends QueryResult<CommandResult<Name>> {
  /** Also while something known is read anew. */
  loading: boolean
  /** `more` is said besides, and its answer takes the place of the last one. */
  refresh: (more?: Partial<CommandParams<Name>>) => Promise<void>
  /** Shows an answer that came another way. */
  set: (data: CommandResult<Name>) => void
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
  return { ...result, loading: result.loading || (isFetching && connected), set: query.set }
}

/** The same object for all who ask the same. */
export function useCachedQuery<Name extends ComputerCommandName>(
  method: Name,
  ...[params = {} as CommandParams<Name>]: Params<Name>
): CachedQuery<CommandResult<Name>> {
  return usePairingCache(queryCacheOf).get(method, params)
}

/**
 * Draws again only when the answer is another one. It is asked anew whenever `news` is another value, and not at all
 * while that is null.
 */
export function useQueryResult<Reply>(query: CachedQuery<Reply>, refreshKey?: unknown): QueryResult<Reply> {
  const { subscribe, snapshot, load, refresh, isEnabled } = query
  const readData = () => snapshot().data
  const readFailure = () => snapshot().failure
  const data = useSyncExternalStore(subscribe, readData, readData)
  const failure = useSyncExternalStore(subscribe, readFailure, readFailure)
  const connected = useIsComputerConnected()
  const last = useRef({ loader: load, news: refreshKey })
  useEffect(() => {
    const shouldRefresh = last.current.loader === load && last.current.news !== refreshKey
    last.current = { loader: load, news: refreshKey }
    if (connected && refreshKey !== null) void (shouldRefresh ? refresh() : load())
  }, [connected, load, refresh, refreshKey])
  useRetryWhenOnline(failure !== null, load)
  // The first sight has asked by now.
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

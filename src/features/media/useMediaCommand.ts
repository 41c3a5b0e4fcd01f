// Hooks that request data for a single view. `useMediaCommand` keeps the first response, because a new URL would
// restart a preview. `useFileText` only announces a newer text, because the user may be reading the old one.
import { useMemo, useState } from 'react'
import { CachedQuery } from '@/features/connection/cachedQuery'
import type { QueryResult } from '@/features/connection/queryResult'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { usePolling } from '@/features/connection/usePolledQuery'
import { useQueryResult } from '@/features/connection/useRemote'
import { type QueryResultWithPendingUpdate, useStableQuery } from '@/features/connection/useStableQuery'
import type { CommandParams, CommandResult, ComputerCommandName } from '@/tarn/methods/command'
import { prefetch, queryWithPrefetch } from './prefetch'
import { usePairedComputer } from './useMediaSource'

export interface MediaCommandState<Reply> extends Omit<QueryResult<Reply>, 'refresh'> {
  /** Sends the request again. */
  retry: () => void
}

/** Sends no request if `params` is null. */
export function useMediaCommand<Name extends ComputerCommandName>(
  name: Name,
  params: CommandParams<Name> | null,
): MediaCommandState<CommandResult<Name>> {
  // Each attempt creates a new query, which starts without data.
  const [attempt, setAttempt] = useState(0)
  const { data, error, loading } = useQueryResult(useViewQuery(name, params, attempt))
  return { data, error, loading, retry: () => setAttempt(attempt + 1) }
}

/** Texts longer than this aren't polled. They are loaded again only when the user returns to them. */
const MAX_POLLED_CHARS = 50_000

/**
 * `getText` returns the text that a response contains. If `canChange` is false, as for attachments, the file is loaded
 * only once. Default true.
 */
export function useFileText<Name extends ComputerCommandName>(
  name: Name,
  params: CommandParams<Name> | null,
  getText: (response: CommandResult<Name>) => string,
  canChange = true,
): QueryResultWithPendingUpdate<CommandResult<Name>> {
  const query = useViewQuery(name, params, canChange ? undefined : 0)
  usePolling(() => {
    const { data } = query.snapshot()
    if (data && getText(data).length < MAX_POLLED_CHARS) return query.load()
  })
  return useStableQuery(query)
}

/** With an `attempt`, the data is loaded only once. Without it, each load sends a new request. */
function useViewQuery<Name extends ComputerCommandName>(
  name: Name,
  params: CommandParams<Name> | null,
  attempt?: number,
): CachedQuery<CommandResult<Name>> {
  const { command, deviceKey } = usePairedComputer()
  const connected = useIsComputerConnected()
  // Rendering a view for the first time often takes longer than a response, so send the request now.
  useState(() => params && connected && prefetch({ command, deviceKey }, name, params))
  const paramsJson = params && JSON.stringify(params)
  return useMemo(() => {
    if (paramsJson === null) return new CachedQuery<CommandResult<Name>>(null)
    const currentParams: CommandParams<Name> = JSON.parse(paramsJson)
    const query: CachedQuery<CommandResult<Name>> = new CachedQuery(async () => {
      const { data } = query.snapshot()
      if (data && attempt !== undefined) return data
      // Only the first request may use the prefetched response.
      return data || attempt
        ? command(name, currentParams)
        : queryWithPrefetch({ command, deviceKey }, name, currentParams)
    })
    return query
  }, [command, deviceKey, name, paramsJson, attempt])
}

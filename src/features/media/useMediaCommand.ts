// What a view asks for itself, as long as it is shown. The address of a preview stays the same until it is asked for again,
// or the preview would begin anew. Of a text that somebody reads, newer words are told.
import { useMemo, useState } from 'react'
import { CachedQuery } from '@/features/connection/cachedQuery'
import type { QueryResult } from '@/features/connection/queryResult'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { usePolling } from '@/features/connection/usePolledQuery'
import { useQueryResult } from '@/features/connection/useRemote'
import { type StableQueryResult, useStableQuery } from '@/features/connection/useStableQuery'
import type { CommandParams, CommandResult, ComputerCommandName } from '@/tarn/methods/command'
import { prefetch, queryWithPrefetch } from './prefetch'
import { useMediaConnection } from './useMediaSource'

export interface MediaCommandState<Reply> extends Omit<QueryResult<Reply>, 'refresh'> {
  /** Asks again. */
  retry: () => void
}

/** Without parameters nothing is asked. */
export function useMediaCommand<Name extends ComputerCommandName>(
  name: Name,
  params: CommandParams<Name> | null,
): MediaCommandState<CommandResult<Name>> {
  // Each attempt begins with nothing.
  const [attempt, setAttempt] = useState(0)
  const { data, error, loading } = useQueryResult(useViewQuery(name, params, attempt))
  return { data, error, loading, retry: () => setAttempt(attempt + 1) }
}

/** A longer text is read again only when somebody comes back to it. */
const MAX_POLLED_CHARS = 50_000

/** `getText` gives the text of an answer. */
export function useFileText<Name extends ComputerCommandName>(
  name: Name,
  params: CommandParams<Name> | null,
  getText: (reply: CommandResult<Name>) => string,
): StableQueryResult<CommandResult<Name>> {
  const query = useViewQuery(name, params)
  usePolling(() => {
    const { data } = query.snapshot()
    if (data && getText(data).length < MAX_POLLED_CHARS) return query.load()
  })
  return useStableQuery(query)
}

/** Without an `attempt` it is asked again and again. */
function useViewQuery<Name extends ComputerCommandName>(
  name: Name,
  params: CommandParams<Name> | null,
  attempt?: number,
): CachedQuery<CommandResult<Name>> {
  const { command, deviceKey } = useMediaConnection()
  const connected = useIsComputerConnected()
  // The first drawing of a view takes longer than many an answer.
  useState(() => params && connected && prefetch({ command, deviceKey }, name, params))
  const paramsJson = params && JSON.stringify(params)
  return useMemo(() => {
    if (paramsJson === null) return new CachedQuery<CommandResult<Name>>(null)
    const currentParams: CommandParams<Name> = JSON.parse(paramsJson)
    const query: CachedQuery<CommandResult<Name>> = new CachedQuery(async () => {
      const { data } = query.snapshot()
      if (data && attempt !== undefined) return data
      // Only the first takes what was asked ahead.
      return data || attempt
        ? command(name, currentParams)
        : queryWithPrefetch({ command, deviceKey }, name, currentParams)
    })
    return query
  }, [command, deviceKey, name, paramsJson, attempt])
}

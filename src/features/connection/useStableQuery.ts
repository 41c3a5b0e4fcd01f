// Keeps content unchanged while the user is reading it. A newer version is shown only when the user asks for it or
// returns from another page.
import { useIsFocused } from 'expo-router'
import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { detailedFailure } from '@/i18n/failures/detailedFailureText'
import { systemClock, withTimeout } from '@/tarn/clock'
import { TarnRpcError, timeoutError } from '@/tarn/link/requestErrors'
import { useFreezeKey, useFrozenValue } from '@/ui/consent/useFrozenValue'
import { useStableCallback } from '@/ui/useStableCallback'
import type { CachedQuery } from './cachedQuery'
import type { QueryResult } from './queryResult'
import { useIsComputerConnected } from './useConnection'
import { useQueryResult } from './useRemote'

/** If the first response takes longer than this, it no longer replaces the text that the user is reading. */
const MAX_AUTO_UPDATE_MS = 10_000

export interface QueryResultWithPendingUpdate<Data> extends QueryResult<Data> {
  /** The last response, even if an older one is shown. */
  newest: Data | null
  /** Whether `newest` differs from the displayed `data`. */
  isOutdated: boolean
  /**
   * The computer's last response if it was an error, for example because an open file was deleted. Unlike `error`, this
   * stays the same while responses are late or lost, so a notice above the text doesn't move the text each time.
   */
  refusal: string | null
  /** Shows the newest data, including the response to a request that is running or starts now. */
  showNewest: () => Promise<void>
}

export function useStableQuery<Data>(query: CachedQuery<Data>): QueryResultWithPendingUpdate<Data> {
  const { data: newest, refresh, ...result } = useQueryResult(query)
  const isFocused = useIsFocused()
  const connected = useIsComputerConnected()
  const { freezeKey, refreshFrozenValues, unfreezeDuring } = useFreezeKey(isFocused, query.load)
  const data = useFrozenValue(newest, freezeKey)
  // Saved data may be old, so replace it with the first response after the page was opened or the phone has connected.
  const waitForFirstResponse = () =>
    withTimeout(systemClock, MAX_AUTO_UPDATE_MS, query.load(), timeoutError).catch(() => {})
  const showFirstResponse = useStableCallback(() => void unfreezeDuring(waitForFirstResponse))
  const isFrozen = useRef(false)
  useEffect(() => {
    if (!isFocused) return
    const timer = setTimeout(() => {
      isFrozen.current = true
    }, MAX_AUTO_UPDATE_MS)
    return () => {
      clearTimeout(timer)
      isFrozen.current = false
    }
  }, [isFocused])
  useEffect(() => {
    if (!isFocused || !connected || isFrozen.current) return
    isFrozen.current = true
    showFirstResponse()
  }, [isFocused, connected, showFirstResponse])
  return {
    ...result,
    data,
    newest,
    isOutdated: data !== newest,
    refusal: useRefusal(query),
    showNewest: refreshFrozenValues,
    refresh() {
      void refresh()
      return refreshFrozenValues()
    },
  }
}

function useRefusal({
  subscribe,
  snapshot,
}: Pick<CachedQuery<unknown>, 'subscribe' | 'snapshot'>): string | null {
  const readFailure = () => snapshot().failure
  const failure = useSyncExternalStore(subscribe, readFailure, readFailure)
  const [refusal, setRefusal] = useState<unknown>(null)
  const isResponse = failure === null || (failure instanceof TarnRpcError && failure.delivery === 'refused')
  if (isResponse && failure !== refusal) setRefusal(failure)
  return refusal === null ? null : detailedFailure(refusal)
}

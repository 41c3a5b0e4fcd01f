// For what somebody reads. It stays as he has it before him, with his place and what he marked: what is newer is told, and
// shown when he asks for it or comes back from another page.
import { useIsFocused } from 'expo-router'
import { useEffect, useRef } from 'react'
import { useFreezeKey, useFrozenValue } from '@/ui/consent/useFrozenValue'
import { useStableCallback } from '@/ui/useStableCallback'
import type { CachedQuery } from './cachedQuery'
import type { QueryResult } from './queryResult'
import { useIsComputerConnected } from './useConnection'
import { useQueryResult } from './useRemote'

/** Who has read on for so long keeps what he reads. */
const MAX_AUTO_UPDATE_MS = 10_000

export interface StableQueryResult<Data> extends QueryResult<Data> {
  /** The last answer, whatever is shown. */
  newest: Data | null
  /** That is another one than `data`. */
  isOutdated: boolean
  /** Shows what is known, and what a reading brings that is under way or begins now. */
  showNewest: () => Promise<void>
}

export function useStableQuery<Data>(query: CachedQuery<Data>): StableQueryResult<Data> {
  const { data: newest, refresh, ...result } = useQueryResult(query)
  const isFocused = useIsFocused()
  const connected = useIsComputerConnected()
  const { freezeKey, refreshFrozenValues } = useFreezeKey(isFocused, query.load)
  const data = useFrozenValue(newest, freezeKey)
  // What was known before may be old: the first answer of each visit takes its place, also where the link comes only
  // now, as on a phone that was just taken up.
  const showFirstResponse = useStableCallback(() => void refreshFrozenValues())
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
    showNewest: refreshFrozenValues,
    refresh() {
      void refresh()
      return refreshFrozenValues()
    },
  }
}

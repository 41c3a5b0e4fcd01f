// Provides the content of the item in the viewer. Content that was loaded before is available immediately.
import { useMemo } from 'react'
import { CachedQuery, queryCacheOf } from '@/features/connection/cachedQuery'
import { usePerPairingCache } from '@/features/connection/pairingCache'
import { reportRefusal } from '@/features/connection/reportRefusal'
import { useConnection, useIsComputerConnected } from '@/features/connection/useConnection'
import { usePolling } from '@/features/connection/usePolledQuery'
import { useStableQuery } from '@/features/connection/useStableQuery'
import { structuralEqual } from '@/tarn/structuralEqual'
import { useWhileVisible } from '@/ui/activity/useWhileVisible'
import { usePullToRefresh } from '@/ui/usePullToRefresh'
import {
  fetchSpaceItemContent,
  hasSeparateData,
  type SpaceItemContent,
  type SpaceItemReference,
  updateSpaceItemContent,
} from '../itemContent'

export function useSpaceItemContent(item: SpaceItemReference) {
  const { command } = useConnection()
  const { id, kind, source, output, file } = item
  const queryKey = JSON.stringify(['item', source, id, kind, file])
  const cachedQuery = usePerPairingCache(queryCacheOf).getOrCreate(queryKey, () => {
    /** Stays true after a failed request, so that the next one reads the data. */
    let shouldReadData = false
    const query: CachedQuery<SpaceItemContent> = new CachedQuery(
      async ({ forceReload = false, isOpening = false }: { forceReload?: boolean; isOpening?: boolean }) => {
        const { data } = query.snapshot()
        shouldReadData ||= isOpening
        const content = await (data && !forceReload
          ? updateSpaceItemContent(command, item, data, shouldReadData)
          : fetchSpaceItemContent(command, item))
        shouldReadData = false
        return content
      },
      output ? { output, drafts: [] } : null,
    )
    return query
  })
  // This must be called before `useStableQuery`, which then waits for this request instead of sending its own.
  useWhileVisible(() => {
    if (hasSeparateData(item, cachedQuery.snapshot().data)) void cachedQuery.refresh({ isOpening: true })
    return () => {}
  }, useIsComputerConnected() || null)
  const result = useStableQuery(cachedQuery)
  const { data, newest, showNewest } = result
  // Show the latest drafts (changes that agents suggest) immediately. They are separate from the text, so they don't
  // disturb a reader.
  const displayed = useMemo(() => data && newest && { ...data, drafts: newest.drafts }, [data, newest])
  const isOutdated = useMemo(() => !structuralEqual(displayed, newest), [displayed, newest])
  // Only poll for changes of pages. For other items, a check takes as long as loading them.
  usePolling(() => (data?.page ? cachedQuery.load() : undefined))
  const refresh = () => {
    void cachedQuery.refresh({ forceReload: true })
    return showNewest()
  }
  const pull = usePullToRefresh(refresh)
  /** Applies the computer's response to a change. */
  const updateContent = (change: Partial<SpaceItemContent>) => {
    cachedQuery.set({ drafts: [], ...cachedQuery.snapshot().data, ...change })
    void showNewest()
  }
  const reportActionFailure = (title: string, failure: unknown) =>
    reportRefusal(title, failure, { before: data, current: () => cachedQuery.snapshot().data, refresh })
  return {
    ...result,
    data: displayed,
    isOutdated,
    refresh,
    pull,
    adopt: updateContent,
    reportActionFailure,
  }
}

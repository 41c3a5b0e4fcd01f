// The name, icon, color and goal of a hub. They are stored on the phone, so that the hub's chat opens at once.
import { useEffect, useMemo } from 'react'
import { computerStores } from '@/features/connection/connectionDependencies'
import { useConnection } from '@/features/connection/useConnection'
import { id, nullable, record, type ShapeValue, text } from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'
import type { HubOverviewState } from '../hubOverviewLoader'
import { useHubs } from '../list/useHubs'

const hubSummaryShape = record({
  name: text,
  /** Id of the chat with the hub's coordinator. */
  chatId: id,
  icon: nullable(text),
  color: nullable(text),
  /** Null if only the list of hubs has loaded, which contains no goals. */
  goal: nullable(text),
})
export type HubSummary = ShapeValue<typeof hubSummaryShape>

/** Null while nothing is known about the hub, and after it was deleted. */
export function useHubSummary(hubId: string, { overview, isDeleted }: HubOverviewState): HubSummary | null {
  const { computer, connected } = useConnection()
  const computerId = computer?.id ?? ''
  const computerStore = useMemo(() => computerStores.of(computerId), [computerId])
  const storeName = `hub/${hubId}`
  const storedSummary = useMemo(
    () => computerStore.read(storeName, hubSummaryShape),
    [computerStore, storeName],
  )
  const loadedSummary = useMemo(
    () =>
      overview?.coordinatorThreadId
        ? {
            name: overview.name,
            chatId: overview.coordinatorThreadId,
            icon: overview.coordinatorIcon,
            color: overview.coordinatorColor,
            goal: overview.config?.goal ?? '',
          }
        : null,
    [overview],
  )
  const { hubs, error: listError, refresh } = useHubs(false)
  const goal = (loadedSummary ?? storedSummary)?.goal ?? null
  const listedSummary = useMemo(() => {
    const hub = hubs?.find(({ id }) => id === hubId)
    if (!hub?.coordinatorThreadId) return null
    const { name, coordinatorThreadId: chatId, coordinatorIcon: icon, coordinatorColor: color } = hub
    return { name, chatId, icon, color, goal }
  }, [hubs, hubId, goal])
  // Prefer the data from the list of hubs, because the hub itself may not have been reloaded since the last visit. If
  // the two differ, the list may be the older one, so reload it, and again after each change of the hub. If that fails,
  // use the hub's own data.
  const summaryMissingInList =
    connected && listedSummary !== null && !structuralEqual(loadedSummary, listedSummary)
      ? loadedSummary
      : null
  useEffect(() => {
    if (summaryMissingInList) void refresh()
  }, [summaryMissingInList, refresh])
  useEffect(() => {
    if (loadedSummary || isDeleted) computerStore.write(storeName, isDeleted ? null : loadedSummary)
  }, [computerStore, storeName, loadedSummary, isDeleted])
  if (isDeleted) return null
  return (listError ? loadedSummary : null) ?? listedSummary ?? loadedSummary ?? storedSummary
}

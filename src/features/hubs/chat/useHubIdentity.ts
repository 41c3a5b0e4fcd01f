// What a hub's chat shows of the hub. The phone keeps it, so that the chat opens at once, and without the computer too.
import { useEffect, useMemo } from 'react'
import { computerStores } from '@/features/connection/phoneServices'
import { useConnection } from '@/features/connection/useConnection'
import { id, nullable, record, type ShapeValue, text } from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'
import type { HubOverviewState } from '../hubOverviewLoader'
import { useHubs } from '../list/useHubs'

const hubIdentityShape = record({
  name: text,
  /** Its coordinator's. */
  chatId: id,
  icon: nullable(text),
  color: nullable(text),
  /** Null while only the list of hubs told of it. */
  goal: nullable(text),
})
export type HubIdentity = ShapeValue<typeof hubIdentityShape>

/** Null until anything was known of it, and once it is gone. */
export function useHubIdentity(hubId: string, { overview, isGone }: HubOverviewState): HubIdentity | null {
  const { computer, connected } = useConnection()
  const computerId = computer?.id ?? ''
  const computerStore = useMemo(() => computerStores.of(computerId), [computerId])
  const storeName = `hub/${hubId}`
  const storedIdentity = useMemo(
    () => computerStore.read(storeName, hubIdentityShape),
    [computerStore, storeName],
  )
  const loadedIdentity = useMemo(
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
  const { hubs, refresh } = useHubs(false)
  const goal = (loadedIdentity ?? storedIdentity)?.goal ?? null
  const listedIdentity = useMemo(() => {
    const hub = hubs?.find(({ id }) => id === hubId)
    if (!hub?.coordinatorThreadId) return null
    const { name, coordinatorThreadId: chatId, coordinatorIcon: icon, coordinatorColor: color } = hub
    return { name, chatId, icon, color, goal }
  }, [hubs, hubId, goal])
  // The list is read whenever somebody looks at it, the hub only in its own pages. Where they differ, the list is read
  // again, so that it always has the newest word.
  const isListOutdated =
    connected &&
    loadedIdentity !== null &&
    listedIdentity !== null &&
    !structuralEqual(loadedIdentity, listedIdentity)
  useEffect(() => {
    if (isListOutdated) void refresh()
  }, [isListOutdated, refresh])
  useEffect(() => {
    if (loadedIdentity || isGone) computerStore.write(storeName, isGone ? null : loadedIdentity)
  }, [computerStore, storeName, loadedIdentity, isGone])
  return isGone ? null : (listedIdentity ?? loadedIdentity ?? storedIdentity)
}

// What a hub's chat shows of the hub. The phone keeps it, so that the chat opens at once, and without the computer too.
import { useEffect, useMemo } from 'react'
import { computerMemory } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { id, nullable, record, type Shaped, text } from '@/tarn/shapes/shapes'
import type { KnownHub } from '../hubReader'
import { useHubs } from '../list/useHubs'

const hubFace = record({
  name: text,
  /** Its coordinator's. */
  chatId: id,
  icon: nullable(text),
  color: nullable(text),
  /** Null while only the list of hubs told of it. */
  goal: nullable(text),
})
export type HubFace = Shaped<typeof hubFace>

/** Null until anything was known of it, and once it is gone. */
export function useHubFace(hubId: string, { overview, isGone }: KnownHub): HubFace | null {
  const computerId = useConnection().computer?.id ?? ''
  const memory = useMemo(() => computerMemory.of(computerId), [computerId])
  const place = `hub/${hubId}`
  const kept = useMemo(() => memory.read(place, hubFace), [memory, place])
  const face = useMemo(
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
  const { hubs } = useHubs(false)
  const listed = useMemo(() => {
    const hub = hubs?.find(({ id }) => id === hubId)
    if (!hub?.coordinatorThreadId) return null
    const { name, coordinatorThreadId: chatId, coordinatorIcon: icon, coordinatorColor: color } = hub
    return { name, chatId, icon, color, goal: null }
  }, [hubs, hubId])
  useEffect(() => {
    if (face || isGone) memory.keep(place, isGone ? null : face)
  }, [memory, place, face, isGone])
  return isGone ? null : (face ?? kept ?? listed)
}

// What a hub's chat shows of the hub. The phone keeps it, so that the chat opens at once, and without the computer too.
import { useEffect, useMemo } from 'react'
import { computerMemory } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { id, nullable, record, type Shaped, text } from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'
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
  const { computer, connected } = useConnection()
  const computerId = computer?.id ?? ''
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
  const { hubs, refresh } = useHubs(false)
  const goal = (face ?? kept)?.goal ?? null
  const listed = useMemo(() => {
    const hub = hubs?.find(({ id }) => id === hubId)
    if (!hub?.coordinatorThreadId) return null
    const { name, coordinatorThreadId: chatId, coordinatorIcon: icon, coordinatorColor: color } = hub
    return { name, chatId, icon, color, goal }
  }, [hubs, hubId, goal])
  // The list is read whenever somebody looks at it, the hub only in its own pages. Where they differ, the list is read
  // again, so that it always has the newest word.
  const isAnother = connected && face !== null && listed !== null && !structuralEqual(face, listed)
  useEffect(() => {
    if (isAnother) void refresh()
  }, [isAnother, refresh])
  useEffect(() => {
    if (face || isGone) memory.keep(place, isGone ? null : face)
  }, [memory, place, face, isGone])
  return isGone ? null : (listed ?? face ?? kept)
}

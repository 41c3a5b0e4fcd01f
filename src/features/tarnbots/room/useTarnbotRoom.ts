import { useIsFocused } from 'expo-router'
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { computerMemory } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { systemClock } from '@/tarn/clock'
import { useAppActive } from '@/ui/activity/appActive'
import { useStableCallback } from '@/ui/useStableCallback'
import { keepView, readKeptView } from './keptViews'
import { type KnownRoom, RoomReader } from './roomReader'

/** The caller is made anew for another room. */
export function useTarnbotRoom(roomId: string): KnownRoom & Pick<RoomReader, 'refresh'> {
  const { command, connected, computer } = useConnection()
  const computerId = computer?.id
  const memory = useMemo(() => (computerId ? computerMemory.of(computerId) : null), [computerId])
  const [reader] = useState(() => {
    const read = () => command('tarnbot.room', { roomId })
    return new RoomReader(systemClock, read, memory && readKeptView(memory, roomId))
  })
  const focused = useIsFocused()
  const reads = useAppActive() && focused && connected
  useEffect(() => (reads ? reader.follow() : undefined), [reads, reader])
  const known = useSyncExternalStore(reader.subscribe, reader.snapshot, reader.snapshot)
  const { view } = known
  // While its members work, it changes with every word: then only whole lines are worth keeping.
  const news = view?.working ? view.entries.findLast(({ streaming }) => !streaming)?.id : view
  const keep = useStableCallback(() => {
    if (view && memory) keepView(memory, view)
  })
  useEffect(() => {
    if (connected && news) keep()
  }, [connected, news, keep])
  return { ...known, refresh: reader.refresh }
}

import { useIsFocused } from 'expo-router'
import { useEffect, useState, useSyncExternalStore } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { systemClock } from '@/tarn/clock'
import { useAppActive } from '@/ui/activity/appActive'
import { type KnownRoom, RoomReader } from './roomReader'

/** The caller is made anew for another room. */
export function useTarnbotRoom(roomId: string): KnownRoom & Pick<RoomReader, 'refresh'> {
  const { command, connected } = useConnection()
  const [reader] = useState(() => new RoomReader(systemClock, () => command('tarnbot.room', { roomId })))
  const focused = useIsFocused()
  const reads = useAppActive() && focused && connected
  useEffect(() => (reads ? reader.follow() : undefined), [reads, reader])
  const known = useSyncExternalStore(reader.subscribe, reader.snapshot, reader.snapshot)
  return { ...known, refresh: reader.refresh }
}

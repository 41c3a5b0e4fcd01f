// Tarnbots and rooms as the user has arranged them, for every list that shows them.

import { useCallback, useEffect, useMemo, useSyncExternalStore } from 'react'
import { perPairing, useOfPairing } from '@/features/connection/perPairing'
import { computerMemory } from '@/features/connection/thisPhone'
import { useComputerId, useConnected } from '@/features/connection/useConnection'
import { usePostFirstPaint } from '@/features/shell/stack/usePostFirstPaint'
import type { Tarnbot, TarnbotRoom } from '@/tarn/adapter/records'
import { systemClock } from '@/tarn/clock'
import type { TarnbotPrefs } from '@/tarn/tarnbots/preferences'
import { type RosterSection, rosterSections } from '@/tarn/tarnbots/roster'
import { isAppActive, useAppActive } from '@/ui/activity/appActive'
import { tarnbotPrefsOf, useTarnbotPrefs } from './preferences'
import { type KnownRooms, ROOMS_POLL_MS, RoomsStore } from './roomsStore'

const roomsOf = perPairing(({ command, computer }) => {
  const memory = computerMemory.of(computer?.id ?? '')
  return new RoomsStore({ clock: systemClock, command, isAppActive, memory })
})

/** For a change of a room that the lists shall know of before the screen goes on. */
export const useRefreshRooms = (): RoomsStore['refresh'] => useOfPairing(roomsOf).refresh

export function useTarnbotRooms(): KnownRooms {
  const rooms = useOfPairing(roomsOf)
  const connected = useConnected()
  const reads = useAppActive() && connected
  useEffect(() => (reads ? rooms.readAlong() : undefined), [reads, rooms])
  return useSyncExternalStore(rooms.subscribe, rooms.snapshot, rooms.snapshot)
}

/**
 * For news behind another app, where no screen reads the rooms: as long as the system lets this one run, and somebody
 * wants to be told.
 */
export function useRoomsBehind(wanted: boolean): KnownRooms {
  const rooms = useOfPairing(roomsOf)
  const connected = useConnected()
  const reads = !useAppActive() && wanted && connected
  useEffect(
    () => (reads ? systemClock.every(ROOMS_POLL_MS, () => void rooms.refresh()) : undefined),
    [reads, rooms],
  )
  return useSyncExternalStore(rooms.subscribe, rooms.snapshot, rooms.snapshot)
}

/** Whether a room waits for the user or has news, for marks that are drawn again only when that changes. */
export function useAnyRoomNeedsYou(): boolean {
  const computerId = useComputerId()
  const rooms = useOfPairing(roomsOf)
  // The first frame waits for no list of rooms.
  const reads = [usePostFirstPaint(), useAppActive(), useConnected()].every(Boolean)
  useEffect(() => (reads ? rooms.readAlong() : undefined), [reads, rooms])
  const isNeeded = () => {
    const isNews = isUnread(tarnbotPrefsOf(computerId).get().roomSeen)
    return rooms.snapshot().rooms.some(room => room.waiting || isNews(room))
  }
  const subscribeToBoth = useCallback(
    (listener: () => void) => {
      const stops = [rooms.subscribe(listener), tarnbotPrefsOf(computerId).subscribe(listener)]
      return () => {
        for (const stop of stops) stop()
      }
    },
    [rooms, computerId],
  )
  return useSyncExternalStore(subscribeToBoth, isNeeded, isNeeded)
}

interface TarnbotRoster {
  rooms: readonly TarnbotRoom[]
  /** By id: something was said there that the user has not seen. */
  unreadRooms: ReadonlySet<string>
}

export function useTarnbotRoster(): TarnbotRoster {
  const { rooms } = useTarnbotRooms()
  const [{ roomSeen }] = useTarnbotPrefs()
  const unreadRooms = useMemo(
    () => new Set(rooms.filter(isUnread(roomSeen)).map(({ id }) => id)),
    [rooms, roomSeen],
  )
  return useMemo(() => ({ rooms, unreadRooms }), [rooms, unreadRooms])
}

const isUnread =
  (seen: TarnbotPrefs['roomSeen']) =>
  ({ id, working, lastMessage, lastCarries, lastActiveAt }: TarnbotRoom) =>
    !working &&
    (lastMessage !== '' || lastCarries !== null) &&
    (!Object.hasOwn(seen, id) || lastActiveAt > (seen[id] ?? 0))

interface RosterQuery {
  query: string
  showHidden: boolean
  archived: readonly Tarnbot[]
}

export function useRosterSections(
  tarnbots: readonly Tarnbot[],
  rooms: readonly TarnbotRoom[],
  { query, showHidden, archived }: RosterQuery,
): RosterSection[] {
  const [{ leadId, folders, folderByConversation, hiddenKeys }] = useTarnbotPrefs()
  return useMemo(
    () =>
      rosterSections({
        tarnbots: [...tarnbots, ...archived],
        rooms,
        leadId,
        folders,
        folderByConversation,
        hiddenKeys,
        showHidden,
        query,
      }),
    [tarnbots, archived, rooms, leadId, folders, folderByConversation, hiddenKeys, showHidden, query],
  )
}

// Tarnbots and rooms in the user's own arrangement, for every list that shows them.

import { useCallback, useEffect, useMemo, useSyncExternalStore } from 'react'
import { adapterFor, computerStores } from '@/features/connection/connectionDependencies'
import { cachePerPairing, usePerPairingCache } from '@/features/connection/pairingCache'
import { useComputerId, useConnection, useIsComputerConnected } from '@/features/connection/useConnection'
import { usePostFirstPaint } from '@/features/shell/stack/usePostFirstPaint'
import type { Tarnbot, TarnbotRoom } from '@/tarn/adapter/workspaceCatalog'
import { systemClock } from '@/tarn/clock'
import { isRoomUnread, roomNeedsAttention } from '@/tarn/tarnbots/tarnbotListPreferences'
import { type RosterSection, rosterSections } from '@/tarn/tarnbots/tarnbotListSections'
import { isAppActive, useAppActive } from '@/ui/activity/appActive'
import { type TarnbotRoomListState, TarnbotRoomsStore } from './roomsStore'
import { tarnbotPrefsOf, useTarnbotPrefs } from './tarnbotPrefs'

const roomsStoreCache = cachePerPairing(({ command, computer }) => {
  const memory = computerStores.of(computer?.id ?? '')
  return new TarnbotRoomsStore({ clock: systemClock, command, isAppActive, computerStore: memory })
})

/**
 * Returns a function that loads the rooms again. Call it after changing a room, so that the lists are up to date before
 * the screen continues.
 */
export const useRefreshTarnbotRooms = (): TarnbotRoomsStore['refresh'] =>
  usePerPairingCache(roomsStoreCache).refresh

export function useTarnbotRooms(): TarnbotRoomListState {
  const roomsStore = usePerPairingCache(roomsStoreCache)
  const connected = useIsComputerConnected()
  const shouldPoll = useAppActive() && connected
  useEffect(() => (shouldPoll ? roomsStore.startPolling() : undefined), [shouldPoll, roomsStore])
  return useSyncExternalStore(roomsStore.subscribe, roomsStore.snapshot, roomsStore.snapshot)
}

/**
 * Returns the rooms and updates them while the app is in the background, for notifications. This works only as long as
 * the system keeps the app running.
 */
export function useTarnbotRoomsForNotifications(enabled: boolean): TarnbotRoomListState {
  const roomsStore = usePerPairingCache(roomsStoreCache)
  const connected = useIsComputerConnected()
  const { pairing } = useConnection()
  const shouldPoll = !useAppActive() && enabled && connected
  useEffect(
    () => (shouldPoll && pairing ? roomsStore.startPollingInBackground(adapterFor(pairing).live) : undefined),
    [shouldPoll, pairing, roomsStore],
  )
  return useSyncExternalStore(roomsStore.subscribe, roomsStore.snapshot, roomsStore.snapshot)
}

/**
 * Whether a room is waiting for the user or has unread messages. Ignores unread messages in rooms that the user has
 * hidden. For badges, which re-render only when this changes.
 */
export function useAnyRoomNeedsAttention(): boolean {
  const computerId = useComputerId()
  const roomsStore = usePerPairingCache(roomsStoreCache)
  // Don't load the rooms before the first frame.
  const shouldPoll = [usePostFirstPaint(), useAppActive(), useIsComputerConnected()].every(Boolean)
  useEffect(() => (shouldPoll ? roomsStore.startPolling() : undefined), [shouldPoll, roomsStore])
  const needsUser = () => {
    const prefs = tarnbotPrefsOf(computerId).get()
    return roomsStore.snapshot().rooms.some(room => roomNeedsAttention(room, prefs))
  }
  const subscribeToBoth = useCallback(
    (listener: () => void) => {
      const stops = [roomsStore.subscribe(listener), tarnbotPrefsOf(computerId).subscribe(listener)]
      return () => {
        for (const stop of stops) stop()
      }
    },
    [roomsStore, computerId],
  )
  return useSyncExternalStore(subscribeToBoth, needsUser, needsUser)
}

interface TarnbotRoster {
  rooms: readonly TarnbotRoom[]
  /** Ids of the rooms with messages that the user hasn't seen. */
  unreadRooms: ReadonlySet<string>
}

export function useTarnbotRoster(): TarnbotRoster {
  const { rooms } = useTarnbotRooms()
  const [{ roomSeen }] = useTarnbotPrefs()
  const unreadRooms = useMemo(
    () => new Set(rooms.filter(room => isRoomUnread(room, roomSeen)).map(({ id }) => id)),
    [rooms, roomSeen],
  )
  return useMemo(() => ({ rooms, unreadRooms }), [rooms, unreadRooms])
}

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

/*
 * Connects a screen to the store of one room: the store starts with the view saved on the phone,
 * if there is one, and each change of its state renders the screen again. It polls only while the
 * app is active, the screen is focused and the computer is connected. Views that arrive while
 * connected are saved again for the next start.
 */
import { useIsFocused } from 'expo-router'
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { computerStores } from '@/features/connection/connectionDependencies'
import { useConnection } from '@/features/connection/useConnection'
import { systemClock } from '@/tarn/clock'
import { useAppActive } from '@/ui/activity/appActive'
import { useStableCallback } from '@/ui/useStableCallback'
import { readStoredRoomView, storeRoomViewOnPhone } from './storedRoomViews'
import { type TarnbotRoomState, TarnbotRoomStore } from './tarnbotRoomStore'

/**
 * Returns the current state of a room. Later changes of `roomId` are ignored, so callers need a different `key` for
 * each room.
 */
export function useTarnbotRoom(
  roomId: string,
): TarnbotRoomState & Pick<TarnbotRoomStore, 'refresh' | 'reloadUntilLoaded'> {
  const { command, connected, computer } = useConnection()
  const computerId = computer?.id
  const computerStore = useMemo(() => (computerId ? computerStores.of(computerId) : null), [computerId])
  // The initializer runs only on the first render, so the store keeps its identity and the saved
  // view is read once.
  const [viewStore] = useState(() => {
    const fetchRoom = () => command('tarnbot.room', { roomId })
    return new TarnbotRoomStore(
      systemClock,
      fetchRoom,
      computerStore && readStoredRoomView(computerStore, roomId),
    )
  })
  const focused = useIsFocused()
  const shouldPoll = useAppActive() && focused && connected
  useEffect(() => (shouldPoll ? viewStore.startPolling() : undefined), [shouldPoll, viewStore])
  const state = useSyncExternalStore(viewStore.subscribe, viewStore.snapshot, viewStore.snapshot)
  const { view } = state
  // While members are working, the view changes every second. Store it only when another message is complete.
  const storeTrigger = view?.working ? view.entries.findLast(({ streaming }) => !streaming)?.id : view
  const storeCurrentView = useStableCallback(() => {
    if (view && computerStore) storeRoomViewOnPhone(computerStore, view)
  })
  // With a complete entry `a` and a streaming entry `b`, the trigger stays `a` however often the
  // view changes, and becomes `b` once that is complete. The stable callback isn't meant to
  // retrigger this effect itself.
  useEffect(() => {
    if (connected && storeTrigger) storeCurrentView()
  }, [connected, storeTrigger, storeCurrentView])
  const { refresh, reloadUntilLoaded } = viewStore
  return { ...state, refresh, reloadUntilLoaded }
}

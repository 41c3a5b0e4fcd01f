// The space of the paired computer, as every screen that lists it reads it.
import { useFocusEffect } from 'expo-router'
import { useCallback, useSyncExternalStore } from 'react'
import { perPairing, useOfPairing } from '@/features/connection/perPairing'
import { computerMemory } from '@/features/connection/thisPhone'
import { useConnected } from '@/features/connection/useConnection'
import { useWhenBack } from '@/features/connection/useWhenBack'
import { afterPaint } from '@/ui/activity/afterPaint'
import { timedInTab } from '@/ui/perf/useTabWork'
import { SpaceShelf } from '../shelf'

export const shelfOf = perPairing(
  ({ command, computer }) => new SpaceShelf(command, computerMemory.of(computer?.id ?? '')),
)

export const useShelf = (): SpaceShelf => useOfPairing(shelfOf)

export function useShelfState(shelf: SpaceShelf) {
  return useSyncExternalStore(shelf.subscribe, shelf.snapshot, shelf.snapshot)
}

/** Reads the space whenever the screen comes into sight, and when the computer is back. */
export function useFreshShelf(shelf: SpaceShelf): void {
  const connected = useConnected()
  useFocusEffect(
    useCallback(() => {
      // What is known shows first.
      if (connected) return afterPaint(() => void timedInTab('space-rpc', () => shelf.load()))
    }, [connected, shelf]),
  )
  useWhenBack(useShelfState(shelf).error !== null, () => void shelf.load())
}

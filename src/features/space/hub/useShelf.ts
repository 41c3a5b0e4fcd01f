// The space of the paired computer, as every screen that lists it reads it.
import { useFocusEffect } from 'expo-router'
import { useCallback, useSyncExternalStore } from 'react'
import { computerMemory } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { useWhenBack } from '@/features/connection/useWhenBack'
import type { Command } from '@/tarn/methods/vocabulary'
import { afterPaint } from '@/ui/activity/afterPaint'
import { SpaceShelf } from '../shelf'

let held: { deviceKey: string; shelf: SpaceShelf } | null = null

/** One for each pairing, so that a later visit begins where the last one ended. */
export function shelfOf(deviceKey: string, computerId: string, command: Command): SpaceShelf {
  if (held?.deviceKey !== deviceKey)
    held = { deviceKey, shelf: new SpaceShelf(command, computerMemory.of(computerId)) }
  return held.shelf
}

export function useShelf(): SpaceShelf {
  const { deviceKey, computer, command } = useConnection()
  return shelfOf(deviceKey, computer?.id ?? '', command)
}

export function useShelfState(shelf: SpaceShelf) {
  return useSyncExternalStore(shelf.subscribe, shelf.snapshot, shelf.snapshot)
}

/** Reads the space whenever the screen comes into sight, and when the link comes back. */
export function useFreshShelf(shelf: SpaceShelf): void {
  const { pairing } = useConnection()
  const isPaired = pairing !== null
  useFocusEffect(
    useCallback(() => {
      // At start the stored pairing is still being read; and what is known shows first.
      if (isPaired) return afterPaint(() => void shelf.load())
    }, [isPaired, shelf]),
  )
  useWhenBack(() => void shelf.load())
}

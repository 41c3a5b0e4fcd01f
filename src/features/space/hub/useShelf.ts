// The space of the paired computer, as every screen that lists it reads it.
import { useSyncExternalStore } from 'react'
import { perPairing, useOfPairing } from '@/features/connection/perPairing'
import { Question } from '@/features/connection/question'
import { computerMemory } from '@/features/connection/thisPhone'
import { useAnswer } from '@/features/connection/useRemote'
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

const readingOf = perPairing(
  connection =>
    new Question(async () => {
      const shelf = shelfOf(connection)
      // What is known shows first.
      await new Promise<void>(afterPaint)
      await timedInTab('space-rpc', () => shelf.load())
      const { error } = shelf.snapshot()
      if (error !== null) throw error
      return true
    }),
)

/** Reads the space whenever its place comes into sight, and when the computer is back. */
export function useFreshShelf(): void {
  useAnswer(useOfPairing(readingOf))
}

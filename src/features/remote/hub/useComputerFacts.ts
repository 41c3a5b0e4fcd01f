// The facts of the paired computer on a screen that is looked at.
import { useFocusEffect } from 'expo-router'
import { useCallback, useSyncExternalStore } from 'react'
import { perPairing, useOfPairing } from '@/features/connection/perPairing'
import { computerMemory } from '@/features/connection/thisPhone'
import { useConnected } from '@/features/connection/useConnection'
import { afterPaint } from '@/ui/activity/afterPaint'
import { useAppActive } from '@/ui/activity/appActive'
import { timedInTab } from '@/ui/perf/useTabWork'
import { ComputerFactsStore } from './computerFacts'

/** After a question without an answer, and while the screen can't be shown. */
const AGAIN_MS = 5000

export const factsOf = perPairing(
  ({ command, computer }) => new ComputerFactsStore(command, computerMemory.of(computer?.id ?? '')),
)

/** Asked when the screen shows, when the link opens, and when the app comes back: the user may have been there. */
export function useComputerFacts() {
  const facts = useOfPairing(factsOf)
  const isLooking = [useAppActive(), useConnected()].every(Boolean)
  useFocusEffect(
    useCallback(() => {
      if (!isLooking) return
      let again: ReturnType<typeof setTimeout> | undefined
      let isOver = false
      const load = async () => {
        const hasAnswered = await timedInTab('computer-rpc', () => facts.load())
        if (hasAnswered) lookAgain()
        else if (!isOver) again = setTimeout(load, AGAIN_MS)
      }
      const lookAgain = () => {
        if (!isOver && facts.mayBeAllowed)
          again = setTimeout(() => void facts.look().then(lookAgain), AGAIN_MS)
      }
      const stop = afterPaint(() => void load())
      return () => {
        isOver = true
        stop()
        clearTimeout(again)
      }
    }, [facts, isLooking]),
  )
  return { facts, now: useSyncExternalStore(facts.subscribe, facts.snapshot, facts.snapshot) }
}

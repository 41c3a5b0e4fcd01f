// The facts of the paired computer on a screen that is looked at.
import { useFocusEffect } from 'expo-router'
import { useCallback, useSyncExternalStore } from 'react'
import { computerMemory } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import type { Command } from '@/tarn/methods/vocabulary'
import { afterPaint } from '@/ui/activity/afterPaint'
import { useAppActive } from '@/ui/activity/appActive'
import { ComputerFactsStore } from './computerFacts'

/** After a question without an answer. */
const AGAIN_MS = 5000

let held: { deviceKey: string; facts: ComputerFactsStore } | null = null

export function factsOf(deviceKey: string, computerId: string, command: Command): ComputerFactsStore {
  if (held?.deviceKey !== deviceKey)
    held = { deviceKey, facts: new ComputerFactsStore(command, computerMemory.of(computerId)) }
  return held.facts
}

/** Asked when the screen shows, when the link opens, and when the app comes back: the user may have been there. */
export function useComputerFacts() {
  const { deviceKey, computer, command, connected } = useConnection()
  const facts = factsOf(deviceKey, computer?.id ?? '', command)
  const isLooking = useAppActive() && connected
  useFocusEffect(
    useCallback(() => {
      if (!isLooking) return
      let again: ReturnType<typeof setTimeout> | undefined
      let isOver = false
      const load = async () => {
        const hasAnswered = await facts.load()
        if (!hasAnswered && !isOver) again = setTimeout(load, AGAIN_MS)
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

// Learns how tall the composer is at rest, and tells how much it has grown since.
import { useEffect, useRef, useState } from 'react'
import { reconcileComposerHeight } from '@/features/shell/frame/frameLayout'
import type { ComposerGrowthSource } from '@/features/shell/frame/sessionLayout'
import { type SharedValue, useSharedValue } from '@/platform/motion'
import { createListeners } from '@/ui/listeners'

type Heights = Readonly<Record<string, number>>

/** Of each page's composer. Outlives the frame: one that is mounted again is settled on its first drawing. */
let savedRestingHeights: Heights = {}

export interface ComposerHeightTracker {
  /** Of a page's composer: until that was measured, any other's, and 0 before the first. */
  restingHeightOf: (page: string) => number
  growth: ComposerGrowthSource
  animatedGrowth: SharedValue<number>
  setMeasuredHeight: (height: number) => void
}

export function useComposerHeight(
  page: string,
  hasComposer: boolean,
  windowSize: string,
): ComposerHeightTracker {
  const [restingHeights, setRestingHeights] = useState(savedRestingHeights)
  const animatedGrowth = useSharedValue(0)
  const currentRestingHeight = useRef<number | null>(null)
  const [growth] = useState(createGrowth)

  // A turned phone, or another kind of screen, gives the composer another height at rest.
  // biome-ignore lint/correctness/useExhaustiveDependencies: they are what makes the learned height stale
  useEffect(() => {
    currentRestingHeight.current = null
    if (hasComposer) return
    growth.set(0)
    animatedGrowth.set(0)
  }, [page, hasComposer, windowSize, growth, animatedGrowth])

  const setMeasuredHeight = (height: number) => {
    if (Math.round(height) <= 0) return
    const next = reconcileComposerHeight(currentRestingHeight.current, height)
    currentRestingHeight.current = next.resting
    if (next.rebased) {
      savedRestingHeights = { ...savedRestingHeights, [page]: next.resting }
      setRestingHeights(savedRestingHeights)
    }
    // Phones take the display's own value over a moment later: until then it reads as it was.
    if (next.growth !== growth.current()) animatedGrowth.set(next.growth)
    growth.set(next.growth)
  }
  const restingHeightOf = (of: string) => restingHeights[of] ?? Object.values(restingHeights)[0] ?? 0
  return { restingHeightOf, growth, animatedGrowth, setMeasuredHeight }
}

function createGrowth() {
  const listeners = createListeners()
  let value = 0
  return {
    subscribe: listeners.subscribe,
    current: () => value,
    set(next: number) {
      if (next === value) return
      value = next
      listeners.notify()
    },
  }
}

// Measures the composer: its smallest height, called resting height, and how much taller it is now.
import { useEffect, useRef, useState } from 'react'
import { reconcileComposerHeight } from '@/features/shell/frame/headerAndFooterLayout'
import type { ObservableExtraComposerHeight } from '@/features/shell/frame/sessionScreenLayout'
import { type SharedValue, useSharedValue } from '@/platform/motion'
import { createListeners } from '@/ui/listeners'

type Heights = Readonly<Record<string, number>>

/**
 * The resting height of each page's composer. Kept outside the component, so that a new frame starts with the right
 * layout.
 */
let savedRestingHeights: Heights = {}

export interface ComposerHeightTracker {
  /** Resting height of a page's composer. If it hasn't been measured, the height of another page's composer, or 0. */
  restingHeightOf: (page: string) => number
  /** How much taller the composer is than at rest. */
  growth: ObservableExtraComposerHeight
  /** Same as `growth`, for animations. */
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

  // Measure the resting height again after a rotation and on another kind of screen, because the composer has a
  // different height there.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of these values makes the measured height outdated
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
    // Compare with `growth`, because on phones `animatedGrowth` still returns its old value for a moment after it was
    // set.
    if (next.growth !== growth.current()) animatedGrowth.set(next.growth)
    growth.set(next.growth)
  }
  const restingHeightOf = (tabPage: string) =>
    restingHeights[tabPage] ?? Object.values(restingHeights)[0] ?? 0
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

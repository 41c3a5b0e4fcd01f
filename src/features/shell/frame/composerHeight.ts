// Learns how tall the composer is at rest, and tells how much it has grown since.
import { useEffect, useRef, useState } from 'react'
import { type SharedValue, useSharedValue } from '@/platform/motion'
import { createListeners } from '@/ui/listeners'
import { reconcileComposerHeight } from './layoutRules'
import type { Growth } from './sessionLayout'

/** Outlives the frame: one that is mounted again is settled on its first drawing. */
let lastResting = 0

export interface ComposerHeightTracker {
  /** 0 until a composer was ever measured. */
  resting: number
  growth: Growth
  animatedGrowth: SharedValue<number>
  measure: (height: number) => void
}

export function useComposerHeight(hasComposer: boolean, windowSize: string): ComposerHeightTracker {
  const [resting, setResting] = useState(lastResting)
  const animatedGrowth = useSharedValue(0)
  const learned = useRef<number | null>(null)
  const [growth] = useState(createGrowth)

  // A turned phone, or another kind of screen, gives the composer another height at rest.
  // biome-ignore lint/correctness/useExhaustiveDependencies: they are what makes the learned height stale
  useEffect(() => {
    learned.current = null
    if (hasComposer) return
    growth.set(0)
    animatedGrowth.set(0)
  }, [hasComposer, windowSize, growth, animatedGrowth])

  const measure = (height: number) => {
    if (Math.round(height) <= 0) return
    const next = reconcileComposerHeight(learned.current, height)
    learned.current = next.resting
    if (next.rebased) {
      lastResting = next.resting
      setResting(next.resting)
    }
    growth.set(next.growth)
    if (animatedGrowth.get() !== next.growth) animatedGrowth.set(next.growth)
  }
  return { resting, growth, animatedGrowth, measure }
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

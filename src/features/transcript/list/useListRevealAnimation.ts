// Fades in the list as soon as it is scrolled to the right position. Slow work in the rows is delayed until then.
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { Platform } from 'react-native'
import { createTransitionGate } from '@/features/markdown/deferredWorkGate'
import type { FadeInViewHandle } from '@/platform/fadeInView'
import { markOpen, renderDone, renderStart } from '@/ui/perf/chatOpenTimingProbe'
import { resolveMotionDuration, useReduceMotion } from '@/ui/theme/animationTimings'

/** Delay between the appearance of the list and the start of slow work in the rows. */
const GATE_SETTLE_MS = 48
const REVEAL_MS = 280
const REVEAL_RISE = 10
/** Steep at the start, so that the text is readable two frames after the fade begins. */
const REVEAL_CURVE = [0.16, 1, 0.3, 1] as const

/** With `isInstant`, the list appears without an animation, because it doesn't have to be scrolled first. */
export function useListRevealAnimation(isInstant: boolean) {
  const reduceMotion = useReduceMotion()
  const [gate] = useState(createTransitionGate)
  const [opened] = useState(() => ({ current: false }))
  const view = useRef<FadeInViewHandle>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  // `renderStart`, `renderDone` and `markOpen` only measure how fast a chat opens, and only in test builds.
  const [renderStartedAt] = useState(renderStart)
  useLayoutEffect(() => {
    markOpen('tx-layout')
    renderDone(renderStartedAt, 'first')
  }, [renderStartedAt])
  const reveal = () => {
    opened.current = true
    view.current?.show()
    markOpen('settled')
    timer.current = setTimeout(gate.markSettled, GATE_SETTLE_MS)
  }
  return {
    gate,
    opened,
    reveal,
    hide: () => view.current?.hide(),
    view: {
      ref: view,
      durationMs: isInstant || Platform.OS === 'android' ? 0 : resolveMotionDuration(REVEAL_MS, reduceMotion),
      curve: REVEAL_CURVE,
      risePx: reduceMotion ? 0 : REVEAL_RISE,
    },
  }
}

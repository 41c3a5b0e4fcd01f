// The list fades in once it stands where it should; what can wait until then waits.
import { useEffect, useRef, useState } from 'react'
import { Platform } from 'react-native'
import { markOpen } from '@/ui/perf/openProbe'
import { resolveMotionDuration, useReduceMotion } from '@/ui/theme/motion'
import { createTransitionGate } from '../transitionGate'

/** From the first sight to slow work in the rows. */
const GATE_SETTLE_MS = 48
const REVEAL_MS = 280
const REVEAL_RISE = 10

/** `atOnce` when there is nothing to wait for. */
export function useAppearing(atOnce: boolean) {
  const still = useReduceMotion()
  const [gate] = useState(createTransitionGate)
  const [opened] = useState(() => ({ current: false }))
  const [shown, setShown] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  const reveal = () => {
    opened.current = true
    setShown(true)
    markOpen('settled')
    timer.current = setTimeout(gate.markSettled, GATE_SETTLE_MS)
  }
  const rise = shown || still ? 0 : REVEAL_RISE
  const style = {
    flex: 1,
    opacity: shown ? 1 : 0,
    transform: [{ translateY: rise }],
    ...(Platform.OS !== 'android' &&
      !atOnce && {
        transitionProperty: ['opacity' as const, 'transform' as const],
        transitionDuration: resolveMotionDuration(REVEAL_MS, still),
        transitionTimingFunction: 'ease-out' as const,
      }),
  }
  return { gate, opened, reveal, hide: () => setShown(false), style }
}

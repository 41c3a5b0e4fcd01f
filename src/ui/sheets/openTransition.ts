// What sheets and popovers share: each opening is a window of its own, and stays until it has left.
import { useEffect, useEffectEvent, useState } from 'react'
import { type SharedValue, useSharedValue, withTiming } from '@/platform/motion'
import { snapTiming } from '@/ui/theme/animationTimings'

interface MountedSheetWindow {
  /** The key of the window on screen, or null while there is none. Reopening replaces one that still leaves. */
  instanceKey: number | null
  onExited: () => void
}

export function useMountUntilExited(open: boolean): MountedSheetWindow {
  const [state, setState] = useState({ open, count: 1, shown: open })
  if (state.open !== open) setState({ open, count: state.count + Number(open), shown: true })
  return {
    instanceKey: state.shown ? state.count : null,
    onExited: () => setState(last => ({ ...last, shown: last.open })),
  }
}

export interface OpenCloseAnimationOptions {
  open: boolean
  /** Called once the exit has run. */
  onExited: () => void
  enterDuration: number
  exitDuration: number
  reduceMotion: boolean
}

/** Runs from 0 to 1 as the window enters and back as it leaves. */
export function useOpenAnimationProgress(transition: OpenCloseAnimationOptions): SharedValue<number> {
  const { open, enterDuration, exitDuration, reduceMotion } = transition
  const progress = useSharedValue(0)
  const onExited = useEffectEvent(transition.onExited)
  useEffect(() => {
    progress.set(withTiming(open ? 1 : 0, snapTiming(open ? enterDuration : exitDuration, reduceMotion)))
    // Nobody stops it: a page that the same tap hid would show its window leave once more on the way back.
    if (!open) setTimeout(onExited, exitDuration)
  }, [open, enterDuration, exitDuration, reduceMotion, progress])
  return progress
}

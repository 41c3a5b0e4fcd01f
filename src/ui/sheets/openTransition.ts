// Opens and closes sheets and popovers. Each opening creates a new window, which stays mounted until its exit animation
// has ended.
import { useEffect, useEffectEvent, useState } from 'react'
import { type SharedValue, useSharedValue, withTiming } from '@/platform/motion'
import { snapTiming } from '@/ui/theme/animationTimings'

interface MountedSheetWindow {
  /**
   * React key of the mounted window, or null if there is none. If a sheet is reopened while it's closing, a new window
   * replaces the old one.
   */
  instanceKey: number | null
  onExited: () => void
}

export function useDelayedUnmount(open: boolean): MountedSheetWindow {
  const [state, setState] = useState({ open, count: 1, shown: open })
  if (state.open !== open) setState({ open, count: state.count + Number(open), shown: true })
  return {
    instanceKey: state.shown ? state.count : null,
    onExited: () => setState(last => ({ ...last, shown: last.open })),
  }
}

export interface OpenCloseAnimationOptions {
  open: boolean
  /** Called when the exit animation has ended. */
  onExited: () => void
  enterDuration: number
  exitDuration: number
  reduceMotion: boolean
}

/** Returns a value that animates from 0 to 1 when the window opens, and back to 0 when it closes. */
export function useOpenAnimationProgress(transition: OpenCloseAnimationOptions): SharedValue<number> {
  const { open, enterDuration, exitDuration, reduceMotion } = transition
  const progress = useSharedValue(0)
  const onExited = useEffectEvent(transition.onExited)
  useEffect(() => {
    progress.set(withTiming(open ? 1 : 0, snapTiming(open ? enterDuration : exitDuration, reduceMotion)))
    // Never cancel this timer, even if the page is hidden in the meantime. Otherwise, the window would still be there
    // when the user returns, and close visibly.
    if (!open) setTimeout(onExited, exitDuration)
  }, [open, enterDuration, exitDuration, reduceMotion, progress])
  return progress
}

// What sheets and popovers share: each opening is a window of its own, and stays until it has left.
import { useEffect, useEffectEvent, useState } from 'react'
import { type SharedValue, useSharedValue, withTiming } from '@/platform/motion'
import { snapTiming } from '@/ui/theme/motion'

interface Openings {
  /** The key of the window on screen, or null while there is none. Reopening replaces one that still leaves. */
  current: number | null
  gone: () => void
}

export function useOpenings(open: boolean): Openings {
  const [now, setNow] = useState({ open, count: 1, shown: open })
  if (now.open !== open) setNow({ open, count: now.count + Number(open), shown: true })
  return {
    current: now.shown ? now.count : null,
    gone: () => setNow(last => ({ ...last, shown: last.open })),
  }
}

export interface Passage {
  open: boolean
  /** Called once the exit has run. */
  onGone: () => void
  enterDuration: number
  exitDuration: number
  reduceMotion: boolean
}

/** Runs from 0 to 1 as the window enters and back as it leaves. */
export function usePassage(passage: Passage): SharedValue<number> {
  const { open, enterDuration, exitDuration, reduceMotion } = passage
  const progress = useSharedValue(0)
  const leave = useEffectEvent(passage.onGone)
  useEffect(() => {
    progress.set(withTiming(open ? 1 : 0, snapTiming(open ? enterDuration : exitDuration, reduceMotion)))
    // Nobody stops it: a page that the same tap hid would show its window leave once more on the way back.
    if (!open) setTimeout(leave, exitDuration)
  }, [open, enterDuration, exitDuration, reduceMotion, progress])
  return progress
}

// True from one frame after the first drawing: for what the first frame does not need.
import { startTransition, useEffect, useState } from 'react'
import { afterPaint } from '@/ui/activity/afterPaint'

export function usePostFirstPaint(): boolean {
  const [painted, setPainted] = useState(false)
  useEffect(() => {
    // What comes then is drawn in small steps, between which the user's touches are answered.
    return afterPaint(() => startTransition(() => setPainted(true)))
  }, [])
  return painted
}

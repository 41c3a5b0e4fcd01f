// Returns true after the first paint. For everything that the first frame doesn't need.
import { startTransition, useEffect, useState } from 'react'
import { afterPaint } from '@/ui/activity/afterPaint'

export function usePostFirstPaint(): boolean {
  const [painted, setPainted] = useState(false)
  useEffect(() => {
    // In a transition, so that the app can respond to touches while the rest renders.
    return afterPaint(() => startTransition(() => setPainted(true)))
  }, [])
  return painted
}

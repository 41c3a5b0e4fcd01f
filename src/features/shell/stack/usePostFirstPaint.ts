// True from one frame after the first drawing: for what the first frame does not need.
import { startTransition, useEffect, useState } from 'react'

export function usePostFirstPaint(): boolean {
  const [painted, setPainted] = useState(false)
  useEffect(() => {
    // What comes then is drawn in small steps, between which the user's touches are answered.
    const frame = requestAnimationFrame(() => startTransition(() => setPainted(true)))
    return () => cancelAnimationFrame(frame)
  }, [])
  return painted
}

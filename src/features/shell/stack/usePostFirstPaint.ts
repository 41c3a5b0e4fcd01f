// True from one frame after the first drawing: for what the first frame does not need.
import { startTransition, useEffect, useState } from 'react'

export function usePostFirstPaint(): boolean {
  const [painted, setPainted] = useState(false)
  useEffect(() => {
    let frame = requestAnimationFrame(() => {
      // This one still comes before the first frame is painted.
      frame = requestAnimationFrame(() => {
        // What comes then is drawn in small steps, between which the user's touches are answered.
        startTransition(() => setPainted(true))
      })
    })
    return () => cancelAnimationFrame(frame)
  }, [])
  return painted
}

// True from one frame after the first drawing: for what the first frame does not need.
import { useEffect, useState } from 'react'

export function usePostFirstPaint(): boolean {
  const [painted, setPainted] = useState(false)
  useEffect(() => {
    const frame = requestAnimationFrame(() => setPainted(true))
    return () => cancelAnimationFrame(frame)
  }, [])
  return painted
}

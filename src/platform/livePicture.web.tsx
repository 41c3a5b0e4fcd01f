// The browser's twin. An image element shows its picture until the next one is there, so nothing flickers.
import { useLayoutEffect, useRef } from 'react'
import type { LiveFrames, LivePictureProps } from './livePicture'

export type { LiveFrames, LivePictureProps }

export function LivePicture({ frames, label }: LivePictureProps) {
  const picture = useRef<HTMLImageElement>(null)
  useLayoutEffect(() => {
    const follow = () => {
      const uri = frames.snapshot()
      if (uri && picture.current) picture.current.src = uri
    }
    follow()
    return frames.subscribe(follow)
  }, [frames])
  return <img ref={picture} alt={label} draggable={false} style={WHOLE} />
}

const WHOLE = { width: '100%', height: '100%', objectFit: 'contain' } as const

// The browser's twin.
import { useImperativeHandle, useRef, useState } from 'react'
import type { AppearingHandle, AppearingProps } from './appearing'

export type { AppearingHandle, AppearingProps }

export function Appearing({ ref, children, testID, duration, curve, rise }: AppearingProps) {
  const box = useRef<HTMLDivElement>(null)
  const [hidden] = useState({ opacity: '0', transform: `translateY(${rise}px)` })
  useImperativeHandle(ref, () => ({
    show() {
      if (!box.current) return
      Object.assign(box.current.style, { opacity: '1', transform: 'none' })
      const fade = box.current.animate?.([hidden, {}], { duration, easing: `cubic-bezier(${curve.join()})` })
      // Left to itself it begins when the browser has painted everything: a slow one would show nothing meanwhile.
      if (fade) fade.startTime = document.timeline.currentTime
    },
    hide: () => Object.assign(box.current?.style ?? {}, hidden),
  }))
  return (
    <div ref={box} style={{ ...FILLING, ...hidden }} data-testid={testID}>
      {children}
    </div>
  )
}

const FILLING = { position: 'relative', flex: '1 1 0%', minHeight: 0 } as const

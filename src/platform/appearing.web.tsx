// The browser's twin.
import { useImperativeHandle, useRef, useState } from 'react'
import type { AppearingHandle, AppearingProps } from './appearing'
import { Easing } from './browserMotion/easing'
import { Passage } from './browserMotion/passages'
import { ReduceMotion } from './browserMotion/reducedMotion'

export type { AppearingHandle, AppearingProps }

export function Appearing({ ref, children, testID, duration, curve, rise }: AppearingProps) {
  const box = useRef<HTMLDivElement>(null)
  const [hidden] = useState({ opacity: '0', transform: `translateY(${rise}px)` })
  const fade = useRef<Animation>(undefined)
  const [openedAt] = useState(() => performance.now())
  const askedAt = useRef(openedAt)
  useImperativeHandle(ref, () => ({
    show() {
      if (!box.current) return
      Object.assign(box.current.style, { opacity: '1', transform: 'none' })
      // Whether motion is reduced has been decided by whoever gave the duration.
      const look = new Passage([hidden, {}]).duration(duration).easing(Easing.bezier(...curve))
      const fading = look.reduceMotion(ReduceMotion.Never).play(box.current)
      fade.current = fading
      // It began when the content was asked for: a slow browser, which needed that time to draw it, would otherwise
      // keep the reader waiting a second time.
      if (fading) fading.startTime = Number(fading.startTime) - (performance.now() - askedAt.current)
    },
    hide() {
      askedAt.current = performance.now()
      // Or it would show until its end what is being changed.
      fade.current?.cancel()
      Object.assign(box.current?.style ?? {}, hidden)
    },
  }))
  return (
    <div ref={box} style={{ ...FILLING, ...hidden }} data-testid={testID}>
      {children}
    </div>
  )
}

const FILLING = { position: 'relative', flex: '1 1 0%', minHeight: 0 } as const

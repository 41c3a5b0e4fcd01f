// The browser's twin.
import { useImperativeHandle, useRef, useState } from 'react'
import { Easing } from './browserMotion/easing'
import { EntryExitAnimation } from './browserMotion/entryExitAnimation'
import { ReduceMotion } from './browserMotion/reducedMotion'
import type { FadeInViewHandle, FadeInViewProps } from './fadeInView'

export type { FadeInViewHandle, FadeInViewProps }

export function FadeInView({ ref, children, testID, duration, curve, rise }: FadeInViewProps) {
  const box = useRef<HTMLDivElement>(null)
  const [hiddenStyle] = useState({ opacity: '0', transform: `translateY(${rise}px)` })
  const currentFade = useRef<Animation>(undefined)
  const [mountedAt] = useState(() => performance.now())
  const requestedAt = useRef(mountedAt)
  useImperativeHandle(ref, () => ({
    show() {
      if (!box.current) return
      Object.assign(box.current.style, { opacity: '1', transform: 'none' })
      // Whether motion is reduced has been decided by whoever gave the duration.
      const fadeIn = new EntryExitAnimation([hiddenStyle, {}])
        .duration(duration)
        .easing(Easing.bezier(...curve))
      const animation = fadeIn.reduceMotion(ReduceMotion.Never).play(box.current)
      currentFade.current = animation
      // It began when the content was asked for: a slow browser, which needed that time to draw it, would otherwise
      // keep the reader waiting a second time.
      if (animation)
        animation.startTime = Number(animation.startTime) - (performance.now() - requestedAt.current)
    },
    hide() {
      requestedAt.current = performance.now()
      // Or it would show until its end what is being changed.
      currentFade.current?.cancel()
      Object.assign(box.current?.style ?? {}, hiddenStyle)
    },
  }))
  return (
    <div ref={box} style={{ ...FILL_STYLE, ...hiddenStyle }} data-testid={testID}>
      {children}
    </div>
  )
}

const FILL_STYLE = { position: 'relative', flex: '1 1 0%', minHeight: 0 } as const

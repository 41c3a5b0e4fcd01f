import { useImperativeHandle, useRef, useState } from 'react'
import { Easing } from './browserMotion/easing'
import { EntryExitAnimation } from './browserMotion/entryExitAnimation'
import { ReduceMotion } from './browserMotion/reducedMotion'
import type { FadeInViewHandle, FadeInViewProps } from './fadeInView'

export type { FadeInViewHandle, FadeInViewProps }

export function FadeInView({ ref, children, testID, durationMs, curve, risePx }: FadeInViewProps) {
  const box = useRef<HTMLDivElement>(null)
  const [hiddenStyle] = useState({ opacity: '0', transform: `translateY(${risePx}px)` })
  const currentFade = useRef<Animation>(undefined)
  const [mountedAt] = useState(() => performance.now())
  const requestedAt = useRef(mountedAt)
  useImperativeHandle(ref, () => ({
    show() {
      if (!box.current) return
      Object.assign(box.current.style, { opacity: '1', transform: 'none' })
      // Ignore the system's setting for reduced motion here, because `durationMs` already takes it into account.
      const fadeIn = new EntryExitAnimation([hiddenStyle, {}])
        .duration(durationMs)
        .easing(Easing.bezier(...curve))
      const animation = fadeIn.reduceMotion(ReduceMotion.Never).play(box.current)
      currentFade.current = animation
      // The animation counts from the time when the content was requested. On a slow browser, its first part is then
      // skipped, so that the user doesn't have to wait even longer.
      if (animation)
        animation.startTime = Number(animation.startTime) - (performance.now() - requestedAt.current)
    },
    hide() {
      requestedAt.current = performance.now()
      // Stop a running animation. It would keep the old content visible while it is being replaced.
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

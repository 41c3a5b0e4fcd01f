// The browser's twin. It also keeps away what a browser does with a resting or moving finger by itself: scroll, select
// text, open its menu.
import { type ComponentRef, useLayoutEffect, useRef } from 'react'
import { View, type ViewStyle } from 'react-native'
import { swallowClick } from './browserPan'
import type { TouchAreaProps, Touches } from './touchArea'

export type { TouchAreaProps, Touches }

export function TouchArea({ touches, style, ...view }: TouchAreaProps) {
  const area = useRef<ComponentRef<typeof View>>(null)
  const latest = useRef(touches)
  useLayoutEffect(() => {
    latest.current = touches
  })
  useLayoutEffect(() => watchTouches(area.current as unknown as HTMLElement, () => latest.current), [])
  return <View ref={area} style={[OWN, style]} {...view} />
}

const OWN = { touchAction: 'none', userSelect: 'none' } as ViewStyle

const prevent = (event: Event) => event.preventDefault()

function watchTouches(area: HTMLElement, current: () => Touches): () => void {
  const heard = new AbortController()
  const { signal } = heard
  let forget = () => {}
  const touched = (touch: PointerEvent) => {
    if (!touch.isPrimary || touch.button !== 0) return
    forget()
    forget = follow(touch, area, current)
  }
  area.addEventListener('pointerdown', touched, { signal })
  // Without this the browser would make a click of the touch when it ends.
  area.addEventListener('touchstart', prevent, { signal, passive: false })
  area.addEventListener('contextmenu', prevent, { signal })
  return () => {
    forget()
    heard.abort()
  }
}

function follow(touch: PointerEvent, area: HTMLElement, current: () => Touches): () => void {
  const heard = new AbortController()
  // It stands still while a finger is on it.
  const { left, top } = area.getBoundingClientRect()
  const hear = (event: PointerEvent) => {
    if (event.pointerId !== touch.pointerId) return
    const { onMove, onUp, onLost } = current()
    const place = [event.clientX - left, event.clientY - top] as const
    // A mouse may have been let go where the page couldn't hear it.
    if (event.type === 'pointermove' && event.buttons > 0) {
      onMove(...place)
      return
    }
    heard.abort()
    if (event.type !== 'pointerup') {
      onLost()
      return
    }
    if (event.pointerType === 'mouse') swallowClick()
    onUp(...place)
  }
  for (const type of ['pointermove', 'pointerup', 'pointercancel'] as const) {
    window.addEventListener(type, hear, { capture: true, signal: heard.signal })
  }
  // A finger's events go to where it came down anyway.
  if (touch.pointerType !== 'touch') area.setPointerCapture(touch.pointerId)
  current().onDown(touch.clientX - left, touch.clientY - top)
  return () => {
    if (heard.signal.aborted) return
    heard.abort()
    current().onLost()
  }
}

// `SingleTouchArea` for browsers. Also prevents the browser's own reactions to a touch: scrolling, selecting text and
// opening a menu.
import { type ComponentRef, useLayoutEffect, useRef } from 'react'
import { View, type ViewStyle } from 'react-native'
import { suppressNextClick } from './browserDrags'
import type { SingleTouchAreaProps, SingleTouchHandlers } from './singleTouchArea'

export type { SingleTouchAreaProps, SingleTouchHandlers }

export function SingleTouchArea({ handlers, style, ...view }: SingleTouchAreaProps) {
  const area = useRef<ComponentRef<typeof View>>(null)
  const latest = useRef(handlers)
  useLayoutEffect(() => {
    latest.current = handlers
  })
  useLayoutEffect(() => listenForTouches(area.current as unknown as HTMLElement, () => latest.current), [])
  return <View ref={area} style={[TOUCH_STYLE, style]} {...view} />
}

const TOUCH_STYLE = { touchAction: 'none', userSelect: 'none' } as ViewStyle

const preventDefault = (event: Event) => event.preventDefault()

function listenForTouches(area: HTMLElement, getHandlers: () => SingleTouchHandlers): () => void {
  const controller = new AbortController()
  const { signal } = controller
  let stopTracking = () => {}
  const onPointerDown = (touch: PointerEvent) => {
    if (!touch.isPrimary || touch.button !== 0) return
    stopTracking()
    stopTracking = trackTouch(touch, area, getHandlers)
  }
  area.addEventListener('pointerdown', onPointerDown, { signal })
  // Without this, the browser would send a click at the end of the touch.
  area.addEventListener('touchstart', preventDefault, { signal, passive: false })
  area.addEventListener('contextmenu', preventDefault, { signal })
  return () => {
    stopTracking()
    controller.abort()
  }
}

function trackTouch(
  touch: PointerEvent,
  area: HTMLElement,
  getHandlers: () => SingleTouchHandlers,
): () => void {
  const controller = new AbortController()
  // Measured only once, because the view doesn't move during a touch.
  const { left, top } = area.getBoundingClientRect()
  const onPointerEvent = (event: PointerEvent) => {
    if (event.pointerId !== touch.pointerId) return
    const { onMove, onUp, onCancel } = getHandlers()
    const position = [event.clientX - left, event.clientY - top] as const
    // The mouse button may have been released outside of the page, where no event is sent.
    if (event.type === 'pointermove' && event.buttons > 0) {
      onMove(...position)
      return
    }
    controller.abort()
    if (event.type !== 'pointerup') {
      onCancel()
      return
    }
    if (event.pointerType === 'mouse') suppressNextClick()
    onUp(...position)
  }
  for (const type of ['pointermove', 'pointerup', 'pointercancel'] as const) {
    window.addEventListener(type, onPointerEvent, { capture: true, signal: controller.signal })
  }
  // Keep receiving the events of a mouse or pen that leaves the view. For a finger, browsers do this by themselves.
  if (touch.pointerType !== 'touch') area.setPointerCapture(touch.pointerId)
  getHandlers().onDown(touch.clientX - left, touch.clientY - top)
  return () => {
    if (controller.signal.aborted) return
    controller.abort()
    getHandlers().onCancel()
  }
}

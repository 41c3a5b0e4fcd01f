// The browser's twin. It also keeps away what a browser does with a resting or moving finger by itself: scroll, select
// text, open its menu.
import { type ComponentRef, useLayoutEffect, useRef } from 'react'
import { View, type ViewStyle } from 'react-native'
import { suppressNextClick } from './browserPan'
import type { SingleTouchAreaProps, SingleTouchHandlers } from './singleTouchArea'

export type { SingleTouchAreaProps as TouchAreaProps, SingleTouchHandlers as TouchAreaHandlers }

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
  // Without this the browser would make a click of the touch when it ends.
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
  // It stands still while a finger is on it.
  const { left, top } = area.getBoundingClientRect()
  const onPointerEvent = (event: PointerEvent) => {
    if (event.pointerId !== touch.pointerId) return
    const { onMove, onUp, onCancel } = getHandlers()
    const position = [event.clientX - left, event.clientY - top] as const
    // A mouse may have been let go where the page couldn't hear it.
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
  // A finger's events go to where it came down anyway.
  if (touch.pointerType !== 'touch') area.setPointerCapture(touch.pointerId)
  getHandlers().onDown(touch.clientX - left, touch.clientY - top)
  return () => {
    if (controller.signal.aborted) return
    controller.abort()
    getHandlers().onCancel()
  }
}

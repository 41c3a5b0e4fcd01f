// `MultiTouchArea` for browsers. Also prevents the browser's own reactions to touches: scrolling, zooming, selecting
// text and opening a menu.
import { type ComponentRef, useLayoutEffect, useRef } from 'react'
import { View, type ViewStyle } from 'react-native'
import type { FingerPosition, MultiTouchAreaProps, MultiTouchHandlers } from './multiTouchArea'

export type { FingerPosition, MultiTouchAreaProps, MultiTouchHandlers }

export function MultiTouchArea({ handlers, style, ...view }: MultiTouchAreaProps) {
  const area = useRef<ComponentRef<typeof View>>(null)
  // The listeners are attached only once and read the handlers from here. Attaching them again on
  // a new render would start with an empty `fingers` map in the middle of a touch.
  const latest = useRef(handlers)
  useLayoutEffect(() => {
    latest.current = handlers
  })
  useLayoutEffect(() => listenForFingers(area.current as unknown as HTMLElement, () => latest.current), [])
  return <View ref={area} pointerEvents="box-only" style={[TOUCH_STYLE, style]} {...view} />
}

const TOUCH_STYLE = { touchAction: 'none', userSelect: 'none' } as ViewStyle

const preventDefault = (event: Event) => event.preventDefault()

function listenForFingers(area: HTMLElement, getHandlers: () => MultiTouchHandlers): () => void {
  const controller = new AbortController()
  const { signal } = controller
  // A map keeps the order of insertion, even when a position is overwritten, so fingers stay in
  // the order in which they touched.
  const fingers = new Map<number, FingerPosition>()
  const currentFingers = () => [...fingers.values()]
  const savePosition = ({ pointerId, clientX, clientY }: PointerEvent) => {
    // Both values are relative to the viewport: with `clientX` 130 and `left` 100, x is 30.
    const { left, top } = area.getBoundingClientRect()
    fingers.set(pointerId, { x: clientX - left, y: clientY - top })
  }

  const onDown = (event: PointerEvent) => {
    // Touches and the main mouse button have the value 0. Other mouse buttons are ignored.
    if (event.button !== 0) return
    const isFirst = fingers.size === 0
    savePosition(event)
    // Keeps sending this finger's events here after it leaves the area. Otherwise its lifting
    // could be missed and it would stay in `fingers`.
    area.setPointerCapture(event.pointerId)
    if (isFirst) getHandlers().onDown(currentFingers())
    else getHandlers().onChange(currentFingers())
  }
  const onMove = (event: PointerEvent) => {
    // A mouse also moves while no button is pressed.
    if (!fingers.has(event.pointerId)) return
    savePosition(event)
    getHandlers().onChange(currentFingers())
  }
  const onUp = (event: PointerEvent) => {
    // False for a finger that isn't tracked, such as one cleared by `onCancel`, so `onUp` doesn't
    // follow a cancelled touch.
    if (!fingers.delete(event.pointerId)) return
    if (fingers.size > 0) getHandlers().onChange(currentFingers())
    else getHandlers().onUp()
  }
  // One cancelled finger ends the touch for all. Further cancel events then find the map empty, so
  // the handler is called once.
  const onCancel = () => {
    if (fingers.size === 0) return
    fingers.clear()
    getHandlers().onCancel()
  }
  area.addEventListener('pointerdown', onDown, { signal })
  area.addEventListener('pointermove', onMove, { signal })
  area.addEventListener('pointerup', onUp, { signal })
  area.addEventListener('pointercancel', onCancel, { signal })
  // Without this, the browser would send a click at the end of the touch.
  area.addEventListener('touchstart', preventDefault, { signal, passive: false })
  area.addEventListener('contextmenu', preventDefault, { signal })
  return () => controller.abort()
}

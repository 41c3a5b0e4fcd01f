// The browser's twin. It also keeps away what a browser does with fingers by itself: scroll, zoom, select text, open
// its menu.
import { type ComponentRef, useLayoutEffect, useRef } from 'react'
import { View, type ViewStyle } from 'react-native'
import type { Finger, FingerWatch, TouchesProps } from './touches'

export type { Finger, FingerWatch, TouchesProps }

export function Touches({ watch, style, ...view }: TouchesProps) {
  const area = useRef<ComponentRef<typeof View>>(null)
  const latest = useRef(watch)
  useLayoutEffect(() => {
    // The listeners are attached only once, so they read the newest `watch` from here at each
    // event.
    latest.current = watch
  })
  // Without dependencies, because attaching again on a later render would start with an empty map
  // and forget fingers that are still down.
  useLayoutEffect(() => watchFingers(area.current as unknown as HTMLElement, () => latest.current), [])
  return <View ref={area} pointerEvents="box-only" style={[OWN, style]} {...view} />
}

const OWN = { touchAction: 'none', userSelect: 'none' } as ViewStyle

const prevent = (event: Event) => event.preventDefault()

function watchFingers(area: HTMLElement, current: () => FingerWatch): () => void {
  const heard = new AbortController()
  const { signal } = heard
  // A map keeps a key's place when its value is replaced. If pointers 4 and 7 come down and 4
  // moves, `told` still gives 4 first.
  const fingers = new Map<number, Finger>()
  const told = () => [...fingers.values()]
  const place = ({ pointerId, clientX, clientY }: PointerEvent) => {
    const { left, top } = area.getBoundingClientRect()
    fingers.set(pointerId, { x: clientX - left, y: clientY - top })
  }

  const down = (event: PointerEvent) => {
    if (event.button !== 0) return
    // Must be read before `place` adds the finger.
    const isFirst = fingers.size === 0
    place(event)
    // Keeps moves and the lift coming here after the finger has left the area. Otherwise it could
    // stay in the map.
    area.setPointerCapture(event.pointerId)
    if (isFirst) current().onDown(told())
    else current().onChange(told())
  }
  const moved = (event: PointerEvent) => {
    // A mouse also moves while no button is pressed.
    if (!fingers.has(event.pointerId)) return
    place(event)
    current().onChange(told())
  }
  const lifted = (event: PointerEvent) => {
    if (!fingers.delete(event.pointerId)) return
    if (fingers.size > 0) current().onChange(told())
    else current().onUp()
  }
  // One cancelled pointer ends the touch for all fingers. Later events of the others find no entry
  // and tell nothing.
  const lost = () => {
    if (fingers.size === 0) return
    fingers.clear()
    current().onLost()
  }
  area.addEventListener('pointerdown', down, { signal })
  area.addEventListener('pointermove', moved, { signal })
  area.addEventListener('pointerup', lifted, { signal })
  area.addEventListener('pointercancel', lost, { signal })
  // Without this the browser would make a click of the touch when it ends.
  area.addEventListener('touchstart', prevent, { signal, passive: false })
  area.addEventListener('contextmenu', prevent, { signal })
  return () => heard.abort()
}

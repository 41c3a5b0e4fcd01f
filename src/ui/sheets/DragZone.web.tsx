// Browsers tell of a drag themselves. The phones' recogniser would take a sixth of the time a sheet needs to open.
import { type CSSProperties, type PointerEvent, useRef } from 'react'
import type { DragZoneProps, SheetDrag } from './DragZone'
import { DRAG_CLAIM } from './sheetRules'

export type { DragZoneProps, SheetDrag }

/** A pointer that rested this long before it was let go has no speed left. */
const REST_MS = 100

interface Drag {
  x: number
  y: number
  claimed: boolean
  /** Where and when the pointer last moved, and how fast, in points per second. */
  last: { y: number; time: number; velocity: number }
}

export function DragZone({ drag: { moved, released, lost }, enabled, children }: DragZoneProps) {
  const drag = useRef<Drag | null>(null)

  const move = (event: PointerEvent<HTMLElement>) => {
    const now = drag.current
    if (!now) return
    const [dx, dy] = [event.clientX - now.x, event.clientY - now.y]
    if (!now.claimed) {
      if (Math.abs(dy) <= DRAG_CLAIM || Math.abs(dy) <= Math.abs(dx)) return
      now.claimed = true
      // From here on no button below the pointer hears of it.
      event.currentTarget.setPointerCapture(event.pointerId)
    }
    const time = event.timeStamp - now.last.time
    const velocity = time > 0 ? ((event.clientY - now.last.y) / time) * 1000 : now.last.velocity
    now.last = { y: event.clientY, time: event.timeStamp, velocity }
    moved(dy)
  }
  const end = (event: PointerEvent<HTMLElement>) => {
    const ended = drag.current
    drag.current = null
    if (!ended?.claimed) return
    const rested = event.timeStamp - ended.last.time > REST_MS
    if (event.type === 'pointercancel') lost()
    else released(event.clientY - ended.y, rested ? 0 : ended.last.velocity)
  }
  return (
    <div
      style={ZONE}
      onPointerDown={({ isPrimary, button, clientX: x, clientY: y, timeStamp: time }) => {
        if (enabled && isPrimary && button === 0) {
          drag.current = { x, y, claimed: false, last: { y, time, velocity: 0 } }
        }
      }}
      onPointerMove={move}
      onPointerUp={end}
      onPointerCancel={end}
    >
      {children}
    </div>
  )
}

const ZONE: CSSProperties = {
  display: 'flex',
  flexDirection: 'column',
  flexShrink: 0,
  touchAction: 'none',
  userSelect: 'none',
}

// The part of a sheet by which it is dragged: its handle and its header.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { GestureDetector, usePanGesture } from 'react-native-gesture-handler'
import { DRAG_CLAIM } from './sheetRules'

export interface SheetDrag {
  /** Distances are points from where the drag began, positive downward. Runs on the display's frame clock. */
  moved: (distance: number) => void
  /** The velocity is points per second. */
  released: (distance: number, velocity: number) => void
  /** The system took the finger for something else. */
  lost: () => void
}

export interface DragZoneProps {
  drag: SheetDrag
  enabled: boolean
  children: ReactNode
}

export function DragZone({ drag: { moved, released, lost }, enabled, children }: DragZoneProps) {
  const gesture = usePanGesture({
    enabled,
    // A drag belongs to the sheet once it is clearly vertical; until then it may become a tap or a swipe.
    activeOffsetY: [-DRAG_CLAIM, DRAG_CLAIM],
    failOffsetX: [-2 * DRAG_CLAIM, 2 * DRAG_CLAIM],
    onUpdate: event => {
      'worklet'
      moved(event.translationY)
    },
    onDeactivate: event => {
      'worklet'
      if (event.canceled) lost()
      else released(event.translationY, event.velocityY)
    },
  })
  return (
    <GestureDetector gesture={gesture}>
      <View collapsable={false}>{children}</View>
    </GestureDetector>
  )
}

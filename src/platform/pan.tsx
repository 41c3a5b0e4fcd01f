// What one finger drags along an axis: the drawer, a sheet, a deck of cards. All of it runs on the display's frame
// clock, so the functions of a drag are worklets.
import { createContext, use, useState } from 'react'
import { View, type ViewProps } from 'react-native'
import {
  GestureDetector,
  GestureHandlerRootView,
  GestureStateManager,
  type PanGesture,
  PointerType,
  usePanGesture,
} from 'react-native-gesture-handler'
import { useSharedValue } from './motion'

/** The app stands in one, and so does each window above it: phones tell of no drag outside. */
export const PanRoot = GestureHandlerRootView

/** A touch is the drag after so many points along the axis, unless it went so many across it before. */
export interface PanReach {
  along: number
  across: number
}

/** Decides by more than the way that a touch has gone. */
export interface PanJudge {
  /** Whether a touch that goes down there, in points of the window, may become the drag. */
  mayBegin: (touch: { x: number; y: number; byMouse: boolean }) => boolean
  /** Whether it has; null while that can't be told. */
  isDrag: (dx: number, dy: number) => boolean | null
}

export interface Pan {
  enabled: boolean
  axis: 'x' | 'y'
  begins: PanReach | PanJudge
  onStart?: () => void
  /** Points along the axis since the touch became the drag. */
  onMove?: (travel: number) => void
  /** The velocity is points per second. */
  onEnd: (travel: number, velocity: number) => void
  /** The system took the finger for something else. */
  onLost?: () => void
}

const DragAround = createContext<PanGesture | undefined>(undefined)

/** The sideways drag of the page that this stands in, for what has to come before it. */
export const useDragAround = () => use(DragAround)

export interface PanAreaProps extends ViewProps {
  pan: Pan
}

export function PanArea({ pan, ...view }: PanAreaProps) {
  const { enabled, axis, begins, onStart, onMove, onEnd, onLost } = pan
  const judge = 'isDrag' in begins ? begins : null
  const along = 'along' in begins ? ([-begins.along, begins.along] as [number, number]) : undefined
  const across = 'across' in begins ? ([-begins.across, begins.across] as [number, number]) : undefined
  const isX = axis === 'x'

  const touchedAt = useSharedValue<{ x: number; y: number } | null>(null)
  const dragging = useSharedValue(false)
  const gesture = usePanGesture({
    enabled,
    activeOffsetX: isX ? along : undefined,
    activeOffsetY: isX ? undefined : along,
    failOffsetX: isX ? undefined : across,
    failOffsetY: isX ? across : undefined,
    manualActivation: judge !== null,
    onTouchesDown: judge
      ? event => {
          'worklet'
          const [touch] = event.allTouches
          if (dragging.get() || !touch) return
          const [x, y] = [touch.absoluteX, touch.absoluteY]
          if (judge.mayBegin({ x, y, byMouse: event.pointerType === PointerType.MOUSE })) {
            touchedAt.set({ x, y })
            return
          }
          touchedAt.set(null)
          GestureStateManager.fail(event.handlerTag)
        }
      : undefined,
    onTouchesMove: judge
      ? event => {
          'worklet'
          const [touch] = event.allTouches
          const start = touchedAt.get()
          if (dragging.get() || !touch) return
          const isDrag = start && judge.isDrag(touch.absoluteX - start.x, touch.absoluteY - start.y)
          if (start && isDrag === null) return
          if (isDrag) {
            dragging.set(true)
            GestureStateManager.activate(event.handlerTag)
          } else GestureStateManager.fail(event.handlerTag)
        }
      : undefined,
    onActivate: () => {
      'worklet'
      onStart?.()
    },
    onUpdate: event => {
      'worklet'
      onMove?.(isX ? event.translationX : event.translationY)
    },
    onDeactivate: event => {
      'worklet'
      if (event.canceled) onLost?.()
      else onEnd(isX ? event.translationX : event.translationY, isX ? event.velocityX : event.velocityY)
    },
    onFinalize: () => {
      'worklet'
      dragging.set(false)
    },
  })
  // It is known by its number, which stays: nothing within is drawn again when the drag changes.
  const [own] = useState(gesture)
  const around = useDragAround()
  return (
    <DragAround value={isX ? own : around}>
      <GestureDetector gesture={gesture}>
        <View collapsable={false} {...view} />
      </GestureDetector>
    </DragAround>
  )
}

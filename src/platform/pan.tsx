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
export const PanGestureRoot = GestureHandlerRootView

/** A touch is the drag after so many points along the axis, unless it went so many across it before. */
export interface PanDistanceThresholds {
  along: number
  across: number
}

/** Decides by more than the way that a touch has gone. */
export interface CustomPanRecognition {
  /** Whether a touch that goes down there, in points of the window, may become the drag. */
  mayBegin: (touch: { x: number; y: number; byMouse: boolean }) => boolean
  /** Whether it has; null while that can't be told. */
  isDrag: (dx: number, dy: number) => boolean | null
}

export interface PanGestureOptions {
  enabled: boolean
  axis: 'x' | 'y'
  activation: PanDistanceThresholds | CustomPanRecognition
  onStart?: () => void
  /** Points along the axis since the touch became the drag. */
  onMove?: (travel: number) => void
  /** The velocity is points per second. */
  onEnd: (travel: number, velocity: number) => void
  /** The system took the finger for something else. */
  onCancel?: () => void
}

const SurroundingPanContext = createContext<PanGesture | undefined>(undefined)

/** The sideways drag of the page that this stands in, for what has to come before it. */
export const useParentPanGesture = () => use(SurroundingPanContext)

export interface PanAreaProps extends ViewProps {
  pan: PanGestureOptions
}

export function PanGestureArea({ pan, ...view }: PanAreaProps) {
  const { enabled, axis, activation, onStart, onMove, onEnd, onCancel } = pan
  const customActivation = 'isDrag' in activation ? activation : null
  const along =
    'along' in activation ? ([-activation.along, activation.along] as [number, number]) : undefined
  const across =
    'across' in activation ? ([-activation.across, activation.across] as [number, number]) : undefined
  const isX = axis === 'x'

  const touchStart = useSharedValue<{ x: number; y: number } | null>(null)
  const isDragging = useSharedValue(false)
  const gesture = usePanGesture({
    enabled,
    activeOffsetX: isX ? along : undefined,
    activeOffsetY: isX ? undefined : along,
    failOffsetX: isX ? undefined : across,
    failOffsetY: isX ? across : undefined,
    manualActivation: customActivation !== null,
    onTouchesDown: customActivation
      ? event => {
          'worklet'
          const [touch] = event.allTouches
          if (isDragging.get() || !touch) return
          const [x, y] = [touch.absoluteX, touch.absoluteY]
          if (customActivation.mayBegin({ x, y, byMouse: event.pointerType === PointerType.MOUSE })) {
            touchStart.set({ x, y })
            return
          }
          touchStart.set(null)
          GestureStateManager.fail(event.handlerTag)
        }
      : undefined,
    onTouchesMove: customActivation
      ? event => {
          'worklet'
          const [touch] = event.allTouches
          const start = touchStart.get()
          if (isDragging.get() || !touch) return
          const isDrag =
            start && customActivation.isDrag(touch.absoluteX - start.x, touch.absoluteY - start.y)
          if (start && isDrag === null) return
          if (isDrag) {
            isDragging.set(true)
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
      if (event.canceled) onCancel?.()
      else onEnd(isX ? event.translationX : event.translationY, isX ? event.velocityX : event.velocityY)
    },
    onFinalize: () => {
      'worklet'
      isDragging.set(false)
    },
  })
  // It is known by its number, which stays: nothing within is drawn again when the drag changes.
  const [stableGesture] = useState(gesture)
  const surroundingPan = useParentPanGesture()
  return (
    <SurroundingPanContext value={isX ? stableGesture : surroundingPan}>
      <GestureDetector gesture={gesture}>
        <View collapsable={false} {...view} />
      </GestureDetector>
    </SurroundingPanContext>
  )
}

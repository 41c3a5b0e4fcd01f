// Drags with one finger along one axis, for example of the drawer, a sheet or a stack of cards. The handlers run on the
// UI thread, so they must be worklets.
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

/**
 * Must contain the app, and the content of each modal window. On phones, drags outside of this view aren't detected.
 */
export const PanGestureRoot = GestureHandlerRootView

/**
 * In points. A touch becomes a drag when it has moved by more than `along` in the direction of the axis. If it first
 * moves by more than `across` in the other direction, it never becomes a drag.
 */
export interface PanDistanceThresholds {
  along: number
  across: number
}

/** Custom conditions for a drag, for example where it may start. */
export interface PanActivationCallbacks {
  /** Whether a touch that starts here may become a drag. The position is in points, relative to the window. */
  mayBegin: (touch: { x: number; y: number; byMouse: boolean }) => boolean
  /** Whether the touch has become a drag. Null while it is too early to decide. */
  isDrag: (dx: number, dy: number) => boolean | null
}

export interface PanGestureOptions {
  enabled: boolean
  axis: 'x' | 'y'
  activation: PanDistanceThresholds | PanActivationCallbacks
  onStart?: () => void
  /** `travel` is the distance in points along the axis, since the touch became a drag. */
  onMove?: (travel: number) => void
  /** `velocity` is in points per second. */
  onEnd: (travel: number, velocity: number) => void
  /** The system has taken over the touch, for example to scroll. */
  onCancel?: () => void
}

const ParentPanContext = createContext<PanGesture | undefined>(undefined)

/** The horizontal drag of the surrounding page. Gestures that should win over it need this object. */
export const useParentPanGesture = () => use(ParentPanContext)

export interface PanGestureAreaProps extends ViewProps {
  pan: PanGestureOptions
}

export function PanGestureArea({ pan, ...view }: PanGestureAreaProps) {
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
  // Always provide the first gesture object, because a new one would make all children render again. Other gestures
  // only use its id, which never changes.
  const [stableGesture] = useState(gesture)
  const parentPan = useParentPanGesture()
  return (
    <ParentPanContext value={isX ? stableGesture : parentPan}>
      <GestureDetector gesture={gesture}>
        <View collapsable={false} {...view} />
      </GestureDetector>
    </ParentPanContext>
  )
}

// A view that tracks one finger until it is lifted, even outside of the view. The handlers must be worklets, because
// phones call them on the UI thread.
import { View, type ViewProps } from 'react-native'
import { GestureDetector, GestureStateManager, usePanGesture } from 'react-native-gesture-handler'
import { useSharedValue } from './motion'

/** All positions are in points, relative to the upper left corner of the view. */
export interface SingleTouchHandlers {
  onDown: (x: number, y: number) => void
  onMove: (x: number, y: number) => void
  onUp: (x: number, y: number) => void
  /** The system has taken over the touch. */
  onCancel: () => void
}

export interface SingleTouchAreaProps extends ViewProps {
  handlers: SingleTouchHandlers
}

const NO_FINGER = -1

export function SingleTouchArea({ handlers, ...view }: SingleTouchAreaProps) {
  const { onDown, onMove, onUp, onCancel } = handlers
  /** The id of the finger that touched the view first. */
  const fingerId = useSharedValue(NO_FINGER)
  const gesture = usePanGesture({
    manualActivation: true,
    onTouchesDown: event => {
      'worklet'
      const [touch] = event.changedTouches
      if (!touch || fingerId.get() !== NO_FINGER) return
      fingerId.set(touch.id)
      GestureStateManager.activate(event.handlerTag)
      onDown(touch.x, touch.y)
    },
    onTouchesMove: event => {
      'worklet'
      for (const { id, x, y } of event.changedTouches) if (id === fingerId.get()) onMove(x, y)
    },
    onTouchesUp: event => {
      'worklet'
      for (const { id, x, y } of event.changedTouches) {
        if (id !== fingerId.get()) continue
        fingerId.set(NO_FINGER)
        onUp(x, y)
      }
    },
    onFinalize: () => {
      'worklet'
      if (fingerId.get() === NO_FINGER) return
      fingerId.set(NO_FINGER)
      onCancel()
    },
  })
  return (
    <GestureDetector gesture={gesture}>
      <View collapsable={false} {...view} />
    </GestureDetector>
  )
}

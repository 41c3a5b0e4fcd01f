// A view that answers a finger from its first touch until it is lifted, wherever it goes meanwhile. Nothing else has
// the finger then. The functions are worklets: phones call them on the display's frame clock.
import { View, type ViewProps } from 'react-native'
import { GestureDetector, GestureStateManager, usePanGesture } from 'react-native-gesture-handler'
import { useSharedValue } from './motion'

/** Points from the view's left upper corner. */
export interface SingleTouchHandlers {
  onDown: (x: number, y: number) => void
  onMove: (x: number, y: number) => void
  onUp: (x: number, y: number) => void
  /** The system took the finger for something else. */
  onCancel: () => void
}

export interface SingleTouchAreaProps extends ViewProps {
  handlers: SingleTouchHandlers
}

const NO_FINGER = -1

export function SingleTouchArea({ handlers, ...view }: SingleTouchAreaProps) {
  const { onDown, onMove, onUp, onCancel } = handlers
  /** The finger that came first. */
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

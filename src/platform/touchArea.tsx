// A view that answers a finger from its first touch until it is lifted, wherever it goes meanwhile. Nothing else has
// the finger then. The functions are worklets: phones call them on the display's frame clock.
import { View, type ViewProps } from 'react-native'
import { GestureDetector, GestureStateManager, usePanGesture } from 'react-native-gesture-handler'
import { useSharedValue } from './motion'

/** Points from the view's left upper corner. */
export interface Touches {
  onDown: (x: number, y: number) => void
  onMove: (x: number, y: number) => void
  onUp: (x: number, y: number) => void
  /** The system took the finger for something else. */
  onLost: () => void
}

export interface TouchAreaProps extends ViewProps {
  touches: Touches
}

const NOBODY = -1

export function TouchArea({ touches, ...view }: TouchAreaProps) {
  const { onDown, onMove, onUp, onLost } = touches
  /** The finger that came first. */
  const finger = useSharedValue(NOBODY)
  const gesture = usePanGesture({
    manualActivation: true,
    onTouchesDown: event => {
      'worklet'
      const [touch] = event.changedTouches
      if (!touch || finger.get() !== NOBODY) return
      finger.set(touch.id)
      GestureStateManager.activate(event.handlerTag)
      onDown(touch.x, touch.y)
    },
    onTouchesMove: event => {
      'worklet'
      for (const { id, x, y } of event.changedTouches) if (id === finger.get()) onMove(x, y)
    },
    onTouchesUp: event => {
      'worklet'
      for (const { id, x, y } of event.changedTouches) {
        if (id !== finger.get()) continue
        finger.set(NOBODY)
        onUp(x, y)
      }
    },
    onFinalize: () => {
      'worklet'
      if (finger.get() === NOBODY) return
      finger.set(NOBODY)
      onLost()
    },
  })
  return (
    <GestureDetector gesture={gesture}>
      <View collapsable={false} {...view} />
    </GestureDetector>
  )
}

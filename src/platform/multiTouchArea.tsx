// A view that tracks all fingers on it. For a single finger, use `SingleTouchArea`, whose handlers run on the UI thread
// and react without delay.
import { type GestureResponderEvent, View, type ViewProps } from 'react-native'

/** In points, relative to the upper left corner of the view. */
export interface FingerPosition {
  readonly x: number
  readonly y: number
}

/** The fingers are in the order in which they touched the view. */
export interface MultiTouchHandlers {
  /** The first finger has touched the view, or several at once. */
  onDown: (fingers: readonly FingerPosition[]) => void
  /** Called when fingers were moved, added or lifted, as long as at least one is left. */
  onChange: (fingers: readonly FingerPosition[]) => void
  /** The last finger was lifted. */
  onUp: () => void
  /** The system has taken over the touch. */
  onCancel: () => void
}

export interface MultiTouchAreaProps extends ViewProps {
  handlers: MultiTouchHandlers
}

export function MultiTouchArea({ handlers, ...view }: MultiTouchAreaProps) {
  const reportChange = (event: GestureResponderEvent) => {
    const fingers = fingerPositions(event)
    if (fingers.length > 0) handlers.onChange(fingers)
  }
  /** Called for every new finger. The first one is ignored here, because `onDown` has already reported it. */
  const reportAdditionalFinger = (event: GestureResponderEvent) => {
    if (event.nativeEvent.touches.length > 1) reportChange(event)
  }
  return (
    <View
      {...view}
      pointerEvents="box-only"
      onStartShouldSetResponder={always}
      onMoveShouldSetResponder={always}
      onResponderTerminationRequest={never}
      onResponderGrant={event => handlers.onDown(fingerPositions(event))}
      onResponderStart={reportAdditionalFinger}
      onResponderMove={reportChange}
      onResponderEnd={reportChange}
      onResponderRelease={handlers.onUp}
      onResponderTerminate={handlers.onCancel}
    />
  )
}

const always = () => true
const never = () => false

function fingerPositions({ nativeEvent }: GestureResponderEvent): FingerPosition[] {
  return nativeEvent.touches.map(({ locationX, locationY }) => ({ x: locationX, y: locationY }))
}

// A view that has every finger that comes down on it, until the last one is lifted. What it holds is only seen: no
// touch reaches it. For one finger whose drawing may not wait for the app there is `touchArea`.
import { type GestureResponderEvent, View, type ViewProps } from 'react-native'

/** In points from the view's left upper corner. */
export interface FingerPosition {
  readonly x: number
  readonly y: number
}

/** The fingers are told in the order in which they came. */
export interface MultiTouchHandlers {
  /** The first finger, or several at once. */
  onDown: (fingers: readonly FingerPosition[]) => void
  /** Fingers moved, joined or left; at least one remains. */
  onChange: (fingers: readonly FingerPosition[]) => void
  /** The last finger was lifted. */
  onUp: () => void
  /** The system took the touch for something else. */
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
  /** Told of each finger that comes, also of the one that came down first. */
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

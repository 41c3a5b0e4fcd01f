// A view that has every finger that comes down on it, until the last one is lifted. What it holds is only seen: no
// touch reaches it. For one finger whose drawing may not wait for the app there is `touchArea`.
import { type GestureResponderEvent, View, type ViewProps } from 'react-native'

/** In points from the view's left upper corner. */
export interface Finger {
  readonly x: number
  readonly y: number
}

/** The fingers are told in the order in which they came. */
export interface FingerWatch {
  /** The first finger, or several at once. */
  onDown: (fingers: readonly Finger[]) => void
  /** Fingers moved, joined or left; at least one remains. */
  onChange: (fingers: readonly Finger[]) => void
  /** The last finger was lifted. */
  onUp: () => void
  /** The system took the touch for something else. */
  onLost: () => void
}

export interface TouchesProps extends ViewProps {
  watch: FingerWatch
}

export function Touches({ watch, ...view }: TouchesProps) {
  const changed = (event: GestureResponderEvent) => {
    const fingers = fingersOf(event)
    if (fingers.length > 0) watch.onChange(fingers)
  }
  /** Told of each finger that comes, also of the one that came down first. */
  const joined = (event: GestureResponderEvent) => {
    if (event.nativeEvent.touches.length > 1) changed(event)
  }
  return (
    <View
      {...view}
      pointerEvents="box-only"
      onStartShouldSetResponder={always}
      onMoveShouldSetResponder={always}
      onResponderTerminationRequest={never}
      onResponderGrant={event => watch.onDown(fingersOf(event))}
      onResponderStart={joined}
      onResponderMove={changed}
      onResponderEnd={changed}
      onResponderRelease={watch.onUp}
      onResponderTerminate={watch.onLost}
    />
  )
}

const always = () => true
const never = () => false

function fingersOf({ nativeEvent }: GestureResponderEvent): Finger[] {
  return nativeEvent.touches.map(({ locationX, locationY }) => ({ x: locationX, y: locationY }))
}

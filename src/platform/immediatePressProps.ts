// Props that make a `Pressable` act as soon as it is touched, not when the finger is lifted.
import type { PressableProps } from 'react-native'

export const immediatePressProps = (onPress: () => void): PressableProps => ({ onPressIn: onPress })

// Makes a `Pressable` act as soon as it is touched.
import type { PressableProps } from 'react-native'

export const immediatePressProps = (onPress: () => void): PressableProps => ({ onPressIn: onPress })

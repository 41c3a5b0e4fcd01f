// Makes a `Pressable` act as soon as it is touched.
import type { PressableProps } from 'react-native'

export const actsAtOnce = (act: () => void): PressableProps => ({ onPressIn: act })

// Holds what is wider than the screen. A drag that began sideways stays so, and never moves the chat.
import { ScrollView, type ScrollViewProps } from 'react-native'

// In browsers it would be a layer of its own, which makes every frame dearer: a chat holds dozens.
const FLAT = { transform: 'none' } as const

export function Sideways({ style, ...props }: ScrollViewProps) {
  return (
    <ScrollView
      horizontal
      nestedScrollEnabled
      directionalLockEnabled
      bounces={false}
      overScrollMode="never"
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={[FLAT, style]}
      {...props}
    />
  )
}

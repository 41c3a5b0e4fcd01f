// Holds what is wider than the screen. A drag that began sideways stays so, and never moves the chat.
import { Platform, ScrollView, type ScrollViewProps } from 'react-native'

// In browsers it would be a layer of its own, which makes every frame dearer: a chat holds dozens.
const FLAT = { transform: 'none' } as const

// At its end a swipe would go on to the browser, which takes it for "back" and leaves the chat.
const OWN_SWIPES = Platform.OS === 'web' && ({ overscrollBehaviorX: 'contain' } as object)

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
      style={[FLAT, OWN_SWIPES, style]}
      {...props}
    />
  )
}

// Holds what is wider than the screen. A drag that began sideways stays so, and never moves the chat.
import { ScrollView, type ScrollViewProps } from 'react-native'

export function Sideways(props: ScrollViewProps) {
  return (
    <ScrollView
      horizontal
      nestedScrollEnabled
      directionalLockEnabled
      bounces={false}
      overScrollMode="never"
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      {...props}
    />
  )
}

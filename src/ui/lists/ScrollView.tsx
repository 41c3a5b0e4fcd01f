// The scroll view for all pages and sheets. While the keyboard is open, a tap on a button presses the button. With
// React Native's own defaults, the first tap would only close the keyboard, and a tap on "Stop" would stop nothing.
import type { Ref } from 'react'
// biome-ignore lint/style/noRestrictedImports: all other files import the component below
import { ScrollView as Native, type ScrollViewInstance, type ScrollViewProps } from 'react-native'

export function ScrollView(props: ScrollViewProps & { ref?: Ref<ScrollViewInstance> }) {
  return <Native keyboardShouldPersistTaps="handled" {...props} />
}

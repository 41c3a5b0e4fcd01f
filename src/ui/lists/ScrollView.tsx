// Whatever scrolls on a page or in a sheet. React Native's own takes the first tap under an open keyboard for itself:
// "Stop" would close the keyboard and stop nothing.
import type { Ref } from 'react'
// biome-ignore lint/style/noRestrictedImports: all others take this one
import { ScrollView as Native, type ScrollViewInstance, type ScrollViewProps } from 'react-native'

export function ScrollView(props: ScrollViewProps & { ref?: Ref<ScrollViewInstance> }) {
  return <Native keyboardShouldPersistTaps="handled" {...props} />
}

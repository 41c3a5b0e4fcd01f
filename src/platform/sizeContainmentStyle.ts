import type { ViewStyle } from 'react-native'

/** Style for large views whose size doesn't depend on their content. It only has an effect in browsers. */
export const SIZE_CONTAINMENT_STYLE: ViewStyle = {}

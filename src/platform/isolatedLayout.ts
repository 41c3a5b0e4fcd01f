import type { ViewStyle } from 'react-native'

/** For a view whose size doesn't come from what stands in it. */
export const SIZE_CONTAINMENT_STYLE: ViewStyle = {}

// The browser's twin. A letter that is typed or a word that arrives would have all views around it laid out again.
import type { ViewStyle } from 'react-native'

export const SIZE_CONTAINMENT_STYLE = { contain: 'size layout' } as ViewStyle

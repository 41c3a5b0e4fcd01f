// The browser's twin. A letter that is typed or a word that arrives would have all views around it laid out again.
import type { ViewStyle } from 'react-native'

export const OWN_LAYOUT = { contain: 'size layout' } as ViewStyle

// Isolates the layout of a view from the rest of the page. Otherwise, every typed letter and every new word of a reply
// would cause a layout of the whole page.
import type { ViewStyle } from 'react-native'

export const SIZE_CONTAINMENT_STYLE = { contain: 'size layout' } as ViewStyle

// In a browser, the page's swipe ignores touches on content that scrolls sideways.
import { ScrollView } from 'react-native'
import type { HorizontalScrollProps } from './horizontalScroll'

export type { HorizontalScrollProps }

export function HorizontalScroll(props: HorizontalScrollProps) {
  return <ScrollView horizontal {...props} />
}

// The browser's twin: there a drag leaves the finger to what scrolls.
import { ScrollView } from 'react-native'
import type { HorizontalScrollProps } from './horizontalScroll'

export type { HorizontalScrollProps }

export function HorizontalScroll(props: HorizontalScrollProps) {
  return <ScrollView horizontal {...props} />
}

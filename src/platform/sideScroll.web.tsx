// The browser's twin: there a drag leaves the finger to what scrolls.
import { ScrollView } from 'react-native'
import type { SideScrollProps } from './sideScroll'

export type { SideScrollProps }

export function SideScroll(props: SideScrollProps) {
  return <ScrollView horizontal {...props} />
}

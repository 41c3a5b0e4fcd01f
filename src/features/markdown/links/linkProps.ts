// What makes a text a link. In a browser it has its address: it shows before it is followed, and the browser's own
// menu and middle click know it. A tap still goes the app's way.
import { type GestureResponderEvent, Platform, type TextProps } from 'react-native'

export function linkProps(url: string, open: () => unknown): TextProps {
  const onPress = (event?: GestureResponderEvent) => {
    event?.preventDefault()
    open()
  }
  const address = Platform.OS === 'web' && {
    href: url,
    hrefAttrs: { target: '_blank', rel: 'noopener noreferrer' },
  }
  return { role: 'link', onPress, ...address }
}

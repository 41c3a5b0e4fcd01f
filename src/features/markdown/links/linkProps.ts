// Props that make a text a link. In browsers, the link has a real address, which the browser needs for its own menu and
// the middle mouse button.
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

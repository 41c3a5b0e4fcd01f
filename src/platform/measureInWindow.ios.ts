// Measures views with a native module. On iPhones, a page can be a card that doesn't start at the top of the window,
// and React Native would measure relative to the card.
import { findNodeHandle } from 'react-native'
import { KeyboardControllerNative } from 'react-native-keyboard-controller'
import type { RectInWindow, ViewHandle } from './measureInWindow'

export type { RectInWindow, ViewHandle }

export async function measureInWindow(view: ViewHandle): Promise<RectInWindow | null> {
  const tag = findNodeHandle(view)
  return tag ? KeyboardControllerNative.viewPositionInWindow(tag).catch(() => null) : null
}

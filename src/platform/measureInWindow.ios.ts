// An iPhone's page may be a card that begins further down, and React Native measures from its corner.
import { findNodeHandle } from 'react-native'
import { KeyboardControllerNative } from 'react-native-keyboard-controller'
import type { ViewHandle, WindowRect } from './measureInWindow'

export type { ViewHandle, WindowRect }

export async function measureInWindow(view: ViewHandle): Promise<WindowRect | null> {
  const tag = findNodeHandle(view)
  return tag ? KeyboardControllerNative.viewPositionInWindow(tag).catch(() => null) : null
}

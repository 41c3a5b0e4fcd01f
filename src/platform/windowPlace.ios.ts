// An iPhone's page may be a card that begins further down, and React Native measures from its corner.
import { findNodeHandle } from 'react-native'
import { KeyboardControllerNative } from 'react-native-keyboard-controller'
import type { ViewHandle, WindowPlace } from './windowPlace'

export type { ViewHandle, WindowPlace }

export async function placeInWindow(view: ViewHandle): Promise<WindowPlace | null> {
  const tag = findNodeHandle(view)
  return tag ? KeyboardControllerNative.viewPositionInWindow(tag).catch(() => null) : null
}

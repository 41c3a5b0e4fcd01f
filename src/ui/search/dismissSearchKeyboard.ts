// Closes the on-screen keyboard, if there is one.
import { Keyboard } from 'react-native'

export function dismissSearchKeyboard(): void {
  try {
    Keyboard.dismiss()
  } catch {
    // Platforms without keyboard control have no keyboard to close.
  }
}

// Puts the keyboard away, where there is one.
import { Keyboard } from 'react-native'

export function dismissSearchKeyboard(): void {
  try {
    Keyboard.dismiss()
  } catch {
    // A platform without keyboard control has nothing to put away.
  }
}

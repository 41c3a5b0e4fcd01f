// Props for texts that open a menu after a long press. In browsers, the user can also select a part of the text with
// the mouse. The menu's "Copy" then copies only this part.
import { Keyboard, type PressableProps } from 'react-native'
import { KeyboardController } from 'react-native-keyboard-controller'

/**
 * Usually, a tap on the list closes the keyboard. A text with a menu receives the tap itself, so it has to close the
 * keyboard.
 */
export const selectableTextPressProps: PressableProps = {
  android_disableSound: true,
  // Without an on-screen keyboard, the user is typing on a real one. The text field then keeps the focus.
  onPress: () => KeyboardController.isVisible() && Keyboard.dismiss(),
}

/** The selected text that was under the last press, if any. */
export const consumeSelectedText = (): string => ''

// What a press on a text that has a menu does besides, and the words on which a mouse has asked for that menu. Phones
// select only where nothing else is done with a text.
import { Keyboard, type PressableProps } from 'react-native'
import { KeyboardController } from 'react-native-keyboard-controller'

/**
 * Spread over such a text. For its menu it takes every touch, also the tap that closes the keyboard anywhere else in the
 * list.
 */
export const captureSelectionOnPressProps: PressableProps = {
  android_disableSound: true,
  // Without one on the display, somebody writes on real keys.
  onPress: () => KeyboardController.isVisible() && Keyboard.dismiss(),
}

/** Those that lay selected under the newest press on such a text, if any did. */
export const takeCapturedSelection = (): string => ''

// Typing on the computer, piece by piece, for as long as the person has control.
import { isUnsupported } from '../../link/failures'
import { stripSentinels } from './liveText'
import { splitTextSafely, type TypedText } from './typedText'

/** The computer's keyboard. Each call resolves once the computer did it. */
export interface Keyboard {
  type(text: string): Promise<unknown>
  press(key: string, modifiers?: readonly string[]): Promise<unknown>
}

/** "ended": control ended before all of it was typed, and the rest stayed on the phone. */
export type Typing = 'typed' | 'ended' | 'failed'

/** One after the other, each with its way there and back, they would fall behind whoever holds the key. */
const BACKSPACES_AT_ONCE = 8

export async function sendDesktopText(
  { backspaces, text }: TypedText,
  keyboard: Keyboard,
  isWanted: () => boolean,
): Promise<Typing> {
  const typed = stripSentinels(text)
  try {
    for (let left = backspaces; left > 0; left -= BACKSPACES_AT_ONCE) {
      if (!isWanted()) return 'ended'
      const pressed = Array.from({ length: Math.min(left, BACKSPACES_AT_ONCE) }, () =>
        keyboard.press('backspace'),
      )
      await Promise.all(pressed)
    }
    for (const piece of splitTextSafely(typed)) {
      if (!isWanted()) return 'ended'
      await keyboard.type(piece)
    }
    return 'typed'
  } catch (failure) {
    return isUnsupported(failure) ? pressEach(typed, keyboard, isWanted) : 'failed'
  }
}

/** For computers that know keys only. There is a key for nothing but ASCII. */
async function pressEach(text: string, keyboard: Keyboard, isWanted: () => boolean): Promise<Typing> {
  for (let at = 0; at < text.length; at++) if (text.charCodeAt(at) > 127) return 'failed'
  try {
    for (const character of text) {
      if (!isWanted()) return 'ended'
      if (character >= 'A' && character <= 'Z') await keyboard.press(character.toLowerCase(), ['shift'])
      else await keyboard.press(KEY_NAMES.get(character) ?? character)
    }
    return 'typed'
  } catch {
    return 'failed'
  }
}

const KEY_NAMES = new Map([
  ['\n', 'enter'],
  [' ', 'space'],
])

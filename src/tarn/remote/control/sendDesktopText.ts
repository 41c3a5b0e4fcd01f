// Typing on the computer, piece by piece, for as long as the person has control.
import { isUnsupportedRequestError } from '../../link/failures'
import { stripSentinels } from './liveText'
import { splitTextSafely, type TextEdit } from './textEdit'

/** The computer's keyboard. Each call resolves once the computer did it. */
export interface RemoteKeyboard {
  type(text: string): Promise<unknown>
  press(key: string, modifiers?: readonly string[]): Promise<unknown>
}

/** "ended": control ended before all of it was typed, and the rest stayed on the phone. */
export type TypingOutcome = 'typed' | 'ended' | 'failed'

/** One after the other, each with its way there and back, they would fall behind whoever holds the key. */
const MAX_PARALLEL_BACKSPACES = 8

export async function sendDesktopText(
  { backspaces, text }: TextEdit,
  keyboard: RemoteKeyboard,
  isWanted: () => boolean,
): Promise<TypingOutcome> {
  const typed = stripSentinels(text)
  try {
    for (let left = backspaces; left > 0; left -= MAX_PARALLEL_BACKSPACES) {
      if (!isWanted()) return 'ended'
      const pressed = Array.from({ length: Math.min(left, MAX_PARALLEL_BACKSPACES) }, () =>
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
    return isUnsupportedRequestError(failure) ? pressKeysFor(typed, keyboard, isWanted) : 'failed'
  }
}

/** For computers that know keys only. There is a key for nothing but ASCII. */
async function pressKeysFor(
  text: string,
  keyboard: RemoteKeyboard,
  isWanted: () => boolean,
): Promise<TypingOutcome> {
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

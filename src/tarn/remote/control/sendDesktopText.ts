// Types a text on the computer, piece by piece, as long as the user has control.
import { isUnsupportedRequestError } from '../../link/requestErrors'
import { type RemoteTextEdit, splitTextSafely } from './remoteTextEdit'
import { stripSentinels } from './remoteTypingField'

/** The computer's keyboard. The promises resolve when the computer has finished the action. */
export interface RemoteKeyboard {
  type(text: string): Promise<unknown>
  press(key: string, modifiers?: readonly string[]): Promise<unknown>
}

/** "ended" means that control ended before everything was typed. The rest isn't sent. */
export type TypingOutcome = 'typed' | 'ended' | 'failed'

/**
 * How many backspaces are sent at once. If each one waited for the response to the previous one, deleting would be
 * slower than the user's key repeat.
 */
const MAX_PARALLEL_BACKSPACES = 8

export async function sendDesktopText(
  { backspaces, text }: RemoteTextEdit,
  keyboard: RemoteKeyboard,
  isWanted: () => boolean,
): Promise<TypingOutcome> {
  const typed = stripSentinels(text)
  try {
    for (let remaining = backspaces; remaining > 0; remaining -= MAX_PARALLEL_BACKSPACES) {
      if (!isWanted()) return 'ended'
      const pressed = Array.from({ length: Math.min(remaining, MAX_PARALLEL_BACKSPACES) }, () =>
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

/**
 * Types a text key by key, for computers that can only press keys. Fails if the text contains anything but ASCII
 * characters, because only these have a key.
 */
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

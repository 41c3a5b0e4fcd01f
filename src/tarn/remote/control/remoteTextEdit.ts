// Edits of a text on the computer. An edit deletes characters before the cursor and then types new ones.

export interface RemoteTextEdit {
  /** Number of characters to delete before the cursor. */
  readonly backspaces: number
  readonly text: string
}

/** The longest text that a computer accepts at once, in UTF-16 units. */
export const LIVE_TEXT_CHUNK_MAX_CODE_UNITS = 4096

/** Merges two edits. Characters that the second edit would delete are never typed. */
export function mergeTextEdits(first: RemoteTextEdit, second: RemoteTextEdit): RemoteTextEdit {
  const characters = splitCharacters(first.text)
  const deletedCount = Math.min(characters.length, second.backspaces)
  return {
    backspaces: first.backspaces + second.backspaces - deletedCount,
    text: characters.slice(0, characters.length - deletedCount).join('') + second.text,
  }
}

/**
 * Returns the edit that turns `before` into `after`, with the cursor at the end. For "helo" and "hello", the edit
 * deletes "o" and types "lo".
 */
export function computeTextEdit(before: string, after: string): RemoteTextEdit {
  if (after.startsWith(before)) return { backspaces: 0, text: after.slice(before.length) }
  const [old, now] = [splitCharacters(before), splitCharacters(after)]
  let commonLength = 0
  while (commonLength < old.length && old[commonLength] === now[commonLength]) commonLength++
  return { backspaces: old.length - commonLength, text: now.slice(commonLength).join('') }
}

/** Splits a text into parts of at most `maxCodeUnits` UTF-16 units. Never splits a surrogate pair, such as an emoji. */
export function splitTextSafely(text: string, maxCodeUnits = LIVE_TEXT_CHUNK_MAX_CODE_UNITS): string[] {
  const limit = Math.max(2, Math.trunc(maxCodeUnits))
  const chunks: string[] = []
  for (let start = 0; start < text.length; ) {
    let end = Math.min(start + limit, text.length)
    if (end < text.length && isHighSurrogate(text, end - 1) && isLowSurrogate(text, end)) end--
    chunks.push(text.slice(start, end))
    start = end
  }
  return chunks
}

const isHighSurrogate = (text: string, at: number) => (text.charCodeAt(at) & 0xfc00) === 0xd800
const isLowSurrogate = (text: string, at: number) => (text.charCodeAt(at) & 0xfc00) === 0xdc00

const ZERO_WIDTH_JOINER = 0x200d

/**
 * Splits a text into the characters that one Backspace deletes. An emoji with several parts counts as one character.
 */
function splitCharacters(text: string): string[] {
  const characters: string[] = []
  let isJoined = false
  let isHalfFlag = false
  for (const part of text) {
    const code = part.codePointAt(0)!
    const completesFlag: boolean = isHalfFlag && isFlagLetter(code)
    if (
      characters.length > 0 &&
      (isJoined || completesFlag || code === ZERO_WIDTH_JOINER || isCombining(code))
    ) {
      characters[characters.length - 1] += part
    } else characters.push(part)
    isJoined = code === ZERO_WIDTH_JOINER
    isHalfFlag = isFlagLetter(code) && !completesFlag
  }
  return characters
}

/** The flag of a country consists of two such letters, for example of "D" and "E". */
const isFlagLetter = (code: number) => code >= 0x1f1e6 && code <= 0x1f1ff

/**
 * True for characters that change the one before them: accents, skin tones, the selectors for emoji variants, and the
 * letters that turn a black flag into the flag of a region, such as Scotland.
 */
const isCombining = (code: number) =>
  (code >= 0x300 && code <= 0x36f) ||
  (code >= 0xfe00 && code <= 0xfe0f) ||
  (code >= 0x1f3fb && code <= 0x1f3ff) ||
  (code >= 0xe0020 && code <= 0xe007f) ||
  code === 0x20e3

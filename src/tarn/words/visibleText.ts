// Text that somebody judges before it runs or opens. Whatever could hide a part of it stands as a mark: characters
// that turn the direction of reading or can't be seen at all, and blanks so many that they push the rest away.

/** More of the same blank in a row than any command needs. */
const LONG_RUN = 16
const MANY_LINES = 4

const INVISIBLE = [
  // Controls but for tab and line feed, and what Unicode calls format characters or ignorable ones.
  '\\0-\\x08\\x0b-\\x1f\\x7f-\\x9f\\xad\\u034f\\u061c\\u115f\\u1160\\u17b4\\u17b5\\u180b-\\u180f\\u200b-\\u200f',
  '\\u202a-\\u202e\\u2060-\\u206f\\u3164\\ufe00-\\ufe0f\\ufeff\\uffa0\\ufff0-\\ufffb\\u{e0000}-\\u{e0fff}',
  // Blanks that a shell reads as letters.
  '\\xa0\\u1680\\u2000-\\u200a\\u2028\\u2029\\u202f\\u205f\\u2800\\u3000',
  // Controls of notes, shorthand and hieroglyphs.
  '\\u{13430}-\\u{1343f}\\u{1bca0}-\\u{1bca3}\\u{1d159}\\u{1d173}-\\u{1d17a}',
].join('')

const HIDING = new RegExp(`([${INVISIBLE}])\\1*| {${LONG_RUN},}|\\t{${LONG_RUN},}|\\n{${MANY_LINES},}`, 'gu')

export function visibleText(text: string): string {
  return text.replace(HIDING, (run, invisible: string | undefined, at: number) => {
    const count = [...run].length
    if (invisible === undefined)
      return run[0] === '\n' ? `\n⟨↵ ×${count}⟩\n` : `⟨${run[0] === ' ' ? '␣' : '⇥'} ×${count}⟩`
    if (joinsEmoji(run, text.slice(Math.max(0, at - 2), at), text.slice(at + 1, at + 3))) return run
    const name = invisible.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')
    return count === 1 ? `⟨U+${name}⟩` : `⟨U+${name} ×${count}⟩`
  })
}

/** "❤️" and its like are one picture made of several characters. */
function joinsEmoji(run: string, before: string, after: string): boolean {
  if (run === '\ufe0f') return /\p{Extended_Pictographic}$/u.test(before)
  const isPicture = /(?:\p{Extended_Pictographic}|\p{Emoji_Modifier}|\ufe0f)$/u.test(before)
  return run === '\u200d' && isPicture && /^\p{Extended_Pictographic}/u.test(after)
}

const FROM_RIGHT_TO_LEFT =
  /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]+/gu

/** Words of Hebrew or Arabic would turn what stands between and behind them, "kill א 1 2" into "kill 2 1 א". */
export function inWrittenOrder(text: string): string {
  return text.replace(FROM_RIGHT_TO_LEFT, '\u2068$&\u2069')
}

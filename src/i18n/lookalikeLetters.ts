// Letters and points as the eye takes them: a name in letters of other alphabets, or in mathematical ones, can look like
// a plain one that belongs to somebody else.

/** Behind each plain character those that can't be told from it. */
const LOOKALIKES = [
  ...['aаαɑ', 'cсϲᴄ', 'dԁ', 'eеҽ', 'gɡց', 'hһհ', 'iіιıɩ', 'jјϳ', 'kκ', 'lӏǀ|', 'nոռ', 'oоοօᴏ', 'pрρ', 'qԛգ'],
  ...['sѕꜱ', 'uυսᴜ', 'vνѵᴠ', 'wԝѡաᴡ', 'xхχ', 'yуγүʏ', 'zᴢ', '-‐‑‒–−', ':։׃꞉ː', '/⁄∕╱⧸'],
  '.。․·‧∙⋅•⸱・ꓸꞏ۔',
]
const PLAIN_BY_LOOKALIKE = new Map(
  LOOKALIKES.flatMap(([plain = '', ...others]) => others.map(other => [other, plain])),
)
const LOOKALIKE_PATTERN = new RegExp(`[${[...PLAIN_BY_LOOKALIKE.keys()].join('')}]`, 'gu')

/** "🅖🅘🅣", which have no plain form of their own. */
const FILLED_LETTERS = /[\u{1f150}-\u{1f169}\u{1f170}-\u{1f189}]/gu
const plainFormOfFilled = (letter: string) =>
  String.fromCharCode(97 + (((letter.codePointAt(0) ?? 0) - 0x1f150) % 32))

export function replaceLookalikeLetters(text: string): string {
  const folded = text.normalize('NFKC').toLowerCase().replace(FILLED_LETTERS, plainFormOfFilled)
  return folded.replace(LOOKALIKE_PATTERN, other => PLAIN_BY_LOOKALIKE.get(other) ?? other)
}

/** "gіthub.com" with one letter of another alphabet, but not "köln.example". */
export function looksLikeAsciiText(name: string): boolean {
  const isPlain = /^[\x20-\x7e]*$/
  return !isPlain.test(name) && isPlain.test(replaceLookalikeLetters(name))
}

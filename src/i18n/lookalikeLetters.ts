// Detects letters that look like others. With such letters, a name can imitate somebody else's, as in "gіthub.com".

/** Each string starts with a plain character, followed by its lookalikes. */
const LOOKALIKES = [
  ...['aаαɑ', 'cсϲᴄ', 'dԁ', 'eеҽ', 'gɡց', 'hһհ', 'iіιıɩ', 'jјϳ', 'kκ', 'lӏǀ|', 'nոռ', 'oоοօᴏ', 'pрρ', 'qԛգ'],
  ...['sѕꜱ', 'uυսᴜ', 'vνѵᴠ', 'wԝѡաᴡ', 'xхχ', 'yуγүʏ', 'zᴢ', '-‐‑‒–−', ':։׃꞉ː', '/⁄∕╱⧸'],
  '.。․·‧∙⋅•⸱・ꓸꞏ۔',
]
const PLAIN_BY_LOOKALIKE = new Map(
  LOOKALIKES.flatMap(([plain = '', ...lookalikes]) => lookalikes.map(lookalike => [lookalike, plain])),
)
const LOOKALIKE_PATTERN = new RegExp(`[${[...PLAIN_BY_LOOKALIKE.keys()].join('')}]`, 'gu')

/** Letters such as "🅖🅘🅣", which Unicode normalization doesn't convert. */
const FILLED_LETTERS = /[\u{1f150}-\u{1f169}\u{1f170}-\u{1f189}]/gu
const plainFormOfFilled = (letter: string) =>
  String.fromCharCode(97 + (((letter.codePointAt(0) ?? 0) - 0x1f150) % 32))

export function replaceLookalikesWithAscii(text: string): string {
  const folded = text.normalize('NFKC').toLowerCase().replace(FILLED_LETTERS, plainFormOfFilled)
  return folded.replace(LOOKALIKE_PATTERN, other => PLAIN_BY_LOOKALIKE.get(other) ?? other)
}

/** True for "gіthub.com" with one letter of another alphabet, but not for "köln.example". */
export function imitatesAsciiText(name: string): boolean {
  const isPlain = /^[\x20-\x7e]*$/
  return !isPlain.test(name) && isPlain.test(replaceLookalikesWithAscii(name))
}

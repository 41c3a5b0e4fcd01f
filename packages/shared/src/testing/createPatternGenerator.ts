// Creates random regular expressions, and texts to test them with. The same seed always creates the same ones.
const CHARACTERS = ['a', 'b', 'B', '中', '😀', '\\u{62}', '.', '\\w', '[^a]', '\\p{L}', '[\\]a)]']
const REPEATS = ['', '', '+', '*', '?', '{2}', '{1,2}', '+?']
const ASSERTIONS = ['^', '$', '\\b', '\\B']
const GROUPS = ['(', '(?:', '(?=', '(?!', '(?<=', '(?<!']

export function createPatternGenerator(seed: number) {
  let state = seed
  const below = (limit: number) => {
    // The product stays below 2^53, so the arithmetic is exact on every engine. The seed must not
    // be 0 or a multiple of 2147483647, or the state stays 0. Seed 1 gives 48271, so `below(8)`
    // returns 7.
    state = (state * 48271) % 2147483647
    return state % limit
  }
  const pick = (items: readonly string[]) => items[below(items.length)]!
  const part = (depth: number): string => {
    if (!below(8)) return pick(ASSERTIONS)
    // Depth 0 always ends in a character, which stops the recursion between `part` and `pattern`.
    if (depth === 0 || below(3)) return pick(CHARACTERS) + pick(REPEATS)
    const group = pick(GROUPS)
    // Lookarounds get no repeat, because Unicode mode rejects it as a syntax error.
    return `${group}${pattern(depth - 1)})${/[=!]/.test(group) ? '' : pick(['', '+', '?', '{2}'])}`
  }
  const pattern = (depth = 3): string =>
    Array.from({ length: 1 + below(3) }, () => part(depth)).join(below(4) ? '' : '|')
  const text = (characters: readonly string[], maxLength: number) =>
    Array.from({ length: below(maxLength + 1) }, () => pick(characters)).join('')
  return { pattern, text, below }
}

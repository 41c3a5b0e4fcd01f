/*
 * Checks how a token list is walked and what the scanning helpers add to one. The cursor tests
 * pair words with kinds by hand instead of running a lexer. Calls within a test build on one
 * another, because taking a token moves the shared cursor. The last table compares both the
 * returned position and the pushed tokens, since a result of 0 means that nothing was read.
 */
import { expect, it } from 'vitest'
import { type AccessibilityTextTokenKind, parseAccDescr, skipSpaceAndComments } from './textScanning.ts'
import { TokenCursor, type TokenList } from './tokenCursor.ts'

type Kind = 'WORD' | 'CHAR' | 'INVALID' | '$end'

function cursor(text: string, kinds: Kind[]): TokenCursor<Kind> {
  const texts = text.split(' ')
  // The words before a token are joined again to get its offset, and every word but the first adds
  // 1 for the space in front of it: "a b !" gives 0, 2 and 4.
  const starts = texts.map((_, i) => texts.slice(0, i).join(' ').length + (i && 1))
  return new TokenCursor(
    'lamp',
    text,
    { kinds, texts, starts },
    { nameOf: (kind, char) => (kind === 'CHAR' ? char : kind) },
  )
}

it('reports unexpected tokens and unrecognized text', () => {
  const tokens = cursor('a b !', ['WORD', 'CHAR', 'INVALID'])
  expect(tokens.take()).toBe('a')
  expect(() => tokens.expect('WORD')).toThrow("Parse error on line 1:\na b !\n--^\nExpecting 'WORD', got 'b'")
  expect(() => tokens.fail("'WORD', '$end'")).toThrow("Expecting 'WORD', '$end', got 'b'")
  tokens.take()
  expect(() => tokens.expect('WORD')).toThrow('Lexical error on line 1. Unrecognized text.\na b !\n----^')
})

it('stays at the last token', () => {
  // The trailing space yields an empty second text, which stands for "$end". The array is
  // evaluated in order, so both peeks run before `accept('WORD')` moves the cursor.
  const tokens = cursor('a ', ['WORD', '$end'])
  expect([tokens.peekKind(), tokens.peekKind(5), tokens.accept('CHAR'), tokens.accept('WORD')]).toEqual([
    '$end',
    '$end',
    false,
    true,
  ])
  tokens.take()
  expect(tokens.kind).toBe('$end')
})

it('skips blanks and comments, but stops at a line feed at the start or after a comment', () => {
  expect(skipSpaceAndComments('  # note\nx', 0)).toBe(8)
  expect(skipSpaceAndComments('  \nx', 0)).toBe(3)
  expect(skipSpaceAndComments('%% note', 0)).toBe(7)
  expect(skipSpaceAndComments(' %{x', 0)).toBe(1)
})

it.each<[string, number, string[]]>([
  ['accTitle : a b\nx', 14, ['acc_title accTitle : ', 'acc_title_value a b']],
  ['ACCDESCR:\n a', 12, ['acc_descr ACCDESCR:\n ', 'acc_descr_value a']],
  ['accdescr { a } x', 14, ['acc_descr_multiline_value a ']],
  ['accDescr {}', 11, []],
  ['accDescr { a', 12, ['acc_descr_multiline_value a', 'acc_descr_multiline_value ']],
  ['accTitleX', 0, []],
  ['accTitle {a}', 0, []],
])('reads the accessibility text in %j', (text, end, expected) => {
  const tokens: TokenList<AccessibilityTextTokenKind> = { kinds: [], texts: [], starts: [] }
  expect(parseAccDescr(text, 0, tokens)).toBe(end)
  expect(tokens.kinds.map((kind, i) => `${kind} ${tokens.texts[i]}`)).toEqual(expected)
})

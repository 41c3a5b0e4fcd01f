/*
 * Runs the shared token definitions through `tokenize` and `TokenParser` with a small grammar for
 * a made-up diagram type. The order of the table matters, because the first definition that
 * matches is taken unless one of its longer alternatives replaces it. Kinds are indexes in that
 * table, so the tests look them up by object identity. Other tests cover the functions that clean
 * up statement values, and the positions in errors.
 */
import { expect, it } from 'vitest'
import type { KivaError } from '../contract/diagramError.ts'
import {
  ACC_DESCR,
  ACC_TITLE,
  accDescrText,
  accTitleText,
  DIRECTIVE,
  guardedTitleToken,
  keywordToken,
  NEWLINE,
  SINGLE_LINE_COMMENT,
  STRING,
  titleText,
  unquoteString,
  WHITESPACE,
  YAML,
} from './sharedTokenDefinitions.ts'
import { type TokenDef, tokenize } from './tokenize.ts'
import { TokenParser } from './tokenParser.ts'

/**
 * Quotes and braces belong to this token so that an unclosed string or description still becomes
 * words. With a plain `\w`, the case `"a` would be a lexical error.
 */
const ID: TokenDef = { name: 'ID', pattern: /[\w{}"']+/ }
/**
 * This has to be the same `ID` object as in the table, because `tokenize` finds alternatives with
 * `indexOf`.
 */
const LAMP = { ...keywordToken('lamp'), longer: [ID] }
const TITLE = guardedTitleToken(/\w/)
const table = [
  LAMP,
  ACC_DESCR,
  ACC_TITLE,
  TITLE,
  STRING,
  ID,
  NEWLINE,
  WHITESPACE,
  YAML,
  DIRECTIVE,
  SINGLE_LINE_COMMENT,
]

function tokens(text: string): string[] {
  const { kinds, starts, ends } = tokenize(text, table, 'lamp')
  // Drops the end mark, whose kind of -1 has no entry in the table.
  return kinds.slice(0, -1).map((kind, i) => `${table[kind]!.name} ${text.slice(starts[i], ends[i])}`)
}

it.each<[string, string[]]>([
  ['lamp lamps', ['lamp lamp', 'ID lamps']],
  ['lamp%% note', ['lamp lamp']],
  ['title My  day %% note', ['TITLE title My  day ']],
  ['titles', ['ID titles']],
  ['"a \\" b" \'c\'', ['STRING "a \\" b"', "STRING 'c'"]],
  ['"a', ['ID "a']],
  ['accDescr { a\n b } x', ['ACC_DESCR accDescr { a\n b }', 'ID x']],
  ['accDescr { a', ['ID accDescr', 'ID {', 'ID a']],
  ['%%{init: {} }%%\nx', ['ID x']],
  ['%%{init\nx', ['NEWLINE \n', 'ID x']],
  ['%%{a}%%b }%%\r\nx', ['ID x']],
  ['---\na: 1\n---\nx', ['ID x']],
  ['---\n---\nx', ['ID x']],
])('tokenizes %j', (text, expected) => expect(tokens(text)).toEqual(expected))

it('a token is replaced by the first longer alternative that matches more text, not by the longest', () => {
  const longer: TokenDef[] = [
    { name: 'seven', pattern: /a{7}/ },
    { name: 'nine', pattern: /a{9}/ },
  ]
  // At 0, "five" matches up to 5, then "seven" reaches 7 and wins before "nine" is tried. The two
  // remaining letters fit only "one", which ends at 9. The last 9 is the end mark.
  const all = [{ name: 'five', pattern: 'aaaaa', longer }, ...longer, { name: 'one', pattern: /a*/ }]
  expect(tokenize('aaaaaaaaa', all, 'lamp').ends).toEqual([7, 9, 9])
})

it('removes keywords and unnecessary white space from the values of statements', () => {
  expect(titleText('  title My  day ')).toBe('My day')
  expect(accTitleText('accTitle: My\t title ')).toBe('My title')
  expect(accDescrText('accDescr : one: {two} ')).toBe('one: {two}')
  expect(accDescrText('accDescr {\n\n  one  two \n\n\t three\n}')).toBe('one two\nthree')
  expect(unquoteString('"a\\n\\q\\""')).toBe('a\nq"')
})

it('reports the position of unrecognized text, and of missing text at the end', () => {
  const failure = (text: string): Partial<KivaError> => {
    try {
      const parser = new TokenParser(tokenize(text, table, 'lamp'), table, 'lamp')
      parser.expect(table.indexOf(LAMP))
      parser.accept(table.indexOf(NEWLINE))
      parser.expect(table.indexOf(ID))
    } catch (error) {
      return error as KivaError
    }
    // Stands outside the `try`, so that a text that parses fails the test instead of being
    // returned as its error.
    throw new Error('It was read.')
  }
  expect(failure('lamp\n =')).toMatchObject({
    message: 'Lexical error on line 2. Unrecognized text.\n =\n-^',
    code: 'syntax',
    type: 'lamp',
    line: 2,
    column: 2,
  })
  expect(failure('lamp "a"').message).toBe(
    'Parse error on line 1:\nlamp "a"\n-----^\nExpecting token of type \'ID\' but found `"a"`.',
  )
  expect(failure('lamp\n\n')).toMatchObject({ line: 1, column: 5 })
  // `accept` has taken only the first line feed, so the second one is the token that was found.
  expect(failure('lamp\n\n').message).toMatch("Expecting token of type 'ID' but found `\n`.")
  expect(failure('lamp\n').message).toMatch('but found end of input.')
})

/*
 * Describes the accepted YAML by pairs of input and result, first for values on one line, then for
 * blocks in which indentation and line breaks count. The last table lists rejected texts with
 * their messages. Two cases together fix the nesting limit: 65 levels parse and 66 don't.
 * `toEqual` ignores prototypes, so the results can be compared with plain object literals even if
 * they inherit nothing.
 */
import { describe, expect, it } from 'vitest'
import { parseYaml } from './yaml.ts'

const lines = (...sourceLines: string[]) => sourceLines.join('\n')

describe('single values', () => {
  // A leading zero leaves a number decimal, so 010 is 10, while 0x, 0o and 0b set the base: -0o17
  // is -(8 + 7) = -15. Text that only begins like a number, such as 12:30, stays a string. Keys
  // are resolved before they become strings, so 0x10 turns into the key 16.
  it.each<[string, unknown]>([
    ["{a: 1, b: [x, 'y z'], c}", { a: 1, b: ['x', 'y z'], c: null }],
    ['[1, 2,]', [1, 2]],
    ['[1 2]', ['1 2']],
    ['{a: 1 b: 2}', { a: '1 b: 2' }],
    ['{a: 1} # note', { a: 1 }],
    ['key: value # note', { key: 'value' }],
    ['key: a#b', { key: 'a#b' }],
    ['n: 010', { n: 10 }],
    ['n: 1.', { n: 1 }],
    ['h: 0x1F', { h: 31 }],
    ['o: -0o17', { o: -15 }],
    ['b: 0b101', { b: 5 }],
    ['inf: -.inf', { inf: Number.NEGATIVE_INFINITY }],
    ['nan: .nan', { nan: Number.NaN }],
    ['v: 1.2.3', { v: '1.2.3' }],
    ['t: True', { t: true }],
    ['e: ~', { e: null }],
    ['time: 12:30', { time: '12:30' }],
    ['0x10: a', { 16: 'a' }],
    ['~: a', { null: 'a' }],
    ["'it''s': \"a\\x41\\u4e2d\\n\"", { "it's": 'aA中\n' }],
    ['{[1, {toString: 2}]: b}', { '1,[object Object]': 'b' }],
    ['', null],
  ])('parses %s', (text, value) => expect(parseYaml(text)).toEqual(value))
})

describe('blocks', () => {
  // In plain and quoted values, a single line break becomes a space and an empty line becomes a
  // line feed. After "|", one final line feed is kept, after "|-" none, and after "|+" all of
  // them: "x" with two empty lines below gives three. In a folded block, a line that is indented
  // further keeps its line break and its extra spaces.
  it.each<[string, string, unknown]>([
    ['a list at the indentation of its key', lines('items:', '- a', '- b'), { items: ['a', 'b'] }],
    [
      'a mapping that starts on the line of its dash',
      lines('- name: a', '  value: 1', '- b'),
      [{ name: 'a', value: 1 }, 'b'],
    ],
    [
      'nested mappings',
      lines('a:', '  b:', '    c: 1', '  d: 2', 'e: 3'),
      { a: { b: { c: 1 }, d: 2 }, e: 3 },
    ],
    ['a value that continues on the next lines', lines('a: 1', ' b: 2', '', '  c'), { a: '1 b: 2\nc' }],
    ['a literal block', lines('a: |', '  x', '', '  y', '', 'b: 1'), { a: 'x\n\ny\n', b: 1 }],
    ['a literal block without its final line break', lines('a: |-', '  x', '   y', ''), { a: 'x\n y' }],
    ['a literal block with a comment', lines('a: | # in 3-4 steps', '  x'), { a: 'x\n' }],
    [
      'a literal block with all of its final line breaks',
      lines('a: |+', '  x', '', '', 'b: 1'),
      { a: 'x\n\n\n', b: 1 },
    ],
    ['a folded block', lines('a: >', '  a', '  b', '', '  c', '    d'), { a: 'a b\nc\n  d\n' }],
    [
      'braces over several lines',
      lines('a: {b: 1,', '  c: [2,', '  3]', '}', 'd: 4'),
      { a: { b: 1, c: [2, 3] }, d: 4 },
    ],
    ['a quoted text over several lines', lines('a: "x \\', '   y', '', ' z"', 'b: 1'), { a: 'x y\nz', b: 1 }],
    ['comments and document markers', lines('---', '# note', 'a: # note', '  b: 1'), { a: { b: 1 } }],
    ['an end marker after a list', lines('- a', '...'), ['a']],
  ])('parses %s', (_, text, value) => expect(parseYaml(text)).toEqual(value))

  it('treats names such as "__proto__" as ordinary keys', () => {
    const value = parseYaml(lines('__proto__: 1', 'constructor: 2')) as Record<string, unknown>
    // Entries are compared because `__proto__: 1` in an object literal would try to set the
    // prototype instead of creating a key.
    expect(Object.entries(value)).toEqual([
      ['__proto__', 1],
      ['constructor', 2],
    ])
    // A lookup of a missing key must not find a member inherited from `Object.prototype`.
    expect(value.toString).toBeUndefined()
  })
})

// `toThrow` with a string only looks for that text within the message, so the message may go on
// after the reason.
it.each([
  ['[1,,2]', "expected the node content, but found ','"],
  ["{a: 'x' b: 1}", 'missed comma between flow collection entries'],
  [lines('a: {b: 1', 'c: 2'), 'unexpected end of the stream within a flow collection'],
  ["a: 'b", 'unexpected end of the stream within a single quoted scalar'],
  ['a: "b\\"', 'unexpected end of the stream within a double quoted scalar'],
  ['a: "\\q"', 'unknown escape sequence'],
  ['a: "b" c', 'unexpected content after a value'],
  [lines('a:', '  b: 1', ' c: 2'), 'bad indentation of a mapping entry'],
  [lines('a: 1', '...'), 'can not read a block mapping entry'],
  [lines('- a', 'b'), 'end of the stream or a document separator is expected'],
  [lines('a:', '  \tb: 1'), 'tabs are not allowed for indentation'],
  ['['.repeat(66), 'nesting is too deep'],
])('rejects %j', (text, reason) => expect(() => parseYaml(text)).toThrow(`YAML: ${reason}`))

it('parses lists that are nested 65 levels deep', () => {
  // `JSON.stringify` writes nested empty lists without spaces, so its output has to equal the
  // input exactly.
  expect(JSON.stringify(parseYaml('['.repeat(65) + ']'.repeat(65)))).toBe('['.repeat(65) + ']'.repeat(65))
})

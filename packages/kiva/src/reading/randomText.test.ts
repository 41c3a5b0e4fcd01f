// For any text that an agent may write, `parse` returns a model or throws an error with the correct position.
import { expect, test } from 'vitest'
import { KivaError, parse, register, registered } from '../index.ts'
import { DIAGRAM_DETECTORS } from '../registry/detection.ts'
import { permissiveGrammar } from '../testing/permissiveGrammar.ts'
import { randomFrom, seeds } from '../testing/random.ts'

/**
 * All texts of a seed come from one generator, so each text depends on the draws before it.
 */
const TEXTS_PER_SEED = 150

/**
 * Every entry is equally likely to be drawn, so repeating one, such as the line feed, makes it
 * more frequent. Adding, removing or moving entries changes the texts that a seed produces.
 */
const TEXT_PIECES = [
  ...['\n', '\n', '\n', '\r\n', '\r', ' ', '  ', '\t', '\u3000', '\u2028', ';', ':', ',', '|', '::'],
  ...[
    '---\n',
    '---',
    '  ---\n',
    'title: a\n',
    'title a',
    'config:\n',
    '  pie: {a: 1}\n',
    '- a\n',
    'a: |\n',
    'a: "b',
  ],
  ...['%%', '%% note\n', '%%{init: {"a": 1}}%%', "%%{init: {'b':", '}%%', '%%{wrap}%%'],
  ...[
    '"',
    "'",
    '`',
    '\\',
    '\\"',
    '(',
    ')',
    '[',
    ']',
    '{',
    '}',
    '((',
    '))',
    '[[',
    ']]',
    '<',
    '>',
    '<b a="1">',
  ],
  ...[
    '-->',
    '---',
    '--',
    '==>',
    '-.->',
    '~~~',
    'o--',
    '--x',
    '@{',
    'shape: ',
    '->>',
    '+',
    '-',
    '*',
    '/',
    '=',
    '!',
    '?',
  ],
  ...[
    '#',
    '#quot;',
    '#35;',
    '&amp;',
    '&#0;',
    'style a fill:#fff;',
    'classDef b fill:#000;',
    'class a b',
    ':::c',
  ],
  ...[
    'a',
    'b',
    'A1',
    '中文',
    'é',
    '𝔸',
    '\ud800',
    '\u0000',
    '__proto__',
    'constructor',
    '0',
    '12',
    '-1.5e9',
    '2024-01-01',
  ],
  ...[
    'accTitle: a',
    'accDescr {',
    'accDescr: b',
    'end',
    'subgraph',
    'section',
    'direction LR',
    'click a "b"',
    'as',
  ],
]

// Runs while the module loads, before the tests, so that each header below belongs to a type with
// a grammar. Types that are already registered keep theirs.
for (const [type] of DIAGRAM_DETECTORS) if (!registered(type)) register(permissiveGrammar(type))

test.each(seeds(20))('parses random texts or throws a KivaError (seed %i)', seed => {
  const random = randomFrom(seed)
  const pick = <T>(choices: readonly T[]): T => choices[Math.floor(random() * choices.length)]!
  // `Array.from` drops the fraction of the length: a draw of 0.99 with a maximum of 12 gives 11
  // pieces, and a small draw gives none.
  const pieces = (maxPieces: number) =>
    Array.from({ length: random() * maxPieces }, () => pick(TEXT_PIECES)).join('')
  for (let count = 0; count < TEXTS_PER_SEED; count++) {
    const header = pick(DIAGRAM_DETECTORS)[1]
    // About three in ten texts may have pieces before the header, so that it also appears after
    // front matter, comments or stray text.
    const text = `${random() < 0.3 ? pieces(12) : ''}${header}${pick([' ', '\n', '-beta\n', ' TD\n'])}${pieces(60)}`
    try {
      expect(parse(text)).toBeTypeOf('object')
    } catch (error) {
      // This also catches a failed `expect` from the `try` block. The quoted text makes control
      // characters visible and can be pasted into a test.
      if (!(error instanceof KivaError)) throw new Error(`${JSON.stringify(text)} failed`, { cause: error })
      // Errors in use case diagrams have no snippet, only the position.
      if (error.line && error.type !== 'usecase') expectPosition(text, error)
    }
  }
})

/**
 * Computes the snippet again from the text as written, where a lone "\r" also ends a line. The
 * column may be one past the last character: in "a b", column 4 gives "---^".
 */
function expectPosition(text: string, { line, column, snippet }: KivaError): void {
  const sourceLine = text.split(/\r\n?|\n/)[line - 1]
  expect(snippet, JSON.stringify(text)).toBe(`${sourceLine}\n${'-'.repeat(column - 1)}^`)
  expect(column).toBeLessThanOrEqual(sourceLine!.length + 1)
}

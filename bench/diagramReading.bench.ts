// Agents write diagrams of any length, and even invalid ones are parsed on the JavaScript thread. Parsing a repeated
// character or marker must not take quadratic time, as it would if each occurrence started a new search to the end.
import { register } from '../packages/kiva/src/index.ts'
import { decodeEntities } from '../packages/kiva/src/reading/entityReferences.ts'
import { permissiveGrammar } from '../packages/kiva/src/testing/permissiveGrammar.ts'
import { parseIgnoringErrors } from './checkLinearTime'
import { compareSpeed } from './compareSpeed'

// This has to come before the first comparison, because both wrappers below write texts with the
// header "pie".
register(permissiveGrammar('pie'))

const parseInDiagram = (text: string) => parseIgnoringErrors(`pie\n${text}`)
/**
 * The line break before the closing marker keeps it on a line of its own, even if the text ends in
 * the middle of a line.
 */
const parseInFrontMatter = (text: string) => parseIgnoringErrors(`---\n${text}\n---\npie`)

/**
 * The pieces of a run are never mixed. Each is repeated by itself, so a slow one isn't hidden by
 * others that end its search early. The function decides where the text stands: in the body, in
 * the front matter, or directly in the decoder.
 */
const RUNS: Record<string, [run: (text: string) => void, pieces: string[]]> = {
  'blanks and line ends': [parseInDiagram, [' ', '\n', ' \n', '\r', '\t \n\u3000']],
  'quotes and brackets': [
    parseInDiagram,
    ['"', "'", '"\\"', '\\"\n', '(', '[', '{', '<', '<a ', '<a b="', '>'],
  ],
  'comments and directives': [
    parseInDiagram,
    ['%', '%%\n', '%% a\n', ' %%{', '%%{a ', '%%{init: {', '}%%', '%%{a}%%b'],
  ],
  'markers and references': [
    parseInDiagram,
    ['---\n', '---\n---a\n', '#', '#a', '#a;', 'style a:#;', 'classDef '],
  ],
  statements: [parseInDiagram, ['accDescr{', 'accDescr ', 'accTitle:\n', 'title ', 'title\n', 'a?', 'a\n!']],
  'blocks of front matter': [
    parseInFrontMatter,
    [
      'a: 1\n',
      '- a\n',
      'a\n  ',
      'a:\n',
      ' ',
      '\n',
      '- ',
      'a: |\n',
      '  a: >\n\n',
      '#',
      ' #',
      'a: "b\n',
      '---\n',
    ],
  ],
  'values of front matter': [
    parseInFrontMatter,
    [
      '[',
      '{',
      '{a: ',
      '{a: 1}, ',
      '"',
      "'",
      "''",
      '\\',
      '"\\\n',
      'a: [b,\n',
      'a: {b: c}\n',
      ': ',
      '1',
      '0x1',
    ],
  ],
  'characters by name': [decodeEntities, ['&', '&a', '&amp;', '&#', '&#1', 'ﬂ°', 'ﬂ°a', 'ﬂ°a¶ß', '¶', '¶ß']],
}

/**
 * An ordinary line with labels, a link and a comment, as a counterpart to the unusual runs below.
 * Both texts are valid lines repeated, so the time should about double.
 */
const diagram = '  A1["Read the lamp"] --> B2 %% note\n'
compareSpeed(
  'a diagram twice as long',
  () => parseInDiagram(diagram.repeat(600)),
  () => parseInDiagram(diagram.repeat(1200)),
  { maxRatio: 2.3 },
)

for (const [name, [run, pieces]] of Object.entries(RUNS)) {
  // Dividing by the length of the piece gives all texts nearly the same size: a piece of 3
  // characters is repeated 667 times, which makes 2,001.
  const short = pieces.map(piece => piece.repeat(Math.round(2_000 / piece.length)))
  const long = short.map(text => text.repeat(10))
  compareSpeed(
    `runs of ${name}, 20,000 characters against ten times 2,000`,
    () => {
      // Ten passes over the short texts read as many characters as one pass over the long ones.
      // Linear parsing thus gives a ratio near 1, and quadratic parsing one near 10.
      for (let i = 0; i < 10; i++) short.forEach(run)
    },
    () => long.forEach(run),
    { maxRatio: 1.3 },
  )
}

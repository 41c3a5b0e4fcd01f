// Parses pie charts. Each line is a label with a value.
import { KivaError } from '../../contract/diagramError.ts'
import { createNumberScanner } from '../../reading/createNumberScanner.ts'
import {
  type DiagramTexts,
  HIDDEN_TOKENS,
  readStatements,
  skipLineBreaks,
} from '../../reading/diagramTexts.ts'
import {
  ACC_DESCR,
  ACC_TITLE,
  keywordToken,
  NEWLINE,
  STRING,
  TITLE,
  unquoteString,
} from '../../reading/sharedTokenDefinitions.ts'
import { type TokenDef, tokenize } from '../../reading/tokenize.ts'
import { TokenParser } from '../../reading/tokenParser.ts'

export interface PieModel extends DiagramTexts {
  type: 'pie'
  /** Whether the legend shows the values. */
  showData: boolean
  /** In the order of the text. If a label occurs twice, only its first value is used. */
  sections: Map<string, number>
}

const PIE_TOKENS: readonly TokenDef[] = [
  keywordToken('showData'),
  keywordToken('pie'),
  { name: ':', pattern: ':' },
  { name: 'NUMBER_PIE', scanner: () => createNumberScanner({ signed: true }), first: '-0123456789' },
  ACC_DESCR,
  ACC_TITLE,
  TITLE,
  STRING,
  NEWLINE,
  ...HIDDEN_TOKENS,
]
const [SHOW_DATA, PIE, COLON, NUMBER] = [0, 1, 2, 3]

export function parsePie(text: string, frontMatterTitle?: string): PieModel {
  const parser = new TokenParser(tokenize(text, PIE_TOKENS, 'pie'), PIE_TOKENS, 'pie')
  const stringKind = parser.kindOf('STRING')
  const entries: [label: string, value: number][] = []
  const readSection = () => {
    if (parser.kind !== stringKind) return false
    const label = unquoteString(parser.take())
    parser.expect(COLON)
    entries.push([label, Number(parser.expect(NUMBER))])
    return true
  }
  skipLineBreaks(parser)
  parser.expect(PIE)
  const showData = parser.accept(SHOW_DATA)
  const expected = 'a section, a title, or a line break'
  const texts = readStatements(parser, readSection, expected, frontMatterTitle)
  return { type: 'pie', ...texts, showData, sections: createSections(entries) }
}

function createSections(entries: readonly (readonly [string, number])[]): Map<string, number> {
  const sections = new Map<string, number>()
  for (const [label, value] of entries) {
    if (value < 0) {
      const rule = 'Negative values are not allowed in pie charts. All slice values must be >= 0.'
      throw new KivaError(`"${label}" has invalid value: ${value}. ${rule}`, 'semantic', { type: 'pie' })
    }
    // Numbers with more than 308 digits are parsed as infinity. Treat them as 0, because otherwise all other slices
    // would disappear.
    if (!sections.has(label)) sections.set(label, Number.isFinite(value) ? value : 0)
  }
  return sections
}

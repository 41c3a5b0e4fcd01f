// Parses a Sankey diagram. Each row contains a source, a target and a value.
import { CONTROL_CHARS } from '../../drawing/escapeXml.ts'
import { type EditLog, mapOffsetThroughEdits } from '../../reading/edits.ts'
import { decodeEntities } from '../../reading/entityReferences.ts'
import { grammarError } from '../../reading/positions.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { lexSankey, type SankeyToken } from './lexSankey.ts'
import { normalizeCsvText } from './normalizeCsvText.ts'
import { SankeyModel } from './sankeyModel.ts'

/** A number with thousands separators, such as "1,200.50". Spreadsheets export numbers in this format. */
const NUMBER_WITH_SEPARATORS = /^\s*[+-]?\d{1,3}(?:,\d{3})+(?!\d)/
/** The letter for thousands, millions or more directly after a number, such as "k" in "800k" and "50kWh". */
const MAGNITUDE = /\d([kmgtb万亿])/i

export function parseSankey(text: string, frontMatterTitle?: string): SankeyModel {
  const edits: EditLog = []
  const tokenList = lexSankey(normalizeCsvText(text, edits))
  const toSourceOffset = (start: number) => mapOffsetThroughEdits(edits[0]!, start)
  const cursor = new TokenCursor<SankeyToken>('sankey', text, tokenList, {
    toSourceOffset,
    // At an invalid character, error messages name the kind of text that contains it.
    nameOf: kind => (kind === 'STUCK' ? (tokenList.kinds.at(-2) ?? kind) : kind),
  })
  const model = new SankeyModel(frontMatterTitle)
  const fail = (start: number, problem: string): never => {
    throw grammarError('sankey', text, toSourceOffset(start), problem)
  }

  const readField = () => {
    if (cursor.kind === 'NON_ESCAPED_TEXT') return cursor.take()
    cursor.expect('DQUOTE', "'DQUOTE', 'NON_ESCAPED_TEXT'")
    const field = cursor.expect('ESCAPED_TEXT')
    cursor.expect('DQUOTE')
    return field
  }
  const readName = () => {
    const { tokenStart } = cursor
    const name = readField().trim().replaceAll('""', '"')
    if (decodeEntities(name).search(CONTROL_CHARS) >= 0)
      fail(tokenStart, 'Invalid XML character in node name')
    cursor.expect('COMMA', "'COMMA', 'NEWLINE', 'EOF'")
    return name
  }
  const magnitudes = new Set<string | undefined>()
  const readRow = () => {
    const source = readName()
    const target = readName()
    const { tokenStart } = cursor
    const valueText = readField()
    const value = Number.parseFloat(
      NUMBER_WITH_SEPARATORS.test(valueText) ? valueText.replaceAll(',', '') : valueText,
    )
    if (!Number.isFinite(value)) fail(tokenStart, 'Expecting a number')
    // Only the digits are read, so "1.2M" and "800k" can't be compared. Zero is the same in each unit.
    if (value !== 0) magnitudes.add(MAGNITUDE.exec(valueText)?.[1]?.toLowerCase())
    if (magnitudes.size > 1) fail(tokenStart, 'Expecting a number in the same unit as the first one')
    const from = model.findOrCreateNode(source)
    model.addLink(from, model.findOrCreateNode(target), value)
  }

  cursor.expect('SANKEY')
  cursor.expect('NEWLINE')
  do readRow()
  while (cursor.accept('NEWLINE'))
  cursor.expect('EOF', "'NEWLINE', 'EOF'")
  return model
}

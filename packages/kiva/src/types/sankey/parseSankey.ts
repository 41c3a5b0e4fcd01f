// Reads a flow a row: source, target and value.
import { CONTROL_CHARS } from '../../drawing/escape.ts'
import { type EditCollector, mapOffsetThroughEdits } from '../../reading/edits.ts'
import { decodeEntities } from '../../reading/entities.ts'
import { grammarError } from '../../reading/positions.ts'
import { TokenCursor } from '../../reading/tokenCursor.ts'
import { lexSankey, type SankeyKind } from './lexSankey.ts'
import { SankeyModel } from './model.ts'
import { normalizeCsvText } from './normalizeCsv.ts'

/** "1,200.50", as spreadsheets write it. */
const GROUPED = /^\s*[+-]?\d{1,3}(?:,\d{3})+(?!\d)/

export function parseSankey(text: string, frontMatterTitle?: string): SankeyModel {
  const edits: EditCollector = []
  const list = lexSankey(normalizeCsvText(text, edits))
  const placeOf = (start: number) => mapOffsetThroughEdits(edits[0]!, start)
  const tokens = new TokenCursor<SankeyKind>('sankey', text, list, {
    placeOf,
    nameOf: kind => (kind === 'STUCK' ? (list.kinds.at(-2) ?? kind) : kind),
  })
  const model = new SankeyModel(frontMatterTitle)
  const fail = (start: number, problem: string): never => {
    throw grammarError('sankey', text, placeOf(start), problem)
  }

  const readField = () => {
    if (tokens.kind === 'NON_ESCAPED_TEXT') return tokens.take()
    tokens.expect('DQUOTE', "'DQUOTE', 'NON_ESCAPED_TEXT'")
    const field = tokens.expect('ESCAPED_TEXT')
    tokens.expect('DQUOTE')
    return field
  }
  const readName = () => {
    const { start } = tokens
    const name = readField().trim().replaceAll('""', '"')
    if (decodeEntities(name).search(CONTROL_CHARS) >= 0) fail(start, 'Invalid XML character in node name')
    tokens.expect('COMMA', "'COMMA', 'NEWLINE', 'EOF'")
    return name
  }
  const readRow = () => {
    const source = readName()
    const target = readName()
    const { start } = tokens
    const written = readField()
    const value = Number.parseFloat(GROUPED.test(written) ? written.replaceAll(',', '') : written)
    if (!Number.isFinite(value)) fail(start, 'Expecting a number')
    const from = model.findOrCreateNode(source)
    model.addLink(from, model.findOrCreateNode(target), value)
  }

  tokens.expect('SANKEY')
  tokens.expect('NEWLINE')
  do readRow()
  while (tokens.accept('NEWLINE'))
  tokens.expect('EOF', "'NEWLINE', 'EOF'")
  return model
}

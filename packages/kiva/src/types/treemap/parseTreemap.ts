// Parses treemaps. The indentation of a name determines the section that contains it.
import { cleanDiagramTexts, type DiagramTexts } from '../../reading/diagramTexts.ts'
import {
  ACC_DESCR,
  ACC_TITLE,
  accDescrText,
  accTitleText,
  guardedTitleToken,
  NEWLINE,
  titleText,
} from '../../reading/sharedTokenDefinitions.ts'
import { type TokenDef, tokenize } from '../../reading/tokenize.ts'
import { TokenParser } from '../../reading/tokenParser.ts'
import { type TreemapModel, type TreemapSourceRow, treemapRowsToTree } from './treemapModel.ts'

const CLASS_DEFINITION = /classDef[\t ]+([a-zA-Z_]\w+)(?:[\t ]+([^;\r\n]*))?;?/

const TREEMAP_TOKENS: readonly TokenDef[] = [
  ACC_DESCR,
  ACC_TITLE,
  guardedTitleToken(/\w/),
  { name: 'TREEMAP_KEYWORD', pattern: /treemap(?:-beta)?/, first: 't' },
  { name: 'CLASS_DEF', pattern: CLASS_DEFINITION, first: 'c' },
  { name: 'STYLE_SEPARATOR', pattern: ':::' },
  { name: 'SEPARATOR', pattern: ':' },
  { name: 'COMMA', pattern: ',' },
  // Spaces at the end of a line don't count as indentation. Otherwise, they would change the level of the next name,
  // although the user can't see them.
  { name: 'INDENTATION', pattern: /[\t ]+(?![\t\r\n ]|%%|$)/, first: '\t ' },
  { name: 'WS', pattern: /[\t ]+/, first: '\t ', hidden: true },
  { name: 'ML_COMMENT', pattern: /%%[^\n\r]*/, first: '%', hidden: true },
  { ...NEWLINE, name: 'NL', hidden: true },
  { name: 'ID2', pattern: /[a-zA-Z_]\w*/ },
  { name: 'NUMBER2', pattern: /[\d_.,]+/, first: '0123456789_.,' },
  { name: 'STRING2', pattern: /"[^"]*"|'[^']*'/, first: '"\'' },
]
/** The kind of a token is its position in `TREEMAP_TOKENS`. */
const [DESCR, ACCESSIBLE_TITLE, TITLE, KEYWORD, CLASS_DEF, STYLE_SEPARATOR, SEPARATOR, COMMA, INDENTATION] = [
  0, 1, 2, 3, 4, 5, 6, 7, 8,
]
const [ID, NUMBER, STRING] = [12, 13, 14]

export function parseTreemap(text: string, frontMatterTitle?: string): TreemapModel {
  const parser = new TokenParser(tokenize(text, TREEMAP_TOKENS, 'treemap'), TREEMAP_TOKENS, 'treemap')
  const texts: DiagramTexts = {}
  const rows: TreemapSourceRow[] = []
  const classes = new Map<string, string[]>()
  parser.expect(KEYWORD)
  while (parser.kind !== -1) {
    const { kind } = parser
    if (kind === DESCR) texts.accDescr = accDescrText(parser.take())
    else if (kind === ACCESSIBLE_TITLE) texts.accTitle = accTitleText(parser.take())
    else if (kind === TITLE) texts.title = titleText(parser.take())
    else if (kind !== INDENTATION && kind !== STRING && kind !== CLASS_DEF)
      parser.fail('a node, a class definition, or a title')
    else {
      const level = kind === INDENTATION ? parser.take().length : 0
      if (parser.kind === CLASS_DEF) addClassDefinition(classes, parser.take())
      else rows.push(readTreemapRow(parser, level))
    }
  }
  const roots = treemapRowsToTree(rows, classes)
  return { type: 'treemap', ...cleanDiagramTexts(texts, frontMatterTitle), roots, classes }
}

/** If a class is defined several times, all of its declarations apply. */
function addClassDefinition(classes: Map<string, string[]>, token: string): void {
  const [, name = '', style = ''] = CLASS_DEFINITION.exec(token) ?? []
  const declarations = style.split(/(?<!\\),/).map(declaration => declaration.replaceAll('\\,', ','))
  classes.set(name, [...(classes.get(name) ?? []), ...declarations])
}

/** A row with a value is a leaf, all others are sections. */
function readTreemapRow(parser: TokenParser, level: number): TreemapSourceRow {
  const row: TreemapSourceRow = { level, name: parser.expect(STRING).slice(1, -1) }
  const next = parser.kind === INDENTATION ? parser.kinds[parser.i + 1] : parser.kind
  if (next === SEPARATOR || next === COMMA) {
    parser.accept(INDENTATION)
    parser.take()
    parser.accept(INDENTATION)
    row.value = Number.parseFloat(parser.expect(NUMBER).replaceAll(/[,_]/g, ''))
  }
  if (parser.accept(STYLE_SEPARATOR)) row.classSelector = parser.expect(ID)
  return row
}

// Parses tree views. Each line is a file or folder, whose level depends on its indentation. Its name may be followed by
// a class, an icon and a description.
import { isBlankChar } from '../../reading/characters.ts'
import { currentParseContext, withParseContext } from '../../reading/diagramParseContext.ts'
import { cleanDiagramTexts, type DiagramTexts } from '../../reading/diagramTexts.ts'
import {
  ACC_DESCR,
  ACC_TITLE,
  accDescrText,
  accTitleText,
  guardedTitleToken,
  titleText,
} from '../../reading/sharedTokenDefinitions.ts'
import { endOfMatch, type TokenDef, tokenize } from '../../reading/tokenize.ts'
import { TokenParser } from '../../reading/tokenParser.ts'
import { normalizeBoxDrawing } from './normalizeBoxDrawing.ts'
import { type TreeViewAnnotations, TreeViewModel } from './treeViewModel.ts'

const HEADER_PATTERN = /treeView-beta(?=[\t ]*(?:%%|[\r\n]|$))/y

const TREE_VIEW_TOKENS: readonly TokenDef[] = [
  {
    name: 'treeView-beta',
    // This is only a keyword at the start of the diagram. On later lines, the same text is a normal name.
    match: (text, at, previous) => (previous < 0 ? endOfMatch(HEADER_PATTERN, text, at) : -1),
    first: 't',
  },
  ACC_DESCR,
  ACC_TITLE,
  guardedTitleToken(/(?!%%)[^\n\r]/),
  { name: 'CLASS_ANNOTATION', pattern: /[\t ]+:::[\t ]*[A-Za-z_][\w-]*/, first: '\t ' },
  { name: 'ICON_ANNOTATION', pattern: /[\t ]+icon\([\w-]*(?::[\w-]+)?\)/, first: '\t ' },
  { name: 'DESC_ANNOTATION', pattern: /[\t ]+##[^\n\r]*/, first: '\t ' },
  { name: 'INDENTATION', pattern: /[\t ]+(?![\t \r\n]|%%|$)/, first: '\t ' },
  { name: 'QUOTED_NAME', pattern: /"[^"]*"|'[^']*'/, first: '"\'' },
  { name: 'WS', pattern: /[\t ]+/, first: '\t ', hidden: true },
  { name: 'ML_COMMENT', pattern: /%%[^\n\r]*/, first: '%', hidden: true },
  { name: 'NL', pattern: /\r?\n/, first: '\r\n', hidden: true },
  { name: 'BARE_NAME', match: matchBareName },
]
/** The kind of a token is its position in `TREE_VIEW_TOKENS`. */
const [HEADER_KIND, DESCR, ACCESSIBLE_TITLE, TITLE, CLASS, ICON, DESCRIPTION, INDENTATION, QUOTED] = [
  0, 1, 2, 3, 4, 5, 6, 7, 8,
]
const BARE_NAME = 12

const NOT_A_NAME = /[\t \r\n"']|:::|icon\(|##/y
const ANNOTATION = /##|icon\(|:::[\t ]*[A-Za-z_]/y

/** Returns the end of a name without quotes: the end of the line, or the start of an annotation after the name. */
export function matchBareName(text: string, nameStart: number): number {
  if (endOfMatch(NOT_A_NAME, text, nameStart) >= 0) return -1
  let at = nameStart
  while (at < text.length && text[at] !== '\n' && text[at] !== '\r') {
    const blankStart = at
    while (isBlankChar(text.charCodeAt(at))) at++
    if (at > blankStart && endOfMatch(ANNOTATION, text, at) >= 0) return blankStart
    if (at === blankStart) at++
  }
  return at
}

/**
 * Converts trees that are drawn with characters such as "├──" to indented lines before parsing. Errors still refer to
 * positions in the original text.
 */
export function parseTreeView(source: string, frontMatterTitle?: string): TreeViewModel {
  const { text, toSourceOffset } = normalizeBoxDrawing(source)
  const outerContext = currentParseContext()
  const find = (at: number): [string, number] =>
    outerContext?.find(toSourceOffset(at)) ?? [source, toSourceOffset(at)]
  return withParseContext({ parsed: text, find }, () => parseTreeViewGrammar(text, frontMatterTitle))
}

function parseTreeViewGrammar(text: string, frontMatterTitle?: string): TreeViewModel {
  const parser = new TokenParser(tokenize(text, TREE_VIEW_TOKENS, 'treeView'), TREE_VIEW_TOKENS, 'treeView')
  const model = new TreeViewModel()
  parser.expect(HEADER_KIND!)
  model.setTitleAndDescription(cleanDiagramTexts(readTexts(parser), frontMatterTitle))
  while (parser.kind !== -1) {
    const level = parser.kind === INDENTATION ? parser.take().length : 0
    if (parser.kind !== QUOTED && parser.kind !== BARE_NAME) parser.fail('a name')
    const name = parser.kind === QUOTED ? parser.take().slice(1, -1) : trimTrailingBlanks(parser.take())
    model.addNode(level, name, readAnnotations(parser))
  }
  return model
}

/** Removes spaces and tabs at the end. A regular expression would take too long for names that contain many spaces. */
function trimTrailingBlanks(name: string): string {
  let end = name.length
  while (end > 0 && isBlankChar(name.charCodeAt(end - 1))) end--
  return name.slice(0, end)
}

function readTexts(parser: TokenParser): DiagramTexts {
  const texts: DiagramTexts = {}
  for (;;) {
    if (parser.kind === DESCR) texts.accDescr = accDescrText(parser.take())
    else if (parser.kind === ACCESSIBLE_TITLE) texts.accTitle = accTitleText(parser.take())
    else if (parser.kind === TITLE) texts.title = titleText(parser.take())
    else return texts
  }
}

function readAnnotations(parser: TokenParser): TreeViewAnnotations {
  const annotations: TreeViewAnnotations = {}
  for (;;) {
    if (parser.kind === CLASS) annotations.cssClass = parser.take().trim().slice(3).trim()
    else if (parser.kind === ICON) annotations.icon = parser.take().trim().slice('icon('.length, -1) || 'none'
    else if (parser.kind === DESCRIPTION) {
      const description = parser.take().trim().slice(2).trim()
      if (description) annotations.description = description
      else delete annotations.description
    } else return annotations
  }
}

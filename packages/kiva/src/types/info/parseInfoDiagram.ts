// Parses info diagrams, which only consist of the word "info" and optional titles.
import {
  type DiagramTexts,
  HIDDEN_TOKENS,
  readStatements,
  skipLineBreaks,
} from '../../reading/diagramTexts.ts'
import { ACC_DESCR, ACC_TITLE, keywordToken, NEWLINE, TITLE } from '../../reading/sharedTokenDefinitions.ts'
import { tokenize } from '../../reading/tokenize.ts'
import { TokenParser } from '../../reading/tokenParser.ts'

export interface InfoDiagramModel extends DiagramTexts {
  type: 'info'
}

/**
 * Kind numbers are positions in this list, so showInfo and info have to stay its first two entries
 * for the indices below.
 */
const INFO_TOKENS = [
  keywordToken('showInfo'),
  keywordToken('info'),
  ACC_DESCR,
  ACC_TITLE,
  TITLE,
  NEWLINE,
  ...HIDDEN_TOKENS,
]
const [SHOW_INFO, INFO] = [0, 1]

export function parseInfo(diagramText: string, frontMatterTitle?: string): InfoDiagramModel {
  const parser = new TokenParser(tokenize(diagramText, INFO_TOKENS, 'info'), INFO_TOKENS, 'info')
  skipLineBreaks(parser)
  parser.expect(INFO)
  skipLineBreaks(parser)
  // The result is ignored because the word may be absent.
  parser.accept(SHOW_INFO)
  // The callback claims no statement for info itself, which leaves the titles that all diagrams
  // share.
  const texts = readStatements(parser, () => false, 'a title or the end of input', frontMatterTitle)
  return { type: 'info', ...texts }
}

// A cause a line, as deep as it is indented.
import {
  type BlankKind,
  blankTokenAt,
  LINE_END,
  readOutlineHeader,
  skipEmptyLines,
} from '../../reading/outline.ts'
import { TokenCursor, type TokenList } from '../../reading/tokenCursor.ts'
import { endOfMatch } from '../../reading/tokenize.ts'
import { IshikawaModel } from './model.ts'

type Kind = BlankKind | 'EOF' | '$end' | 'ISHIKAWA' | 'TEXT'

const HEADER = /ishikawa(?:-beta(?!\w)|(?!\w))/iy

function lexIshikawa(text: string): TokenList<Kind> {
  const tokens: TokenList<Kind> = { kinds: [], texts: [], starts: [] }
  let at = 0
  const add = (kind: Kind, end: number) => {
    tokens.kinds.push(kind)
    tokens.texts.push(text.slice(at, end))
    tokens.starts.push(at)
    at = end
  }
  while (at < text.length) {
    const blank = blankTokenAt(text, at)
    const header = blank ? -1 : endOfMatch(HEADER, text, at)
    const lineFeed = text.indexOf('\n', at)
    if (blank) add(blank.kind, blank.end)
    else if (header >= 0) add('ISHIKAWA', header)
    else add('TEXT', lineFeed < 0 ? text.length : lineFeed)
  }
  add('EOF', at)
  add('$end', at)
  return tokens
}

export function parseIshikawa(text: string, frontMatterTitle?: string): IshikawaModel {
  const tokens: TokenCursor<Kind> = new TokenCursor('ishikawa', text, lexIshikawa(text))
  const model = new IshikawaModel(frontMatterTitle)
  readOutlineHeader(tokens, 'ISHIKAWA')
  if (tokens.kind === 'EOF') tokens.fail(STATEMENT)
  for (;;) {
    skipEmptyLines(tokens)
    if (tokens.kind === '$end') return model
    const isIndented = tokens.kind === 'SPACELIST'
    const indentation = isIndented ? tokens.take().length : 0
    model.addNode(indentation, tokens.expect('TEXT', isIndented ? `${LINE_END}, 'TEXT'` : STATEMENT).trim())
  }
}

const STATEMENT = "'SPACELINE', 'SPACELIST', 'TEXT'"

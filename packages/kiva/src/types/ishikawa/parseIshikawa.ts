// Parses Ishikawa diagrams. Each line is a cause, and its indentation determines its parent.
import {
  type BlankTokenKind,
  blankTokenAt,
  LINE_END_TOKENS_FOR_ERROR,
  readHeaderLine,
  skipEmptyLines,
} from '../../reading/indentedLines.ts'
import { TokenCursor, type TokenList } from '../../reading/tokenCursor.ts'
import { endOfMatch } from '../../reading/tokenize.ts'
import { IshikawaModel } from './ishikawaModel.ts'

/**
 * The kinds of tokens that the lexer adds to the shared blank tokens. '$end' comes after 'EOF' and
 * is the only token at which parsing stops successfully.
 */
type IshikawaToken = BlankTokenKind | 'EOF' | '$end' | 'ISHIKAWA' | 'TEXT'

/**
 * Sticky, so it matches only at the position being read. "ishikawas" is no header, while in
 * "ishikawa-betas" only "ishikawa" matches and the rest becomes text.
 */
const HEADER = /ishikawa(?:-beta(?!\w)|(?!\w))/iy

function lexIshikawa(text: string): TokenList<IshikawaToken> {
  const tokens: TokenList<IshikawaToken> = { kinds: [], texts: [], starts: [] }
  let position = 0
  // Adds to the three parallel arrays and moves `position` to the end of the token, so each token
  // starts where the previous one ended.
  const addToken = (kind: IshikawaToken, end: number) => {
    tokens.kinds.push(kind)
    tokens.texts.push(text.slice(position, end))
    tokens.starts.push(position)
    position = end
  }
  while (position < text.length) {
    const blank = blankTokenAt(text, position)
    const headerEnd = blank ? -1 : endOfMatch(HEADER, text, position)
    const lineFeed = text.indexOf('\n', position)
    if (blank) addToken(blank.kind, blank.end)
    else if (headerEnd >= 0) addToken('ISHIKAWA', headerEnd)
    else addToken('TEXT', lineFeed < 0 ? text.length : lineFeed)
  }
  addToken('EOF', position)
  addToken('$end', position)
  return tokens
}

export function parseIshikawa(text: string, frontMatterTitle?: string): IshikawaModel {
  const cursor: TokenCursor<IshikawaToken> = new TokenCursor('ishikawa', text, lexIshikawa(text))
  const model = new IshikawaModel(frontMatterTitle)
  readHeaderLine(cursor, 'ISHIKAWA')
  if (cursor.kind === 'EOF') cursor.fail(EXPECTED_STATEMENT)
  for (;;) {
    skipEmptyLines(cursor)
    if (cursor.kind === '$end') return model
    const isIndented = cursor.kind === 'SPACELIST'
    // The length of the whitespace token is the indentation, so three spaces give 3. It must be
    // taken before the text is expected.
    const indentation = isIndented ? cursor.take().length : 0
    model.addNode(
      indentation,
      cursor.expect('TEXT', isIndented ? `${LINE_END_TOKENS_FOR_ERROR}, 'TEXT'` : EXPECTED_STATEMENT).trim(),
    )
  }
}

/**
 * Can be declared below its use because the parser reads it only when called, after the module was
 * evaluated.
 */
const EXPECTED_STATEMENT = "'SPACELINE', 'SPACELIST', 'TEXT'"

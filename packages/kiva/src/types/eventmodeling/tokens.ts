// The tokens of event models. Line breaks between them have no meaning.
import { isBlankChar, isWordChar } from '../../reading/characters.ts'
import { HIDDEN_TOKENS } from '../../reading/diagramTexts.ts'
import {
  ACC_DESCR,
  ACC_TITLE,
  guardedTitleToken,
  keywordToken,
} from '../../reading/sharedTokenDefinitions.ts'
import { skipWhiteSpace } from '../../reading/textScanning.ts'
import { endOfMatch, type TokenDef, type TokenEndFinder } from '../../reading/tokenize.ts'

const LETTERS = 'abcdefghijklmnopqrstuvwxyz'
const EM_ID: TokenDef = {
  name: 'EM_ID',
  match: endOfName,
  first: `_${LETTERS}${LETTERS.toUpperCase()}`,
}

/**
 * Returns the end of a name. A regular expression would take several times as long, and half of a typical text consists
 * of names.
 */
function endOfName(text: string, position: number): number {
  let end = position
  while (isWordChar(text.charCodeAt(end))) end++
  return end
}

const KEYWORDS = [
  ...['resetframe', 'readmodel', 'processor', 'timeframe', 'command', 'entity', 'event', 'jsobj', 'figma'],
  ...['given', 'json', 'salt', 'html', 'text', 'data', 'note', 'when', 'then', 'rmo', 'cmd', 'evt', 'pcr'],
  ...['uri', 'gwt', 'ui', 'md', 'tf', 'rf'],
]
const SYMBOLS = ['->>', '[[', ']]', '`', '.']

/**
 * Creates a token for a title or description, which is only recognized at the start of a line or after a space.
 * Anywhere else, its keyword is an ordinary name.
 */
function createTextStatementToken(def: TokenDef, name: string): TokenDef {
  const pattern = def.pattern instanceof RegExp ? new RegExp(def.pattern.source, 'y') : undefined
  const scanner = (): TokenEndFinder => {
    const match = def.scanner?.() ?? ((text, at) => (pattern ? endOfMatch(pattern, text, at) : -1))
    return (text, at, previous) => {
      let before = at
      if (!isBlankChar(text.charCodeAt(at))) {
        while (isBlankChar(text.charCodeAt(before - 1))) before--
        if (before > 0 && text[before - 1] !== '\n') return -1
      }
      return match(text, at, previous)
    }
  }
  return { name, scanner, first: def.first!, word: def.word! }
}

const BLOCK_START = /\{[\t ]*\r?\n/y

/** A data block ends at the first line that starts with a closing brace. */
function endOfDataBlock(text: string, position: number): number {
  const contentStart = endOfMatch(BLOCK_START, text, position)
  if (contentStart < 0) return -1
  for (let at = text.indexOf('\n}', contentStart - 1); at >= 0; at = text.indexOf('\n}', at + 1))
    if (at + 2 === text.length || /\s/.test(text[at + 2]!)) return at + 2
  return -1
}

function endOfComment(text: string, position: number): number {
  const end = text.startsWith('/*', position) ? text.indexOf('*/', position + 2) : -1
  return end < 0 ? -1 : end + 2
}

export const EVENT_MODELING_TOKENS: readonly TokenDef[] = [
  { ...keywordToken('eventmodeling'), longer: [EM_ID] },
  createTextStatementToken(ACC_DESCR, 'EM_ACC_DESCR'),
  createTextStatementToken(ACC_TITLE, 'EM_ACC_TITLE'),
  createTextStatementToken(guardedTitleToken(/\w/), 'EM_TITLE'),
  ...KEYWORDS.map(word => ({ name: word, pattern: word, longer: [EM_ID] })),
  ...SYMBOLS.map(sign => ({ name: sign, pattern: sign })),
  EM_ID,
  { name: 'EM_FID', pattern: /\d{1,3}/, first: '0123456789' },
  {
    name: 'EM_DATA_INLINE',
    pattern: /\{[^\n\r]*\}|"[^\n\r]*"|'[^\n\r]*'/,
    first: '{"\'',
  },
  { name: 'EM_DATA_BLOCK', match: endOfDataBlock, first: '{' },
  { name: 'EM_WS', match: skipWhiteSpace, first: '\t\n\v\f\r \u00a0', hidden: true },
  { name: 'EM_ML_COMMENT', match: endOfComment, first: '/', hidden: true },
  { name: 'EM_SL_COMMENT', pattern: /\/\/[^\n\r]*/, first: '/', hidden: true },
  ...HIDDEN_TOKENS,
]

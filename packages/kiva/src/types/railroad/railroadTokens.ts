// Creates the tokens that several notations for grammars have in common.
import {
  ACC_DESCR,
  ACC_TITLE,
  DIRECTIVE,
  guardedTitleToken,
  keywordToken,
  SINGLE_LINE_COMMENT,
  STRING,
  YAML,
} from '../../reading/sharedTokenDefinitions.ts'
import type { TokenDef } from '../../reading/tokenize.ts'

const LETTERS = 'abcdefghijklmnopqrstuvwxyz'
export const ASCII_LETTERS = LETTERS + LETTERS.toUpperCase()

/**
 * Line breaks have no meaning. This token must come before tokens such as the title, whose patterns also match leading
 * spaces.
 */
const WHITESPACE: TokenDef = { name: 'WHITESPACE', pattern: /[\t\n\r ]+/, first: '\t\n\r ', hidden: true }

export const IGNORED_RAILROAD_TOKENS: readonly TokenDef[] = [YAML, DIRECTIVE, SINGLE_LINE_COMMENT]

export function createIdentifierToken(name: string): TokenDef {
  return { name, pattern: /[A-Za-z_][\w-]*/, first: `_${ASCII_LETTERS}` }
}

export const createStringToken = (name: string): TokenDef => ({ ...STRING, name })

export const createLiteralToken = (text: string, longerTokens: readonly TokenDef[] = []): TokenDef => ({
  name: text,
  pattern: text,
  longer: longerTokens,
})

export const createDiagramHeaderToken = (headerKeyword: string, nameToken: TokenDef): TokenDef => ({
  ...keywordToken(headerKeyword),
  longer: [nameToken],
})

/** If `nameCharacter` matches the character after "title", the word is the beginning of a name, not a keyword. */
export function createTitleAndDescriptionTokens(nameCharacter = /[\w-]/): readonly TokenDef[] {
  return [WHITESPACE, guardedTitleToken(nameCharacter), ACC_TITLE, ACC_DESCR]
}

/**
 * Creates the token for comments between `open` and `close`. After an unclosed comment, it never searches for `close`
 * again, because the rest of the text can't contain it.
 */
export function createBlockCommentToken(name: string, open: string, close: string): TokenDef {
  const scanner = () => {
    let hasClose = true
    return (text: string, position: number) => {
      if (!hasClose || !text.startsWith(open, position)) return -1
      const end = text.indexOf(close, position + open.length)
      hasClose = end >= 0
      return hasClose ? end + close.length : -1
    }
  }
  return { name, scanner, first: open[0]!, hidden: true }
}

/** Returns a function that finds the index of a token in the table by its name. */
export function createTokenKindLookup(tokens: readonly TokenDef[]): (name: string) => number {
  const kinds = new Map(tokens.map(({ name }, kind) => [name, kind]))
  return name => {
    const kind = kinds.get(name)
    if (kind === undefined) throw new Error(`There is no token "${name}".`)
    return kind
  }
}

const CHAR_BY_ESCAPE = new Map([
  ['n', '\n'],
  ['r', '\r'],
  ['t', '\t'],
])

/** Removes the quotes from a string token and replaces its escape sequences. */
export function railroadStringText(stringToUnquote: string): string {
  const inner = stringToUnquote.slice(1, -1)
  if (!inner.includes('\\')) return inner
  return inner.replace(/\\([\s\S])/g, (_, char: string) => CHAR_BY_ESCAPE.get(char) ?? char)
}

// Tokens of Wardley maps. Their order matters: keywords take precedence over names, so a name that starts with a
// keyword has to be quoted.
import { HIDDEN_TOKENS } from '../../reading/diagramTexts.ts'
import { ACC_DESCR, ACC_TITLE, NEWLINE, STRING, TITLE, YAML } from '../../reading/sharedTokenDefinitions.ts'
import type { TokenDef } from '../../reading/tokenize.ts'

const SYMBOLS = ['[', ',', ']', '@', '/', '(', ')', '{', '}'] as const
/**
 * `annotations` has to precede `annotation`, which would otherwise match its beginning and leave
 * an `s` behind.
 */
const KEYWORDS = [
  ...(['wardley-beta', 'size', 'evolution', 'anchor', 'component', 'label', 'inertia', 'evolve'] as const),
  ...(['pipeline', 'note', 'annotations', 'annotation', 'accelerator', 'deaccelerator'] as const),
]

export type WardleyKeyword = (typeof KEYWORDS)[number]
export type WardleyToken =
  | ((typeof SYMBOLS)[number] | '-' | WardleyKeyword)
  | ('WARDLEY_NUMBER' | 'ARROW' | 'LINK_PORT' | 'LINK_ARROW' | 'LINK_LABEL' | 'STRATEGY')
  | ('NAME_WITH_SPACES' | 'INT' | 'STRING' | 'ID' | 'NEWLINE')

const ARROW = { name: 'ARROW', pattern: '->' }
const LINK_ARROW = {
  name: 'LINK_ARROW',
  pattern: /-->|-\.->|>|\+'[^']*'(?:<>|<|>)/,
  first: '->+',
}
const LETTERS = 'abcdefghijklmnopqrstuvwxyz'
/**
 * A hyphen belongs to a name unless it starts `->`, `-->` or `-.->`. That keeps `A-B` in one
 * piece, while `A->B` ends the name after `A`.
 */
const WORD_REST = '(?:[\\w()&]|-(?!-?>|\\.->))*'
const ID = {
  name: 'ID',
  pattern: /\w(?:[\w-]*\w)?/,
  first: `_0123456789${LETTERS}${LETTERS.toUpperCase()}`,
}

/**
 * Turns `wardley-beta` into `KW_WARDLEY` and `component` into `KW_COMPONENT`. These names also
 * appear in syntax errors.
 */
const keywordTokenName = (word: string) => `KW_${word.replace('-beta', '').toUpperCase()}`

/**
 * Decimal numbers precede `INT`, which would take just the `0` of `0.5`. `STRATEGY` precedes
 * names, so an unquoted name can't start with `market`.
 */
export const WARDLEY_TOKENS: readonly TokenDef[] = [
  ...SYMBOLS.map(sign => ({ name: sign, pattern: sign })),
  { name: '-', pattern: '-', longer: [ARROW, LINK_ARROW, YAML] },
  { name: 'WARDLEY_NUMBER', pattern: /\d+\.\d+/, first: '0123456789' },
  ARROW,
  { name: 'LINK_PORT', pattern: /\+<>|\+>|\+</, first: '+' },
  LINK_ARROW,
  { name: 'LINK_LABEL', pattern: /;[^\n\r]+/, first: ';' },
  { name: 'STRATEGY', pattern: /build|buy|outsource|market/, first: 'bom' },
  ...KEYWORDS.map(word => ({ name: keywordTokenName(word), pattern: word })),
  {
    name: 'NAME_WITH_SPACES',
    pattern: new RegExp(
      `(?!title\\s|accTitle|accDescr)[A-Za-z]${WORD_REST}(?:[\\t ]+[A-Za-z(]${WORD_REST})*`,
    ),
    first: LETTERS + LETTERS.toUpperCase(),
  },
  { name: 'WS', pattern: /[\t ]+/, first: '\t ', hidden: true },
  ACC_DESCR,
  ACC_TITLE,
  TITLE,
  { name: 'INT', pattern: /0|[1-9]\d*(?!\.)/, first: '0123456789', longer: [ID] },
  STRING,
  ID,
  NEWLINE,
  ...HIDDEN_TOKENS,
]

/**
 * The kind of a token is its index in the list, so reordering the list changes the kinds.
 */
const kindByName = new Map(WARDLEY_TOKENS.map(({ name }, kind) => [name, kind]))

/**
 * Symbols and named tokens are found directly, keywords on the second attempt with their `KW_`
 * name. The `??` matters because `[` has kind 0, which `||` would treat as not found.
 */
export function wardleyTokenKind(tokenName: WardleyToken): number {
  return (kindByName.get(tokenName) ?? kindByName.get(keywordTokenName(tokenName)))!
}

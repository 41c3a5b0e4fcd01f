// The tokens of architecture diagrams. Their order matters: a capital L, R, T or B is always a side, so no id can start
// with one.
import { HIDDEN_TOKENS } from '../../reading/diagramTexts.ts'
import {
  ACC_DESCR,
  ACC_TITLE,
  guardedTitleToken,
  NEWLINE,
  STRING,
  YAML,
} from '../../reading/sharedTokenDefinitions.ts'
import type { TokenDef } from '../../reading/tokenize.ts'

const LETTERS = 'abcdefghijklmnopqrstuvwxyz'
/**
 * A hyphen may stand inside an id but not end it: "db-1" matches whole, while "db-" yields "db"
 * and leaves the hyphen. `first` has to list each character that `\w` can match.
 */
const ID: TokenDef = {
  name: 'ID',
  pattern: /\w(?:[-\w]*\w)?/,
  first: `_0123456789${LETTERS}${LETTERS.toUpperCase()}`,
}

const keywordToken = <Word extends string>(word: Word) => ({ name: word, pattern: word, longer: [ID] })
const dashToken = <Sign extends string>(sign: Sign) => ({ name: sign, pattern: sign, longer: [YAML] })

/**
 * "--" has to precede "-", which would otherwise match its first half. `as const` keeps the names
 * as literal types for `ArchitectureToken`.
 */
const OWN_TOKENS = [
  ...(['architecture-beta', 'junction', 'service', 'column', 'group', 'align', 'row'] as const).map(
    keywordToken,
  ),
  dashToken('--'),
  keywordToken('in'),
  { name: ':', pattern: ':' },
  dashToken('-'),
  { name: 'ARROW_DIRECTION', pattern: /[LRTB]/, first: 'LRTB' },
  { name: 'ARROW_GROUP', pattern: '{group}' },
  { name: 'ARROW_INTO', pattern: /[<>]/, first: '<>' },
] as const

export type ArchitectureToken =
  (typeof OWN_TOKENS)[number]['name'] | ('STRING' | 'ID' | 'ARCH_ICON' | 'ARCH_TITLE')

/**
 * A quoted title may contain brackets, as in `["a]b"]`. Without quotes, a bracket or line break
 * inside prevents a match.
 */
export const ARCHITECTURE_TOKENS: readonly TokenDef[] = [
  ...OWN_TOKENS,
  ACC_DESCR,
  ACC_TITLE,
  guardedTitleToken(/[-\w]*\w/),
  STRING,
  ID,
  NEWLINE,
  ...HIDDEN_TOKENS,
  { name: 'ARCH_ICON', pattern: /\([\w:-]+\)/, first: '(' },
  {
    name: 'ARCH_TITLE',
    pattern: /\[(?:"[^"\\]*(?:\\.[^"\\]*)*"|'[^'\\]*(?:\\.[^'\\]*)*'|[^[\]\r\n]+)\]/,
    first: '[',
  },
]

/**
 * A token's kind is its index in the list, so "architecture-beta" is 0 and "--" is 7.
 */
const kindByName = new Map(ARCHITECTURE_TOKENS.map(({ name }, kind) => [name, kind]))

/**
 * The four names that `ArchitectureToken` spells out must occur in the list, since `!` hides a
 * failed lookup.
 */
export const architectureTokenKind = (tokenName: ArchitectureToken) => kindByName.get(tokenName)!

// The tokens of sequence diagrams, and the symbols for arrows. Error messages contain the names of the tokens.
import type { AccessibilityTextTokenKind } from '../../../reading/textScanning.ts'

type HalfArrow = `${'SOLID' | 'STICK'}_ARROW_${'TOP' | 'BOTTOM'}${'' | '_REVERSE'}${'' | '_DOTTED'}`

type ArrowToken =
  | `${'SOLID' | 'DOTTED'}_${'OPEN_ARROW' | 'ARROW' | 'CROSS' | 'POINT'}`
  | `BIDIRECTIONAL_${'SOLID' | 'DOTTED'}_ARROW`
  | HalfArrow

export type SequenceDiagramToken =
  | '$end'
  /** Ends the list of tokens, in place of "$end", if the lexer found text that it can't read. */
  | 'INVALID'
  /** A character that can't begin a token. The parser ignores it between statements. */
  | 'STRAY'
  | AccessibilityTextTokenKind
  | ArrowToken
  | 'NEWLINE'
  /** The header, "sequenceDiagram". */
  | 'SD'
  | 'create'
  | 'box'
  | 'restOfLine'
  | 'end'
  | 'autonumber'
  | 'NUM'
  | 'off'
  | 'activate'
  | 'deactivate'
  | 'title'
  | 'legacy_title'
  | 'loop'
  | 'rect'
  | 'opt'
  | 'alt'
  | 'par'
  | 'par_over'
  | 'critical'
  | 'break'
  | 'option'
  | 'and'
  | 'else'
  | 'participant'
  | 'AS'
  | 'participant_actor'
  | 'destroy'
  | 'note'
  | 'over'
  | 'links'
  | 'link'
  | 'properties'
  | 'details'
  | ','
  | 'left_of'
  | 'right_of'
  | '+'
  | '-'
  | '()'
  | 'ACTOR'
  | 'CONFIG_START'
  | 'CONFIG_CONTENT'
  | 'CONFIG_END'
  | 'TXT'

type ArrowSyntax = readonly [spelling: string, token: ArrowToken, messageType: number]

/** The lexer uses the first arrow that matches, so "-->>" has to come before "-->". */
const ARROWS: readonly ArrowSyntax[] = [
  ['<<-->>', 'BIDIRECTIONAL_DOTTED_ARROW', 34],
  ['<<->>', 'BIDIRECTIONAL_SOLID_ARROW', 33],
  ['-->>', 'DOTTED_ARROW', 1],
  ['--|\\', 'SOLID_ARROW_TOP_DOTTED', 51],
  ['--|/', 'SOLID_ARROW_BOTTOM_DOTTED', 52],
  ['--\\\\', 'STICK_ARROW_TOP_DOTTED', 53],
  ['--//', 'STICK_ARROW_BOTTOM_DOTTED', 54],
  ['-->', 'DOTTED_OPEN_ARROW', 6],
  ['--x', 'DOTTED_CROSS', 4],
  ['--X', 'DOTTED_CROSS', 4],
  ['--)', 'DOTTED_POINT', 25],
  ['->>', 'SOLID_ARROW', 0],
  ['-|\\', 'SOLID_ARROW_TOP', 41],
  ['-|/', 'SOLID_ARROW_BOTTOM', 42],
  ['-\\\\', 'STICK_ARROW_TOP', 43],
  ['-//', 'STICK_ARROW_BOTTOM', 44],
  ['->', 'SOLID_OPEN_ARROW', 5],
  ['-x', 'SOLID_CROSS', 3],
  ['-X', 'SOLID_CROSS', 3],
  ['-)', 'SOLID_POINT', 24],
  ['/|--', 'SOLID_ARROW_TOP_REVERSE_DOTTED', 55],
  ['\\|--', 'SOLID_ARROW_BOTTOM_REVERSE_DOTTED', 56],
  ['//--', 'STICK_ARROW_TOP_REVERSE_DOTTED', 57],
  ['\\\\--', 'STICK_ARROW_BOTTOM_REVERSE_DOTTED', 58],
  ['/|-', 'SOLID_ARROW_TOP_REVERSE', 45],
  ['\\|-', 'SOLID_ARROW_BOTTOM_REVERSE', 46],
  ['//-', 'STICK_ARROW_TOP_REVERSE', 47],
  ['\\\\-', 'STICK_ARROW_BOTTOM_REVERSE', 48],
]

export const ARROW_START_CHARS = '-</\\'

export function findArrowAt(text: string, offset: number): ArrowSyntax | undefined {
  return ARROWS.find(([spelling]) => text.startsWith(spelling, offset))
}

export const ARROW_MESSAGE_TYPES: ReadonlyMap<string, number> = new Map(
  ARROWS.map(([, token, messageType]) => [token, messageType]),
)

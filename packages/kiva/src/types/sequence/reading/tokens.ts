// The tokens of sequence diagrams, as error messages name them, and how the arrows are written.
import type { AccessibleTextTokenKind } from '../../../reading/scanning.ts'

type HalfArrow = `${'SOLID' | 'STICK'}_ARROW_${'TOP' | 'BOTTOM'}${'' | '_REVERSE'}${'' | '_DOTTED'}`

type ArrowToken =
  | `${'SOLID' | 'DOTTED'}_${'OPEN_ARROW' | 'ARROW' | 'CROSS' | 'POINT'}`
  | `BIDIRECTIONAL_${'SOLID' | 'DOTTED'}_ARROW`
  | HalfArrow

export type SequenceToken =
  | '$end'
  /** Where the lexer stopped. */
  | 'INVALID'
  /** A character that no token begins with. Between statements it is passed over. */
  | 'STRAY'
  | AccessibleTextTokenKind
  | ArrowToken
  | 'NEWLINE'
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

/** Those that begin like another one come first. */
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

/** What arrows begin with. */
export const ARROW_START_CHARS = '-</\\'

export function findArrowAt(text: string, offset: number): ArrowSyntax | undefined {
  return ARROWS.find(([spelling]) => text.startsWith(spelling, offset))
}

export const ARROW_MESSAGE_TYPES: ReadonlyMap<string, number> = new Map(
  ARROWS.map(([, token, messageType]) => [token, messageType]),
)

// Grammars in ABNF, as internet standards write them. Here each rule ends with a ";".
import type { TokenDef } from '../../reading/tokenize.ts'
import type { TokenParser } from '../../reading/tokenParser.ts'
import { type GroupGrammar, parseChoice } from './groups.ts'
import {
  choice,
  nonterminal,
  optional,
  type RailroadExpression,
  repetition,
  sequence,
  terminal,
} from './model.ts'
import { ASCII_LETTERS, HIDDEN, headerToken, kindsOf, literal, ownTextTokens } from './tokenKit.ts'

interface AbnfAlternation {
  $type: 'AbnfAlternation'
  alternatives: AbnfConcatenation[]
}

interface AbnfConcatenation {
  $type: 'AbnfConcatenation'
  elements: AbnfElement[]
}

interface AbnfElement {
  $type: 'AbnfElement'
  repeat?: string
  primary: AbnfPrimary
}

type AbnfPrimary =
  | { $type: 'AbnfStringLiteral' | 'AbnfNumVal'; value: string }
  | { $type: 'AbnfRuleName'; name: string }
  | { $type: 'AbnfGroup' | 'AbnfOptionalGroup'; element: AbnfAlternation }

type AbnfNode = AbnfAlternation | AbnfConcatenation | AbnfElement | AbnfPrimary

const RULENAME: TokenDef = { name: 'ABNF_RULENAME', pattern: /[A-Za-z][A-Za-z\d-]*/, first: ASCII_LETTERS }
/** A ";" that only blanks follow ends a rule. */
const COMMENT: TokenDef = {
  name: 'ABNF_COMMENT',
  pattern: /;[\t ]*[^\t\n\r ][^\n\r]*/,
  first: ';',
  hidden: true,
}
const DIGITS = '0123456789'

export const ABNF_TOKENS: readonly TokenDef[] = [
  headerToken('railroad-abnf-beta', RULENAME),
  literal('='),
  literal(';', [COMMENT]),
  ...['/', '(', ')', '[', ']'].map(sign => literal(sign)),
  ...ownTextTokens(/[A-Za-z\d-]/),
  RULENAME,
  { name: 'ABNF_STRING', pattern: /"[^"]*"/, first: '"', opener: /"/ },
  { name: 'ABNF_NUMVAL', pattern: /%[xXdDbB][\da-fA-F]+(?:[-.][\da-fA-F]+)*/, first: '%' },
  { name: 'ABNF_REPEAT', pattern: /\d*\*\d*/, first: `*${DIGITS}` },
  { name: 'ABNF_EXACT_REPEAT', pattern: /\d+/, first: DIGITS },
  ...HIDDEN,
  COMMENT,
]

const kindOf = kindsOf(ABNF_TOKENS)
const REPEATS = new Set(['ABNF_REPEAT', 'ABNF_EXACT_REPEAT'].map(kindOf))

const bracket = (closer: string, $type: 'AbnfGroup' | 'AbnfOptionalGroup') => ({
  closer: kindOf(closer),
  group: (element: AbnfAlternation): AbnfPrimary => ({ $type, element }),
})

const GRAMMAR: GroupGrammar<AbnfElement, AbnfAlternation, AbnfPrimary> = {
  separator: kindOf('/'),
  brackets: new Map([
    [kindOf('('), bracket(')', 'AbnfGroup')],
    [kindOf('['), bracket(']', 'AbnfOptionalGroup')],
  ]),
  continuations: new Set([
    ...REPEATS,
    ...['(', '[', 'ABNF_STRING', 'ABNF_NUMVAL', 'ABNF_RULENAME'].map(kindOf),
  ]),
  choice: sequences => ({
    $type: 'AbnfAlternation',
    alternatives: sequences.map(elements => ({ $type: 'AbnfConcatenation', elements })),
  }),
  readPrefix: parser => (REPEATS.has(parser.kind) ? parser.take() : undefined),
  readLeaf(parser) {
    const { kind } = parser
    if (kind === kindOf('ABNF_STRING'))
      return { $type: 'AbnfStringLiteral', value: parser.take().slice(1, -1) }
    if (kind === kindOf('ABNF_NUMVAL')) return { $type: 'AbnfNumVal', value: parser.take() }
    if (kind === kindOf('ABNF_RULENAME')) return { $type: 'AbnfRuleName', name: parser.take() }
    return parser.fail('a string, a number, a name, or an opening bracket')
  },
  addElement(elements, primary, repeat) {
    elements.push({ $type: 'AbnfElement', ...(repeat && { repeat }), primary })
  },
}

export function parseAbnfRule(parser: TokenParser): { name: string; definition: AbnfNode } {
  const name = parser.expect(kindOf('ABNF_RULENAME'))
  parser.expect(kindOf('='))
  const definition = parseChoice(parser, GRAMMAR)
  parser.expect(kindOf(';'))
  return { name, definition }
}

export function abnfToExpression(node: AbnfNode, parts: readonly RailroadExpression[]): RailroadExpression {
  switch (node.$type) {
    case 'AbnfAlternation':
      return choice(parts)
    case 'AbnfConcatenation':
      return sequence(parts)
    case 'AbnfElement':
      return node.repeat ? repeated(parts[0]!, node.repeat) : parts[0]!
    case 'AbnfStringLiteral':
    case 'AbnfNumVal':
      return terminal(node.value)
    case 'AbnfRuleName':
      return nonterminal(node.name)
    case 'AbnfGroup':
      return parts[0]!
    case 'AbnfOptionalGroup':
      return optional(parts[0]!)
  }
}

/** "2*5" is from two to five times, "3" exactly three times. */
function repeated(element: RailroadExpression, repeat: string): RailroadExpression {
  const [least = '', most = least] = repeat.split('*')
  const min = Number(least)
  const max = most ? Number(most) : Infinity
  return min === 0 && max === 1 ? optional(element) : repetition(element, min, max)
}

// Grammars in ABNF, as internet standards write them. Here each rule ends with a ";".
import type { TokenDef } from '../../reading/tokenize.ts'
import type { TokenParser } from '../../reading/tokenParser.ts'
import { type GroupGrammar, parseRule } from './groups.ts'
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

const bracket = (closer: string, $type: 'AbnfGroup' | 'AbnfOptionalGroup') => ({
  closer: kindOf(closer),
  group: (element: AbnfAlternation): AbnfPrimary => ({ $type, element }),
})

const GRAMMAR: GroupGrammar<AbnfElement, AbnfAlternation, AbnfPrimary> = {
  name: kindOf('ABNF_RULENAME'),
  defines: [kindOf('=')],
  end: kindOf(';'),
  separator: kindOf('/'),
  prefixes: new Set(['ABNF_REPEAT', 'ABNF_EXACT_REPEAT'].map(kindOf)),
  brackets: new Map([
    [kindOf('('), bracket(')', 'AbnfGroup')],
    [kindOf('['), bracket(']', 'AbnfOptionalGroup')],
  ]),
  leaves: new Map<number, (text: string) => AbnfPrimary>([
    [kindOf('ABNF_STRING'), text => ({ $type: 'AbnfStringLiteral', value: text.slice(1, -1) })],
    [kindOf('ABNF_NUMVAL'), value => ({ $type: 'AbnfNumVal', value })],
    [kindOf('ABNF_RULENAME'), name => ({ $type: 'AbnfRuleName', name })],
  ]),
  expected: 'a string, a number, a name, or an opening bracket',
  choice: sequences => ({
    $type: 'AbnfAlternation',
    alternatives: sequences.map(elements => ({ $type: 'AbnfConcatenation', elements })),
  }),
  addElement(elements, primary, repeat) {
    elements.push({ $type: 'AbnfElement', ...(repeat && { repeat }), primary })
  },
}

export const parseAbnfRule = (parser: TokenParser) => parseRule(parser, GRAMMAR)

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

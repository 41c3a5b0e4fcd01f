// Parsing expression grammars.
import { MARKER_OPEN } from '../../reading/entities.ts'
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
  special,
  terminal,
} from './model.ts'
import {
  HIDDEN,
  headerToken,
  kindsOf,
  literal,
  nameToken,
  ownTextTokens,
  railroadStringText,
  stringToken,
} from './tokenKit.ts'

interface PegOrderedChoice {
  $type: 'PegOrderedChoice'
  alternatives: PegSequence[]
}

interface PegSequence {
  $type: 'PegSequence'
  elements: PegPrefix[]
}

interface PegPrefix {
  $type: 'PegPrefix'
  /** "&" or "!": looks ahead and takes nothing. */
  operator?: string
  suffix: PegSuffix
}

interface PegSuffix {
  $type: 'PegSuffix'
  primary: PegPrimary
  operator?: string
}

type PegPrimary =
  | { $type: 'PegLiteral'; value: string }
  | { $type: 'PegIdentifier'; name: string }
  | { $type: 'PegAny'; dot: string }
  | { $type: 'PegGroup'; element: PegOrderedChoice }

type PegNode = PegOrderedChoice | PegSequence | PegPrefix | PegSuffix | PegPrimary

const ID = nameToken('PEG_ID')
/** A comment such as "#digits; below" begins with what was taken for an entity. */
const COMMENT: TokenDef = {
  name: 'PEG_LINE_COMMENT',
  pattern: new RegExp(`(?:#|${MARKER_OPEN})[^\\n\\r]*`),
  first: `#${MARKER_OPEN}`,
  hidden: true,
}

export const PEG_TOKENS: readonly TokenDef[] = [
  headerToken('railroad-peg-beta', ID),
  ...['<-', ';', '/', '&', '!', '?', '*', '+', '(', ')', '.'].map(sign => literal(sign)),
  ...ownTextTokens(),
  ID,
  stringToken('PEG_STRING'),
  ...HIDDEN,
  COMMENT,
]

const kindOf = kindsOf(PEG_TOKENS)
const SUFFIXES = new Set(['?', '*', '+'].map(kindOf))

const GRAMMAR: GroupGrammar<PegPrefix, PegOrderedChoice, PegPrimary> = {
  name: kindOf('PEG_ID'),
  defines: [kindOf('<-')],
  end: kindOf(';'),
  separator: kindOf('/'),
  prefixes: new Set(['&', '!'].map(kindOf)),
  brackets: new Map([
    [kindOf('('), { closer: kindOf(')'), group: element => ({ $type: 'PegGroup', element }) }],
  ]),
  leaves: new Map<number, (text: string) => PegPrimary>([
    [kindOf('PEG_STRING'), text => ({ $type: 'PegLiteral', value: railroadStringText(text) })],
    [kindOf('PEG_ID'), name => ({ $type: 'PegIdentifier', name })],
    [kindOf('.'), dot => ({ $type: 'PegAny', dot })],
  ]),
  expected: 'a literal, a name, a dot, or an opening parenthesis',
  choice: sequences => ({
    $type: 'PegOrderedChoice',
    alternatives: sequences.map(elements => ({ $type: 'PegSequence', elements })),
  }),
  addElement(elements, primary, predicate, parser) {
    const operator = SUFFIXES.has(parser.kind) ? parser.take() : ''
    const suffix: PegSuffix = { $type: 'PegSuffix', primary, ...(operator && { operator }) }
    elements.push({ $type: 'PegPrefix', ...(predicate && { operator: predicate }), suffix })
  },
}

export const parsePegRule = (parser: TokenParser) => parseRule(parser, GRAMMAR)

export function pegToExpression(node: PegNode, parts: readonly RailroadExpression[]): RailroadExpression {
  switch (node.$type) {
    case 'PegOrderedChoice':
      return choice(parts)
    case 'PegSequence':
      return sequence(parts)
    case 'PegPrefix':
      return node.operator ? special(node.operator + shortText(parts[0]!)) : parts[0]!
    case 'PegSuffix':
      if (node.operator === '?') return optional(parts[0]!)
      return node.operator ? repetition(parts[0]!, node.operator === '+' ? 1 : 0) : parts[0]!
    case 'PegLiteral':
      return terminal(node.value)
    case 'PegIdentifier':
      return nonterminal(node.name)
    case 'PegAny':
      return special(node.dot)
    case 'PegGroup':
      return parts[0]!
  }
}

/** A predicate is one box, with what it looks for in a few words. */
function shortText(expression: RailroadExpression): string {
  if (expression.type === 'terminal') return `"${expression.value}"`
  if (expression.type === 'nonterminal') return expression.name
  return expression.type === 'special' ? expression.text : '(...)'
}

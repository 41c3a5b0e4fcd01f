// Grammars as nested calls: sequence(terminal("a"), optional(nonterminal("b"))).
import type { TokenDef } from '../../reading/tokenize.ts'
import type { TokenParser } from '../../reading/tokenParser.ts'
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
  blockComment,
  HIDDEN,
  headerToken,
  kindsOf,
  literal,
  nameToken,
  ownTextTokens,
  railroadStringText,
  stringToken,
} from './tokenKit.ts'

interface ListCall {
  $type: 'RailroadSequenceExpr'
  elements: DslNode[]
}

interface ChoiceCall {
  $type: 'RailroadChoiceExpr'
  alternatives: DslNode[]
}

interface SingleCall {
  $type: 'RailroadOptionalExpr' | 'RailroadOneOrMoreExpr' | 'RailroadZeroOrMoreExpr'
  /** Absent while the call is open. */
  element?: DslNode
}

type DslNode =
  | { $type: 'RailroadTerminalExpr'; value: string }
  | { $type: 'RailroadNonTerminalExpr'; name: string }
  | { $type: 'RailroadSpecialExpr'; text: string }
  | ListCall
  | ChoiceCall
  | SingleCall

type Call = ListCall | ChoiceCall | SingleCall

const ID = nameToken('RR_ID')
export const DSL_TOKENS: readonly TokenDef[] = [
  headerToken('railroad-beta', ID),
  ...['nonterminal', 'zeroOrMore', 'oneOrMore', 'sequence'].map(word => literal(word, [ID])),
  ...['optional', 'terminal', 'special', 'choice'].map(word => literal(word, [ID])),
  ...['=', ';', '(', ',', ')'].map(sign => literal(sign)),
  ...ownTextTokens(),
  ID,
  stringToken('RR_STRING'),
  ...HIDDEN,
  blockComment('RR_BLOCK_COMMENT', '/*', '*/'),
]

const kindOf = kindsOf(DSL_TOKENS)

const LEAVES = new Map<number, (text: string) => DslNode>([
  [kindOf('terminal'), value => ({ $type: 'RailroadTerminalExpr', value })],
  [kindOf('nonterminal'), name => ({ $type: 'RailroadNonTerminalExpr', name })],
  [kindOf('special'), text => ({ $type: 'RailroadSpecialExpr', text })],
])

const CONTAINERS = new Map<number, () => Call>([
  [kindOf('sequence'), () => ({ $type: 'RailroadSequenceExpr', elements: [] })],
  [kindOf('choice'), () => ({ $type: 'RailroadChoiceExpr', alternatives: [] })],
  [kindOf('optional'), () => ({ $type: 'RailroadOptionalExpr' })],
  [kindOf('oneOrMore'), () => ({ $type: 'RailroadOneOrMoreExpr' })],
  [kindOf('zeroOrMore'), () => ({ $type: 'RailroadZeroOrMoreExpr' })],
])

export function parseRailroadDslRule(parser: TokenParser): { name: string; definition: DslNode } {
  const name = parser.expect(kindOf('RR_ID'))
  parser.expect(kindOf('='))
  const definition = parseExpression(parser)
  parser.expect(kindOf(';'))
  return { name, definition }
}

/** Calls that are open wait on a stack. */
function parseExpression(parser: TokenParser): DslNode {
  const open: Call[] = []
  for (;;) {
    const container = CONTAINERS.get(parser.kind)
    if (container) {
      parser.take()
      parser.expect(kindOf('('))
      open.push(container())
      continue
    }
    const leaf = LEAVES.get(parser.kind) ?? parser.fail('an expression')
    const complete = closeCalls(parser, open, leaf(parseRailroadStringArg(parser)))
    if (complete) return complete
  }
}

/** Puts a value into the call around it, and that one into the next when it ends there. Nothing while one is open. */
function closeCalls(parser: TokenParser, open: Call[], value: DslNode): DslNode | undefined {
  let complete = value
  for (let call = open.at(-1); call; call = open.at(-1)) {
    if ('elements' in call) call.elements.push(complete)
    else if ('alternatives' in call) call.alternatives.push(complete)
    else (call as SingleCall).element = complete
    const isList = 'elements' in call || 'alternatives' in call
    if (isList && parser.accept(kindOf(','))) return undefined
    parser.expect(kindOf(')'))
    open.pop()
    complete = call
  }
  return complete
}

function parseRailroadStringArg(parser: TokenParser): string {
  parser.take()
  parser.expect(kindOf('('))
  const text = railroadStringText(parser.expect(kindOf('RR_STRING')))
  parser.expect(kindOf(')'))
  return text
}

export function railroadDslToExpression(
  node: DslNode,
  parts: readonly RailroadExpression[],
): RailroadExpression {
  switch (node.$type) {
    case 'RailroadTerminalExpr':
      return terminal(node.value)
    case 'RailroadNonTerminalExpr':
      return nonterminal(node.name)
    case 'RailroadSpecialExpr':
      return special(node.text)
    case 'RailroadSequenceExpr':
      return sequence(parts)
    case 'RailroadChoiceExpr':
      return choice(parts)
    case 'RailroadOptionalExpr':
      return optional(parts[0]!)
    case 'RailroadOneOrMoreExpr':
      return repetition(parts[0]!, 1)
    case 'RailroadZeroOrMoreExpr':
      return repetition(parts[0]!, 0)
  }
}

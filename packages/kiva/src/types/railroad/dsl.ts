// Tokens and parser for grammars that are written as nested calls: sequence(terminal("a"), optional(nonterminal("b"))).
import type { TokenDef } from '../../reading/tokenize.ts'
import type { TokenParser } from '../../reading/tokenParser.ts'
import {
  createChoiceExpression,
  createNonterminalExpression,
  createOptionalExpression,
  createRepetitionExpression,
  createSequenceExpression,
  createSpecialSequenceExpression,
  createTerminalExpression,
  type RailroadExpression,
} from './railroadModel.ts'
import {
  createBlockCommentToken,
  createDiagramHeaderToken,
  createIdentifierToken,
  createLiteralToken,
  createStringToken,
  createTitleAndDescriptionTokens,
  createTokenKindLookup,
  IGNORED_RAILROAD_TOKENS,
  railroadStringText,
} from './railroadTokens.ts'

/**
 * `elements` starts empty and is filled while the call is open, in the order in which the
 * arguments are written.
 */
interface SequenceCall {
  $type: 'RailroadSequenceExpr'
  elements: DslNode[]
}

interface ChoiceCall {
  $type: 'RailroadChoiceExpr'
  alternatives: DslNode[]
}

interface SingleArgumentCall {
  $type: 'RailroadOptionalExpr' | 'RailroadOneOrMoreExpr' | 'RailroadZeroOrMoreExpr'
  /** Undefined until the argument has been parsed. */
  element?: DslNode
}

/**
 * The first three are leaves, which hold only a string. The others contain further nodes.
 */
type DslNode =
  | { $type: 'RailroadTerminalExpr'; value: string }
  | { $type: 'RailroadNonTerminalExpr'; name: string }
  | { $type: 'RailroadSpecialExpr'; text: string }
  | SequenceCall
  | ChoiceCall
  | SingleArgumentCall

type ExpressionCall = SequenceCall | ChoiceCall | SingleArgumentCall

const ID = createIdentifierToken('RR_ID')
export const RAILROAD_DSL_TOKENS: readonly TokenDef[] = [
  createDiagramHeaderToken('railroad-beta', ID),
  ...['nonterminal', 'zeroOrMore', 'oneOrMore', 'sequence'].map(word => createLiteralToken(word, [ID])),
  ...['optional', 'terminal', 'special', 'choice'].map(word => createLiteralToken(word, [ID])),
  ...['=', ';', '(', ',', ')'].map(sign => createLiteralToken(sign)),
  ...createTitleAndDescriptionTokens(),
  ID,
  createStringToken('RR_STRING'),
  ...IGNORED_RAILROAD_TOKENS,
  createBlockCommentToken('RR_BLOCK_COMMENT', '/*', '*/'),
]

const kindOf = createTokenKindLookup(RAILROAD_DSL_TOKENS)

/**
 * The factories receive the text that `parseRailroadStringArg` has taken from the parentheses, not
 * the word before them.
 */
const LEAF_FACTORIES = new Map<number, (text: string) => DslNode>([
  [kindOf('terminal'), value => ({ $type: 'RailroadTerminalExpr', value })],
  [kindOf('nonterminal'), name => ({ $type: 'RailroadNonTerminalExpr', name })],
  [kindOf('special'), text => ({ $type: 'RailroadSpecialExpr', text })],
])

/**
 * These are functions, not finished nodes, because `closeCalls` changes the nodes afterwards. A
 * shared node would collect the arguments of every call of its kind.
 */
const CALL_FACTORIES = new Map<number, () => ExpressionCall>([
  [kindOf('sequence'), () => ({ $type: 'RailroadSequenceExpr', elements: [] })],
  [kindOf('choice'), () => ({ $type: 'RailroadChoiceExpr', alternatives: [] })],
  [kindOf('optional'), () => ({ $type: 'RailroadOptionalExpr' })],
  [kindOf('oneOrMore'), () => ({ $type: 'RailroadOneOrMoreExpr' })],
  [kindOf('zeroOrMore'), () => ({ $type: 'RailroadZeroOrMoreExpr' })],
])

/**
 * Reads one rule up to and including its semicolon, such as: digit = choice(terminal("0"),
 * terminal("1"));
 */
export function parseRailroadDslRule(parser: TokenParser): { name: string; definition: DslNode } {
  const name = parser.expect(kindOf('RR_ID'))
  parser.expect(kindOf('='))
  const definition = parseExpression(parser)
  parser.expect(kindOf(';'))
  return { name, definition }
}

/** Keeps open calls on a stack instead of recursing, because they can be nested thousands of levels deep. */
function parseExpression(parser: TokenParser): DslNode {
  // The innermost call is last. In sequence(terminal("a"), optional(nonterminal("b"))), the stack
  // holds the sequence while "a" is read, and the sequence and the optional while "b" is read. The
  // end of "b" then closes both.
  const openCalls: ExpressionCall[] = []
  for (;;) {
    const createCall = CALL_FACTORIES.get(parser.kind)
    if (createCall) {
      parser.take()
      parser.expect(kindOf('('))
      openCalls.push(createCall())
      continue
    }
    // After an opening parenthesis or a comma, an expression has to follow. Calls without
    // arguments, such as sequence(), and commas before a closing parenthesis therefore fail here.
    const createLeaf = LEAF_FACTORIES.get(parser.kind) ?? parser.fail('an expression')
    // A leaf outside of any call is already the whole expression, and is returned at once.
    const complete = closeCalls(parser, openCalls, createLeaf(parseRailroadStringArg(parser)))
    if (complete) return complete
  }
}

/**
 * Adds a value to the innermost open call, and closes all calls that end after it. Returns the complete expression, or
 * undefined if a call is still open.
 */
function closeCalls(parser: TokenParser, openCalls: ExpressionCall[], value: DslNode): DslNode | undefined {
  let completed = value
  for (let call = openCalls.at(-1); call; call = openCalls.at(-1)) {
    // The property names tell the calls apart. This works because the factories create both lists
    // up front, while calls with a single argument have neither of them.
    if ('elements' in call) call.elements.push(completed)
    else if ('alternatives' in call) call.alternatives.push(completed)
    else (call as SingleArgumentCall).element = completed
    const isList = 'elements' in call || 'alternatives' in call
    // A comma keeps the list open for its next argument. Other calls don't accept one, so
    // optional(terminal("a"), terminal("b")) fails at the comma, where a closing parenthesis is
    // expected.
    if (isList && parser.accept(kindOf(','))) return undefined
    parser.expect(kindOf(')'))
    openCalls.pop()
    // The closed call is now itself an argument of the call around it, so the next round adds it
    // there.
    completed = call
  }
  return completed
}

/**
 * Takes the word without checking it, because the caller has already found its kind in
 * `LEAF_FACTORIES`.
 */
function parseRailroadStringArg(parser: TokenParser): string {
  parser.take()
  parser.expect(kindOf('('))
  const text = railroadStringText(parser.expect(kindOf('RR_STRING')))
  parser.expect(kindOf(')'))
  return text
}

/**
 * Converts a single node and doesn't descend into it. Its children have to be converted before,
 * and passed in the order in which they are written.
 */
export function railroadDslToExpression(
  node: DslNode,
  childExpressions: readonly RailroadExpression[],
): RailroadExpression {
  switch (node.$type) {
    case 'RailroadTerminalExpr':
      return createTerminalExpression(node.value)
    case 'RailroadNonTerminalExpr':
      return createNonterminalExpression(node.name)
    case 'RailroadSpecialExpr':
      return createSpecialSequenceExpression(node.text)
    case 'RailroadSequenceExpr':
      return createSequenceExpression(childExpressions)
    case 'RailroadChoiceExpr':
      return createChoiceExpression(childExpressions)
    case 'RailroadOptionalExpr':
      return createOptionalExpression(childExpressions[0]!)
    case 'RailroadOneOrMoreExpr':
      // The number is the minimum count: 1 draws the child on the main way, while 0 also allows
      // skipping it.
      return createRepetitionExpression(childExpressions[0]!, 1)
    case 'RailroadZeroOrMoreExpr':
      return createRepetitionExpression(childExpressions[0]!, 0)
  }
}

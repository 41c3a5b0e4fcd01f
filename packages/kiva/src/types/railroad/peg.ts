// Tokens and parser for parsing expression grammars (PEG).
import { ENTITY_MARKER_OPEN } from '../../reading/entityReferences.ts'
import type { TokenDef } from '../../reading/tokenize.ts'
import type { TokenParser } from '../../reading/tokenParser.ts'
import { type GrammarRuleParserConfig, parseGrammarRule } from './parseGrammarRule.ts'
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
  createDiagramHeaderToken,
  createIdentifierToken,
  createLiteralToken,
  createStringToken,
  createTitleAndDescriptionTokens,
  createTokenKindLookup,
  IGNORED_RAILROAD_TOKENS,
  railroadStringText,
} from './railroadTokens.ts'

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
  /** "&" or "!" for a lookahead, which doesn't consume any text. */
  operator?: string
  /**
   * The suffix sits inside the prefix, so it binds tighter: `!a*` is a lookahead for `a*`, not a
   * repetition of `!a`.
   */
  suffix: PegSuffix
}

interface PegSuffix {
  $type: 'PegSuffix'
  primary: PegPrimary
  operator?: string
}

/**
 * `PegGroup` leads back to a complete choice, which is what makes the tree recursive.
 */
type PegPrimary =
  | { $type: 'PegLiteral'; value: string }
  | { $type: 'PegIdentifier'; name: string }
  | { $type: 'PegAny'; dot: string }
  | { $type: 'PegGroup'; element: PegOrderedChoice }

type PegNode = PegOrderedChoice | PegSequence | PegPrefix | PegSuffix | PegPrimary

const ID = createIdentifierToken('PEG_ID')
/**
 * Comments can also begin with an entity marker. In "#digits; below", the preprocessor mistakes "#digits;" for a
 * character reference and replaces it with this marker.
 */
const COMMENT: TokenDef = {
  name: 'PEG_LINE_COMMENT',
  pattern: new RegExp(`(?:#|${ENTITY_MARKER_OPEN})[^\\n\\r]*`),
  first: `#${ENTITY_MARKER_OPEN}`,
  hidden: true,
}

/**
 * The header must stay first, since `parseRailroad` expects kind 0 at the start. The other kinds
 * are looked up by name or sign.
 */
export const PEG_TOKENS: readonly TokenDef[] = [
  createDiagramHeaderToken('railroad-peg-beta', ID),
  ...['<-', ';', '/', '&', '!', '?', '*', '+', '(', ')', '.'].map(sign => createLiteralToken(sign)),
  ...createTitleAndDescriptionTokens(),
  ID,
  createStringToken('PEG_STRING'),
  ...IGNORED_RAILROAD_TOKENS,
  COMMENT,
]

const kindOf = createTokenKindLookup(PEG_TOKENS)
const SUFFIXES = new Set(['?', '*', '+'].map(kindOf))

/**
 * `needsPrimaryBeforePrefix` isn't set, so a lookahead may open a sequence, as in `!a b`.
 */
const RULE_PARSER_CONFIG: GrammarRuleParserConfig<PegPrefix, PegOrderedChoice, PegPrimary> = {
  nameKind: kindOf('PEG_ID'),
  definitionKinds: [kindOf('<-')],
  endKind: kindOf(';'),
  separatorKind: kindOf('/'),
  prefixKinds: new Set(['&', '!'].map(kindOf)),
  brackets: new Map([
    [kindOf('('), { closer: kindOf(')'), group: element => ({ $type: 'PegGroup', element }) }],
  ]),
  leafFactories: new Map<number, (text: string) => PegPrimary>([
    [kindOf('PEG_STRING'), text => ({ $type: 'PegLiteral', value: railroadStringText(text) })],
    [kindOf('PEG_ID'), name => ({ $type: 'PegIdentifier', name })],
    [kindOf('.'), dot => ({ $type: 'PegAny', dot })],
  ]),
  expectedPrimary: 'a literal, a name, a dot, or an opening parenthesis',
  // Runs for each closed group as well as for the complete rule. Each inner list holds the
  // elements of one alternative.
  createChoice: sequences => ({
    $type: 'PegOrderedChoice',
    alternatives: sequences.map(elements => ({ $type: 'PegSequence', elements })),
  }),
  // The parser already stands behind the primary, or behind the closing parenthesis of a group. At
  // most one suffix is taken: in `a+*` the `*` can't continue the expression, so the rule parser
  // then fails to find the closer or `;` it expects.
  addElement(elements, primary, prefix, parser) {
    const operator = SUFFIXES.has(parser.kind) ? parser.take() : ''
    // Spreading an empty string or undefined adds no property, so `operator` is absent, not empty,
    // if there is no sign.
    const suffix: PegSuffix = { $type: 'PegSuffix', primary, ...(operator && { operator }) }
    elements.push({ $type: 'PegPrefix', ...(prefix && { operator: prefix }), suffix })
  },
}

export const parsePegRule = (parser: TokenParser) => parseGrammarRule(parser, RULE_PARSER_CONFIG)

/**
 * Works on one node at a time, with `childExpressions` holding its converted children in order.
 * Wrappers that add nothing disappear: a rule that is just `a` passes through five nodes and ends
 * as a single nonterminal.
 */
export function pegToExpression(
  node: PegNode,
  childExpressions: readonly RailroadExpression[],
): RailroadExpression {
  switch (node.$type) {
    case 'PegOrderedChoice':
      return createChoiceExpression(childExpressions)
    case 'PegSequence':
      return createSequenceExpression(childExpressions)
    case 'PegPrefix':
      // A lookahead turns into one special expression, whose text is the sign plus a summary.
      // `!"x"` gives the text `!"x"`, `&(a b)` gives `&(...)`, but `&(a)` gives `&a`, because the
      // group has already collapsed to the name.
      return node.operator
        ? createSpecialSequenceExpression(node.operator + summarizeExpression(childExpressions[0]!))
        : childExpressions[0]!
    case 'PegSuffix':
      if (node.operator === '?') return createOptionalExpression(childExpressions[0]!)
      // `?` was handled above, so only `+` and `*` get here, with a minimum of 1 and 0.
      return node.operator
        ? createRepetitionExpression(childExpressions[0]!, node.operator === '+' ? 1 : 0)
        : childExpressions[0]!
    case 'PegLiteral':
      return createTerminalExpression(node.value)
    case 'PegIdentifier':
      return createNonterminalExpression(node.name)
    case 'PegAny':
      return createSpecialSequenceExpression(node.dot)
    case 'PegGroup':
      // Parentheses leave no node of their own, but the nesting stays: `(a b) c` becomes a
      // sequence whose first element is the sequence of `a` and `b`.
      return childExpressions[0]!
  }
}

/** Returns a short text for the expression of a lookahead, because a lookahead is drawn as a single box. */
function summarizeExpression(expression: RailroadExpression): string {
  if (expression.type === 'terminal') return `"${expression.value}"`
  if (expression.type === 'nonterminal') return expression.name
  // A special expression comes from a dot or from a nested lookahead, so its text is already
  // short: `!.` stays `!.`, and `&(!a)` becomes `&!a`. Sequences, choices, optional parts and
  // repetitions are all shortened to `(...)`.
  return expression.type === 'special' ? expression.text : '(...)'
}

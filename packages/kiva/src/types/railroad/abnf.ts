// Tokens and parser for grammars in ABNF, the notation of internet standards. In contrast to the standards, each rule
// must end with a ";".
import type { TokenDef } from '../../reading/tokenize.ts'
import type { TokenParser } from '../../reading/tokenParser.ts'
import { type GrammarRuleParserConfig, parseGrammarRule } from './parseGrammarRule.ts'
import {
  createChoiceExpression,
  createNonterminalExpression,
  createOptionalExpression,
  createRepetitionExpression,
  createSequenceExpression,
  createTerminalExpression,
  type RailroadExpression,
} from './railroadModel.ts'
import {
  ASCII_LETTERS,
  createDiagramHeaderToken,
  createLiteralToken,
  createTitleAndDescriptionTokens,
  createTokenKindLookup,
  IGNORED_RAILROAD_TOKENS,
} from './railroadTokens.ts'

/**
 * The alternatives of a rule or of a group. The syntax tree alternates between fixed levels:
 * alternation, concatenation, element, primary. Only a group leads from a primary back to an
 * alternation.
 */
interface AbnfAlternation {
  $type: 'AbnfAlternation'
  alternatives: AbnfConcatenation[]
}

interface AbnfConcatenation {
  $type: 'AbnfConcatenation'
  elements: AbnfElement[]
}

/**
 * A primary with its optional repetition, which is kept as written, such as "2*5", until
 * `repeatElement` interprets it.
 */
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

/**
 * A name starts with a letter, so digits in front of it can be read as a repetition: "3digit" is
 * the count 3 and the name "digit".
 */
const RULENAME: TokenDef = { name: 'ABNF_RULENAME', pattern: /[A-Za-z][A-Za-z\d-]*/, first: ASCII_LETTERS }
/** A ";" that is followed only by spaces ends a rule. Any other ";" begins a comment. */
const COMMENT: TokenDef = {
  name: 'ABNF_COMMENT',
  pattern: /;[\t ]*[^\t\n\r ][^\n\r]*/,
  first: ';',
  hidden: true,
}
const DIGITS = '0123456789'

/**
 * The parser configuration finds these tokens by name or sign, not by position. A number value can
 * have several parts, as in "%x41-5A" or "%d13.10".
 */
export const ABNF_TOKENS: readonly TokenDef[] = [
  createDiagramHeaderToken('railroad-abnf-beta', RULENAME),
  createLiteralToken('='),
  createLiteralToken(';', [COMMENT]),
  ...['/', '(', ')', '[', ']'].map(sign => createLiteralToken(sign)),
  ...createTitleAndDescriptionTokens(/[A-Za-z\d-]/),
  RULENAME,
  { name: 'ABNF_STRING', pattern: /"[^"]*"/, first: '"', opener: /"/ },
  { name: 'ABNF_NUMVAL', pattern: /%[xXdDbB][\da-fA-F]+(?:[-.][\da-fA-F]+)*/, first: '%' },
  { name: 'ABNF_REPEAT', pattern: /\d*\*\d*/, first: `*${DIGITS}` },
  { name: 'ABNF_EXACT_REPEAT', pattern: /\d+/, first: DIGITS },
  ...IGNORED_RAILROAD_TOKENS,
  COMMENT,
]

/**
 * Has to be defined before the configuration below, which calls it while the module is loading.
 */
const kindOf = createTokenKindLookup(ABNF_TOKENS)

/**
 * Describes an opening bracket: the token that must close it, and how its content becomes a
 * primary.
 */
const createBracket = (closer: string, $type: 'AbnfGroup' | 'AbnfOptionalGroup') => ({
  closer: kindOf(closer),
  group: (element: AbnfAlternation): AbnfPrimary => ({ $type, element }),
})

/**
 * Adapts the common rule parser to ABNF by telling it which tokens have which role and how to
 * create nodes. Strings lose their quotes here, while number values keep their whole text,
 * including the "%".
 */
const RULE_PARSER_CONFIG: GrammarRuleParserConfig<AbnfElement, AbnfAlternation, AbnfPrimary> = {
  nameKind: kindOf('ABNF_RULENAME'),
  definitionKinds: [kindOf('=')],
  endKind: kindOf(';'),
  separatorKind: kindOf('/'),
  prefixKinds: new Set(['ABNF_REPEAT', 'ABNF_EXACT_REPEAT'].map(kindOf)),
  brackets: new Map([
    [kindOf('('), createBracket(')', 'AbnfGroup')],
    [kindOf('['), createBracket(']', 'AbnfOptionalGroup')],
  ]),
  leafFactories: new Map<number, (text: string) => AbnfPrimary>([
    [kindOf('ABNF_STRING'), text => ({ $type: 'AbnfStringLiteral', value: text.slice(1, -1) })],
    [kindOf('ABNF_NUMVAL'), value => ({ $type: 'AbnfNumVal', value })],
    [kindOf('ABNF_RULENAME'), name => ({ $type: 'AbnfRuleName', name })],
  ]),
  expectedPrimary: 'a string, a number, a name, or an opening bracket',
  // Even a single sequence is wrapped in an alternation with one concatenation, so later code
  // doesn't need a special case.
  createChoice: sequences => ({
    $type: 'AbnfAlternation',
    alternatives: sequences.map(elements => ({ $type: 'AbnfConcatenation', elements })),
  }),
  // Without a repetition, the property is left out entirely instead of being set to undefined.
  addElement(elements, primary, repeat) {
    elements.push({ $type: 'AbnfElement', ...(repeat && { repeat }), primary })
  },
}

export const parseAbnfRule = (parser: TokenParser) => parseGrammarRule(parser, RULE_PARSER_CONFIG)

/**
 * Converts a single node and doesn't descend itself: the caller has to convert the children first
 * and pass their expressions in order. Strings, number values and names have no children and
 * ignore that argument.
 */
export function abnfToExpression(
  node: AbnfNode,
  childExpressions: readonly RailroadExpression[],
): RailroadExpression {
  switch (node.$type) {
    case 'AbnfAlternation':
      return createChoiceExpression(childExpressions)
    case 'AbnfConcatenation':
      return createSequenceExpression(childExpressions)
    case 'AbnfElement':
      return node.repeat ? repeatElement(childExpressions[0]!, node.repeat) : childExpressions[0]!
    case 'AbnfStringLiteral':
    case 'AbnfNumVal':
      return createTerminalExpression(node.value)
    case 'AbnfRuleName':
      return createNonterminalExpression(node.name)
    // Parentheses only affect how the text is parsed, so the content is returned as it is.
    case 'AbnfGroup':
      return childExpressions[0]!
    case 'AbnfOptionalGroup':
      return createOptionalExpression(childExpressions[0]!)
  }
}

/** "2*5" means two to five times, "2*" means at least twice, and "3" means exactly three times. */
function repeatElement(element: RailroadExpression, repeat: string): RailroadExpression {
  // The default for `maxText` applies only if there is no "*": "3" gives 3 and 3. For "2*", the
  // second part is an empty string, which means no upper limit. For "*5", the first part is empty
  // and becomes 0.
  const [minText = '', maxText = minText] = repeat.split('*')
  const min = Number(minText)
  const max = maxText ? Number(maxText) : Infinity
  // Both "*1" and "0*1" mean the same as square brackets and are therefore drawn in the same way.
  return min === 0 && max === 1
    ? createOptionalExpression(element)
    : createRepetitionExpression(element, min, max)
}

// Tokens and parser for grammars in EBNF. Supports the symbols of the ISO standard and those of regular expressions.
import type { TokenDef, TokenEndFinder } from '../../reading/tokenize.ts'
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
 * Present even where there is nothing to choose from: a definition of just "a" is a choice with
 * one sequence, which has one term.
 */
interface EbnfChoice {
  $type: 'EbnfChoice'
  alternatives: EbnfSequence[]
}

interface EbnfSequence {
  $type: 'EbnfSequence'
  elements: EbnfTerm[]
}

/**
 * `postfixes` keeps the order of the text, because each one applies to the result of those before
 * it.
 */
interface EbnfTerm {
  $type: 'EbnfTerm'
  base: EbnfPrimary
  postfixes: EbnfPostfix[]
}

/**
 * An exception counts as a postfix, too, since "- b" in "a - b" changes the term before it instead
 * of adding one.
 */
type EbnfPostfix =
  | { $type: 'EbnfOptionalPostfix'; operator: '?' }
  | { $type: 'EbnfZeroOrMorePostfix'; operator: '*' }
  | { $type: 'EbnfOneOrMorePostfix'; operator: '+' }
  | { $type: 'EbnfExceptionPostfix'; except: EbnfPrimary }

type EbnfPrimary =
  | { $type: 'EbnfTerminal'; value: string }
  | { $type: 'EbnfNonTerminal'; name: string }
  | { $type: 'EbnfSpecial'; text: string }
  | { $type: 'EbnfGroup' | 'EbnfOptional' | 'EbnfRepetition'; element: EbnfChoice }

type EbnfNode = EbnfChoice | EbnfSequence | EbnfTerm | EbnfPrimary

const ID = createIdentifierToken('EBNF_ID')
const STRING = createStringToken('EBNF_STRING')
const ISO_COMMENT = createBlockCommentToken('EBNF_ISO_COMMENT', '(*', '*)')
const SPECIAL_SEQUENCE: TokenDef = {
  name: 'EBNF_SPECIAL_SEQUENCE',
  // The same "?" can be a postfix or open a special sequence, so the previous token decides.
  // `isPostfix` is declared further down because it depends on `kindOf`, which needs the finished
  // token list. That works since it is only looked up when this function runs.
  scanner: () => (text, position, previous) =>
    isPostfix(text, position, previous) ? -1 : scanEbnfSpecialSequence(text, position),
  first: '?',
}
/**
 * Taken by its position, so the order of `IGNORED_RAILROAD_TOKENS` matters for the "-" token
 * below.
 */
const YAML = IGNORED_RAILROAD_TOKENS[0]!

export const EBNF_TOKENS: readonly TokenDef[] = [
  createDiagramHeaderToken('railroad-ebnf-beta', ID),
  ...['::=', '=', ';', '|', ','].map(sign => createLiteralToken(sign)),
  createLiteralToken('(', [ISO_COMMENT]),
  ...[')', '[', ']', '{', '}'].map(sign => createLiteralToken(sign)),
  createLiteralToken('?', [SPECIAL_SEQUENCE]),
  ...['*', '+'].map(sign => createLiteralToken(sign)),
  createLiteralToken('-', [YAML]),
  ...createTitleAndDescriptionTokens(),
  ID,
  STRING,
  SPECIAL_SEQUENCE,
  ...IGNORED_RAILROAD_TOKENS,
  createBlockCommentToken('EBNF_BLOCK_COMMENT', '/*', '*/'),
  ISO_COMMENT,
]

const kindOf = createTokenKindLookup(EBNF_TOKENS)

/** The tokens that a postfix such as "?" can follow, each with a pattern for its last character. */
const LAST_CHAR_OF_PRIMARY = new Map([
  [kindOf('EBNF_ID'), /[\w-]/],
  [kindOf('EBNF_STRING'), /["']/],
  [kindOf(')'), /\)/],
  [kindOf(']'), /\]/],
  [kindOf('}'), /\}/],
])

/**
 * Whether the character at `position` is a postfix, as in "a? b?". Otherwise, a "?" could open a special sequence such
 * as "? any character ?".
 */
const isPostfix: (...args: Parameters<TokenEndFinder>) => boolean = (text, position, previous) =>
  LAST_CHAR_OF_PRIMARY.get(previous)?.test(text[position - 1]!) ?? false

/**
 * Returns the end of a special sequence, which is a description between question marks. Returns -1 if none begins at
 * `start`.
 */
export function scanEbnfSpecialSequence(text: string, start: number): number {
  if (text[start] !== '?') return -1
  let end = start + 1
  // Stops at a semicolon, so that a question mark without a partner can't reach into the next
  // rule. In "a = ? b; c = ? d ?", nothing is found at the first one.
  while (end < text.length && text[end] !== '?' && text[end] !== ';') end++
  // For "? digit ?" and a start of 0, the closing mark is at 8 and the result is 9, just after it.
  // Marks with nothing but spaces between them, such as "??", don't count.
  return text[end] === '?' && text.slice(start + 1, end).trim() !== '' ? end + 1 : -1
}

/**
 * Every term with the same postfix gets the same object, so these must not be changed later.
 */
const POSTFIXES: ReadonlyMap<number, EbnfPostfix> = new Map<number, EbnfPostfix>([
  [kindOf('?'), { $type: 'EbnfOptionalPostfix', operator: '?' }],
  [kindOf('*'), { $type: 'EbnfZeroOrMorePostfix', operator: '*' }],
  [kindOf('+'), { $type: 'EbnfOneOrMorePostfix', operator: '+' }],
])

/**
 * Pairs the token that closes a bracket with a function that wraps its content. The three kinds of
 * brackets differ only in `$type`.
 */
const createBracket = (closer: string, $type: 'EbnfGroup' | 'EbnfOptional' | 'EbnfRepetition') => ({
  closer: kindOf(closer),
  group: (element: EbnfChoice): EbnfPrimary => ({ $type, element }),
})

/**
 * Treats "," and "-" as prefixes of the primary after them, so `addElement` learns from the prefix
 * how a primary relates to the one before.
 */
const RULE_PARSER_CONFIG: GrammarRuleParserConfig<EbnfTerm, EbnfChoice, EbnfPrimary> = {
  nameKind: kindOf('EBNF_ID'),
  definitionKinds: [kindOf('::='), kindOf('=')],
  endKind: kindOf(';'),
  separatorKind: kindOf('|'),
  prefixKinds: new Set([',', '-'].map(kindOf)),
  needsPrimaryBeforePrefix: true,
  brackets: new Map([
    [kindOf('('), createBracket(')', 'EbnfGroup')],
    [kindOf('['), createBracket(']', 'EbnfOptional')],
    [kindOf('{'), createBracket('}', 'EbnfRepetition')],
  ]),
  leafFactories: new Map<number, (text: string) => EbnfPrimary>([
    [kindOf('EBNF_STRING'), text => ({ $type: 'EbnfTerminal', value: railroadStringText(text) })],
    [kindOf('EBNF_ID'), name => ({ $type: 'EbnfNonTerminal', name })],
    [kindOf('EBNF_SPECIAL_SEQUENCE'), text => ({ $type: 'EbnfSpecial', text: text.slice(1, -1).trim() })],
  ]),
  expectedPrimary: 'a terminal, a name, or an opening bracket',
  createChoice: sequences => ({
    $type: 'EbnfChoice',
    alternatives: sequences.map(elements => ({ $type: 'EbnfSequence', elements })),
  }),
  // A comma is treated like no prefix at all, so "a, b" and "a b" give the same two terms.
  addElement(elements, primary, prefix, parser) {
    // An exception is attached to the last term, so there has to be one already. The config asks
    // for that with `needsPrimaryBeforePrefix`.
    if (prefix === '-') elements.at(-1)!.postfixes.push({ $type: 'EbnfExceptionPostfix', except: primary })
    else elements.push({ $type: 'EbnfTerm', base: primary, postfixes: [] })
    // After an exception, this is still the term before the "-". In "a - b?", the "?" therefore
    // comes after the exception in the list of "a", and makes all of "a - b" optional.
    const { postfixes } = elements.at(-1)!
    // Collects any number of postfixes: "a+?" gives "+" and then "?".
    for (let postfix = POSTFIXES.get(parser.kind); postfix; postfix = POSTFIXES.get(parser.kind)) {
      postfixes.push(postfix)
      parser.take()
    }
  },
}

export const parseEbnfRule = (parser: TokenParser) => parseGrammarRule(parser, RULE_PARSER_CONFIG)

/**
 * Expects children that have already been converted. For a term, these are its base, followed by
 * the primaries of its exceptions in the order of its postfixes.
 */
export function ebnfToExpression(
  node: EbnfNode,
  childExpressions: readonly RailroadExpression[],
): RailroadExpression {
  switch (node.$type) {
    case 'EbnfChoice':
      return createChoiceExpression(childExpressions)
    case 'EbnfSequence':
      return createSequenceExpression(childExpressions)
    case 'EbnfTerm':
      return applyPostfixes(node.postfixes, childExpressions)
    case 'EbnfTerminal':
      return createTerminalExpression(node.value)
    case 'EbnfNonTerminal':
      return createNonterminalExpression(node.name)
    case 'EbnfSpecial':
      return createSpecialSequenceExpression(node.text)
    case 'EbnfGroup':
      // Parentheses only group. Their content is returned as it is, and leaves no box of its own.
      return childExpressions[0]!
    case 'EbnfOptional':
      return createOptionalExpression(childExpressions[0]!)
    case 'EbnfRepetition':
      // Braces mean the same as a "*" after their content: both repeat it from 0 times.
      return createRepetitionExpression(childExpressions[0]!, 0)
  }
}

/** Applies postfixes such as "?" to the first child. All other children are excluded from it, like "b" in "a - b". */
function applyPostfixes(
  postfixes: readonly EbnfPostfix[],
  childExpressions: readonly RailroadExpression[],
): RailroadExpression {
  // Each postfix wraps the result so far. "a+?" becomes a repetition from 1 inside an optional,
  // and "a - b" becomes a sequence of "a", the special text "except" and "b".
  let result = childExpressions[0]!
  // Raised before it is used, so the first exception reads child 1. Child 0 is the base, and the
  // other postfixes have no child.
  let exceptionCount = 0
  for (const { $type } of postfixes) {
    if ($type === 'EbnfOptionalPostfix') result = createOptionalExpression(result)
    else if ($type === 'EbnfZeroOrMorePostfix') result = createRepetitionExpression(result, 0)
    else if ($type === 'EbnfOneOrMorePostfix') result = createRepetitionExpression(result, 1)
    else
      result = createSequenceExpression([
        result,
        createSpecialSequenceExpression('except'),
        childExpressions[++exceptionCount]!,
      ])
  }
  return result
}

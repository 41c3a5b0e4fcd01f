// Grammars in EBNF, with the signs of its standard and those of regular expressions.
import type { TokenDef, TokenMatcher } from '../../reading/tokenize.ts'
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

interface EbnfChoice {
  $type: 'EbnfChoice'
  alternatives: EbnfSequence[]
}

interface EbnfSequence {
  $type: 'EbnfSequence'
  elements: EbnfTerm[]
}

interface EbnfTerm {
  $type: 'EbnfTerm'
  base: EbnfPrimary
  postfixes: EbnfPostfix[]
}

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

const ID = nameToken('EBNF_ID')
const STRING = stringToken('EBNF_STRING')
const ISO_COMMENT = blockComment('EBNF_ISO_COMMENT', '(*', '*)')
const SPECIAL: TokenDef = {
  name: 'EBNF_SPECIAL_SEQUENCE',
  scanner: () => (text, position, previous) =>
    isPostfix(text, position, previous) ? -1 : scanEbnfSpecialSequence(text, position),
  first: '?',
}
const YAML = HIDDEN[0]!

export const EBNF_TOKENS: readonly TokenDef[] = [
  headerToken('railroad-ebnf-beta', ID),
  ...['::=', '=', ';', '|', ','].map(sign => literal(sign)),
  literal('(', [ISO_COMMENT]),
  ...[')', '[', ']', '{', '}'].map(sign => literal(sign)),
  literal('?', [SPECIAL]),
  ...['*', '+'].map(sign => literal(sign)),
  literal('-', [YAML]),
  ...ownTextTokens(),
  ID,
  STRING,
  SPECIAL,
  ...HIDDEN,
  blockComment('EBNF_BLOCK_COMMENT', '/*', '*/'),
  ISO_COMMENT,
]

const kindOf = kindsOf(EBNF_TOKENS)

/** What a postfix may touch, by the last character of each. */
const PRIMARY_ENDS = new Map([
  [kindOf('EBNF_ID'), /[\w-]/],
  [kindOf('EBNF_STRING'), /["']/],
  [kindOf(')'), /\)/],
  [kindOf(']'), /\]/],
  [kindOf('}'), /\}/],
])

/** In "a? b?" the signs belong to the names that they touch, and don't enclose a text. */
const isPostfix: (...place: Parameters<TokenMatcher>) => boolean = (text, position, previous) =>
  PRIMARY_ENDS.get(previous)?.test(text[position - 1]!) ?? false

/** The end of a text between question marks that says something, -1 when there is none. */
export function scanEbnfSpecialSequence(text: string, position: number): number {
  if (text[position] !== '?') return -1
  let at = position + 1
  while (at < text.length && text[at] !== '?' && text[at] !== ';') at++
  return text[at] === '?' && text.slice(position + 1, at).trim() !== '' ? at + 1 : -1
}

const POSTFIXES: ReadonlyMap<number, EbnfPostfix> = new Map<number, EbnfPostfix>([
  [kindOf('?'), { $type: 'EbnfOptionalPostfix', operator: '?' }],
  [kindOf('*'), { $type: 'EbnfZeroOrMorePostfix', operator: '*' }],
  [kindOf('+'), { $type: 'EbnfOneOrMorePostfix', operator: '+' }],
])

const bracket = (closer: string, $type: 'EbnfGroup' | 'EbnfOptional' | 'EbnfRepetition') => ({
  closer: kindOf(closer),
  group: (element: EbnfChoice): EbnfPrimary => ({ $type, element }),
})

const GRAMMAR: GroupGrammar<EbnfTerm, EbnfChoice, EbnfPrimary> = {
  name: kindOf('EBNF_ID'),
  defines: [kindOf('::='), kindOf('=')],
  end: kindOf(';'),
  separator: kindOf('|'),
  prefixes: new Set([',', '-'].map(kindOf)),
  prefixesJoin: true,
  brackets: new Map([
    [kindOf('('), bracket(')', 'EbnfGroup')],
    [kindOf('['), bracket(']', 'EbnfOptional')],
    [kindOf('{'), bracket('}', 'EbnfRepetition')],
  ]),
  leaves: new Map<number, (text: string) => EbnfPrimary>([
    [kindOf('EBNF_STRING'), text => ({ $type: 'EbnfTerminal', value: railroadStringText(text) })],
    [kindOf('EBNF_ID'), name => ({ $type: 'EbnfNonTerminal', name })],
    [kindOf('EBNF_SPECIAL_SEQUENCE'), text => ({ $type: 'EbnfSpecial', text: text.slice(1, -1).trim() })],
  ]),
  expected: 'a terminal, a name, or an opening bracket',
  choice: sequences => ({
    $type: 'EbnfChoice',
    alternatives: sequences.map(elements => ({ $type: 'EbnfSequence', elements })),
  }),
  addElement(elements, primary, prefix, parser) {
    if (prefix === '-') elements.at(-1)!.postfixes.push({ $type: 'EbnfExceptionPostfix', except: primary })
    else elements.push({ $type: 'EbnfTerm', base: primary, postfixes: [] })
    const { postfixes } = elements.at(-1)!
    for (let postfix = POSTFIXES.get(parser.kind); postfix; postfix = POSTFIXES.get(parser.kind)) {
      postfixes.push(postfix)
      parser.take()
    }
  },
}

export const parseEbnfRule = (parser: TokenParser) => parseRule(parser, GRAMMAR)

export function ebnfToExpression(node: EbnfNode, parts: readonly RailroadExpression[]): RailroadExpression {
  switch (node.$type) {
    case 'EbnfChoice':
      return choice(parts)
    case 'EbnfSequence':
      return sequence(parts)
    case 'EbnfTerm':
      return withPostfixes(node.postfixes, parts)
    case 'EbnfTerminal':
      return terminal(node.value)
    case 'EbnfNonTerminal':
      return nonterminal(node.name)
    case 'EbnfSpecial':
      return special(node.text)
    case 'EbnfGroup':
      return parts[0]!
    case 'EbnfOptional':
      return optional(parts[0]!)
    case 'EbnfRepetition':
      return repetition(parts[0]!, 0)
  }
}

/** `parts` are the term's base and then what its exceptions leave out. */
function withPostfixes(
  postfixes: readonly EbnfPostfix[],
  parts: readonly RailroadExpression[],
): RailroadExpression {
  let result = parts[0]!
  let exceptions = 0
  for (const { $type } of postfixes) {
    if ($type === 'EbnfOptionalPostfix') result = optional(result)
    else if ($type === 'EbnfZeroOrMorePostfix') result = repetition(result, 0)
    else if ($type === 'EbnfOneOrMorePostfix') result = repetition(result, 1)
    else result = sequence([result, terminal('-'), parts[++exceptions]!])
  }
  return result
}

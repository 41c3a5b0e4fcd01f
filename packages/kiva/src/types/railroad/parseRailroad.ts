// Parses the text of a grammar. The header tells which notation the rules use.
import { KivaError } from '../../contract/diagramError.ts'
import { cleanDiagramTexts, type DiagramTexts } from '../../reading/diagramTexts.ts'
import { accDescrText, accTitleText, titleText } from '../../reading/sharedTokenDefinitions.ts'
import { type TokenDef, tokenize } from '../../reading/tokenize.ts'
import { TokenParser } from '../../reading/tokenParser.ts'
import { ABNF_TOKENS, abnfToExpression, parseAbnfRule } from './abnf.ts'
import { parseRailroadDslRule, RAILROAD_DSL_TOKENS, railroadDslToExpression } from './dsl.ts'
import { EBNF_TOKENS, ebnfToExpression, parseEbnfRule } from './ebnf.ts'
import { PEG_TOKENS, parsePegRule, pegToExpression } from './peg.ts'
import type { RailroadExpression, RailroadModel, RailroadNotation, RailroadRule } from './railroadModel.ts'
import { railroadStringText } from './railroadTokens.ts'
import { expressionChildren, walkExpressionTree } from './walkExpressionTree.ts'

/**
 * The optional group captures the notation together with its trailing hyphen, so
 * "railroad-ebnf-beta" yields "ebnf-", and "railroad-beta" yields nothing.
 */
const HEADER = /^\s*railroad-(ebnf-|abnf-|peg-)?beta/i

export function parseRailroad(text: string, frontMatterTitle?: string): RailroadModel {
  const header = HEADER.exec(text)
  if (!header) throw new KivaError('No railroad diagram keyword found.', 'syntax', { type: 'railroad' })
  // Cuts off the captured hyphen and lowers the case, because the pattern ignores case: "EBNF-"
  // becomes "ebnf". Without a captured group the result is "railroad". The cast holds only as long
  // as the pattern and `RailroadNotation` list the same names.
  const notation = (header[1]?.slice(0, -1).toLowerCase() ?? 'railroad') as RailroadNotation
  const { texts, rules } = parseRailroadNotation(text, notation)
  return {
    type: 'railroad',
    notation,
    rules,
    byName: new Map(rules.map(rule => [rule.name, rule])),
    ...cleanDiagramTexts(texts, frontMatterTitle),
  }
}

interface ParsedGrammar {
  texts: DiagramTexts
  rules: RailroadRule[]
}

function parseRailroadNotation(text: string, notation: RailroadNotation): ParsedGrammar {
  if (notation === 'ebnf')
    return parseRailroadRules(text, EBNF_TOKENS, railroadStringText, parseEbnfRule, ebnfToExpression)
  // ABNF strings lose just their first and last character here, whereas the other notations go
  // through `railroadStringText`.
  if (notation === 'abnf')
    return parseRailroadRules(text, ABNF_TOKENS, token => token.slice(1, -1), parseAbnfRule, abnfToExpression)
  if (notation === 'peg')
    return parseRailroadRules(text, PEG_TOKENS, railroadStringText, parsePegRule, pegToExpression)
  return parseRailroadRules(
    text,
    RAILROAD_DSL_TOKENS,
    railroadStringText,
    parseRailroadDslRule,
    railroadDslToExpression,
  )
}

/**
 * Parses what all notations have in common: the header, then title and accessibility texts, then rules until the end of
 * the text.
 */
function parseRailroadRules<Node extends object>(
  text: string,
  tokens: readonly TokenDef[],
  unquote: (token: string) => string,
  parseRule: (parser: TokenParser) => { name: string; definition: Node },
  toExpression: (node: Node, childExpressions: readonly RailroadExpression[]) => RailroadExpression,
): ParsedGrammar {
  // The tokenizer and the parser need the same table, because the kind of a token is its position
  // in that table.
  const parser = new TokenParser(tokenize(text, tokens, 'railroad'), tokens, 'railroad')
  // The header is the first entry of each token table.
  parser.expect(0)
  const texts = readTitleAndDescription(parser, unquote)
  const rules: RailroadRule[] = []
  // Kind -1 marks the end of the text. `parseRule` has to consume at least one token per call, or
  // this loop wouldn't end. A text without rules gives an empty list.
  while (parser.kind !== -1) {
    const { name, definition } = parseRule(parser)
    // The notation's own syntax tree is converted right after each rule is parsed, so nothing
    // beyond this function depends on the notation. `toExpression` receives the children of a node
    // already converted.
    rules.push({ name, definition: walkExpressionTree(definition, expressionChildren, toExpression) })
  }
  return { texts, rules }
}

function readTitleAndDescription(parser: TokenParser, unquote: (token: string) => string): DiagramTexts {
  // Kinds are looked up by name because their positions differ between the token tables.
  const [titleKind, accTitleKind, accDescrKind] = ['TITLE', 'ACC_TITLE', 'ACC_DESCR'].map(name =>
    parser.kindOf(name),
  )
  const texts: DiagramTexts = {}
  // The three texts may come in any order. If one is repeated, the last wins. The first token of
  // another kind ends the loop and is left for the rule parser.
  for (;;) {
    if (parser.kind === titleKind) {
      const rawTitle = titleText(parser.take())
      // Unquotes only if the same quote character stands at both ends; the `s` flag lets the title
      // span lines. Without this test, the ABNF `unquote` would cut real letters off a bare title:
      // "Foo" would become "o".
      texts.title = /^(["']).*\1$/s.test(rawTitle) ? unquote(rawTitle) : rawTitle
    } else if (parser.kind === accTitleKind) texts.accTitle = accTitleText(parser.take())
    else if (parser.kind === accDescrKind) texts.accDescr = accDescrText(parser.take())
    else return texts
  }
}

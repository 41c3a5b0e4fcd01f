// Parses rules that consist of alternatives, sequences and groups. ABNF, EBNF and PEG share this parser, and describe
// their symbols with a `GrammarNotationSyntax`.
import type { TokenParser } from '../../reading/tokenParser.ts'

interface BracketSyntax<Choice, Primary> {
  closer: number
  group(choice: Choice): Primary
}

export interface GrammarNotationSyntax<Element, Choice, Primary> {
  /** Token for the name of a rule. */
  nameKind: number
  /** Tokens that can stand between the name of a rule and its definition. Error messages only mention the first one. */
  definitionKinds: readonly [number, ...number[]]
  /** Token that ends a rule. */
  endKind: number
  /** Token between two alternatives. */
  separatorKind: number
  /** Tokens that can stand before an element. A prefix before a group applies to the complete group. */
  prefixKinds: ReadonlySet<number>
  /** Set if prefixes can only stand between two elements, not before the first one. */
  needsPrimaryBeforePrefix?: true
  /** Groups, by the token that opens them. */
  brackets: ReadonlyMap<number, BracketSyntax<Choice, Primary>>
  /** Functions that create an element from the text of a single token, by the kind of that token. */
  leafFactories: ReadonlyMap<number, (text: string) => Primary>
  /** What an error message says if an element is missing, as in "Expecting a name but found …". */
  expectedPrimary: string
  createChoice(sequences: readonly Element[][]): Choice
  /** Adds an element to the list. Also reads the postfixes that follow the element. */
  addElement(elements: Element[], primary: Primary, prefix: string | undefined, parser: TokenParser): void
}

interface OpenGroup<Element, Choice, Primary> {
  sequences: Element[][]
  /** Undefined for the rule itself. */
  bracket?: BracketSyntax<Choice, Primary>
  prefix?: string | undefined
}

export function parseRule<Element, Choice, Primary>(
  parser: TokenParser,
  syntax: GrammarNotationSyntax<Element, Choice, Primary>,
): { name: string; definition: Choice } {
  const name = parser.expect(syntax.nameKind)
  const [mainKind, ...otherKinds] = syntax.definitionKinds
  if (!otherKinds.some(otherKind => parser.accept(otherKind))) parser.expect(mainKind)
  const definition = parseChoice(parser, syntax)
  parser.expect(syntax.endKind)
  return { name, definition }
}

/**
 * Parses an expression up to the first token that can't continue it. Uses a stack instead of recursion, because groups
 * can be nested thousands of levels deep.
 */
function parseChoice<Element, Choice, Primary>(
  parser: TokenParser,
  syntax: GrammarNotationSyntax<Element, Choice, Primary>,
): Choice {
  const outerGroups: OpenGroup<Element, Choice, Primary>[] = []
  let group: OpenGroup<Element, Choice, Primary> = { sequences: [[]] }
  const addPrimary = (primary: Primary, prefix: string | undefined) =>
    syntax.addElement(group.sequences.at(-1)!, primary, prefix, parser)
  const { separatorKind, prefixKinds, brackets, leafFactories } = syntax
  for (;;) {
    const canHavePrefix = !syntax.needsPrimaryBeforePrefix || group.sequences.at(-1)!.length > 0
    const prefix = canHavePrefix && prefixKinds.has(parser.kind) ? parser.take() : undefined
    const bracket = brackets.get(parser.kind)
    if (bracket) {
      parser.take()
      outerGroups.push(group)
      group = { sequences: [[]], bracket, prefix }
      continue
    }
    const createLeaf = leafFactories.get(parser.kind) ?? parser.fail(syntax.expectedPrimary)
    addPrimary(createLeaf(parser.take()), prefix)
    while (group.bracket && parser.accept(group.bracket.closer)) {
      const closedGroup = group
      group = outerGroups.pop()!
      addPrimary(closedGroup.bracket!.group(syntax.createChoice(closedGroup.sequences)), closedGroup.prefix)
    }
    const { kind } = parser
    if (parser.accept(separatorKind)) group.sequences.push([])
    else if (!prefixKinds.has(kind) && !brackets.has(kind) && !leafFactories.has(kind)) {
      if (group.bracket) parser.expect(group.bracket.closer)
      return syntax.createChoice(group.sequences)
    }
  }
}

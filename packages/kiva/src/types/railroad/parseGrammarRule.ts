// Parses rules that consist of alternatives, sequences and groups. ABNF, EBNF and PEG share this parser, and describe
// their symbols with a `GrammarRuleParserConfig`.
import type { TokenParser } from '../../reading/tokenParser.ts'

interface BracketSyntax<ChoiceNode, PrimaryNode> {
  closer: number
  group(choice: ChoiceNode): PrimaryNode
}

export interface GrammarRuleParserConfig<ElementNode, ChoiceNode, PrimaryNode> {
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
  brackets: ReadonlyMap<number, BracketSyntax<ChoiceNode, PrimaryNode>>
  /** Functions that create an element from the text of a single token, by the kind of that token. */
  leafFactories: ReadonlyMap<number, (text: string) => PrimaryNode>
  /** What an error message says if an element is missing, as in "Expecting a name but found …". */
  expectedPrimary: string
  createChoice(sequences: readonly ElementNode[][]): ChoiceNode
  /** Adds an element to the list. Also reads the postfixes that follow the element. */
  addElement(
    elements: ElementNode[],
    primary: PrimaryNode,
    prefix: string | undefined,
    parser: TokenParser,
  ): void
}

interface OpenGroup<ElementNode, ChoiceNode, PrimaryNode> {
  sequences: ElementNode[][]
  /** Undefined for the rule itself. */
  bracket?: BracketSyntax<ChoiceNode, PrimaryNode>
  prefix?: string | undefined
}

export function parseGrammarRule<ElementNode, ChoiceNode, PrimaryNode>(
  parser: TokenParser,
  config: GrammarRuleParserConfig<ElementNode, ChoiceNode, PrimaryNode>,
): { name: string; definition: ChoiceNode } {
  const name = parser.expect(config.nameKind)
  const [mainKind, ...otherKinds] = config.definitionKinds
  if (!otherKinds.some(otherKind => parser.accept(otherKind))) parser.expect(mainKind)
  const definition = parseChoice(parser, config)
  parser.expect(config.endKind)
  return { name, definition }
}

/**
 * Parses an expression up to the first token that can't continue it. Uses a stack instead of recursion, because groups
 * can be nested thousands of levels deep.
 */
function parseChoice<ElementNode, ChoiceNode, PrimaryNode>(
  parser: TokenParser,
  config: GrammarRuleParserConfig<ElementNode, ChoiceNode, PrimaryNode>,
): ChoiceNode {
  const outerGroups: OpenGroup<ElementNode, ChoiceNode, PrimaryNode>[] = []
  let group: OpenGroup<ElementNode, ChoiceNode, PrimaryNode> = { sequences: [[]] }
  const addPrimary = (primary: PrimaryNode, prefix: string | undefined) =>
    config.addElement(group.sequences.at(-1)!, primary, prefix, parser)
  const { separatorKind, prefixKinds, brackets, leafFactories } = config
  for (;;) {
    const canHavePrefix = !config.needsPrimaryBeforePrefix || group.sequences.at(-1)!.length > 0
    const prefix = canHavePrefix && prefixKinds.has(parser.kind) ? parser.take() : undefined
    const bracket = brackets.get(parser.kind)
    if (bracket) {
      parser.take()
      outerGroups.push(group)
      group = { sequences: [[]], bracket, prefix }
      continue
    }
    const createLeaf = leafFactories.get(parser.kind) ?? parser.fail(config.expectedPrimary)
    addPrimary(createLeaf(parser.take()), prefix)
    while (group.bracket && parser.accept(group.bracket.closer)) {
      const closedGroup = group
      group = outerGroups.pop()!
      addPrimary(closedGroup.bracket!.group(config.createChoice(closedGroup.sequences)), closedGroup.prefix)
    }
    const { kind } = parser
    if (parser.accept(separatorKind)) group.sequences.push([])
    else if (!prefixKinds.has(kind) && !brackets.has(kind) && !leafFactories.has(kind)) {
      if (group.bracket) parser.expect(group.bracket.closer)
      return config.createChoice(group.sequences)
    }
  }
}

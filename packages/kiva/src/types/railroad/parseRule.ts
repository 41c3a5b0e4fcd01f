// Rules with alternatives, sequences and groups, as three notations have them in signs of their own.
import type { TokenParser } from '../../reading/tokenParser.ts'

interface BracketSyntax<Choice, Primary> {
  closer: number
  group(choice: Choice): Primary
}

export interface GrammarNotationSyntax<Element, Choice, Primary> {
  /** What a rule begins with. */
  nameKind: number
  /** Any of them stands between a rule's name and what it says. Errors ask for the first. */
  definitionKinds: readonly [number, ...number[]]
  /** What a rule ends with. */
  endKind: number
  /** Between alternatives. */
  separatorKind: number
  /** What may stand before a primary, and holds for all of a group. */
  prefixKinds: ReadonlySet<number>
  /** Prefixes stand between two primaries, never before the first. */
  needsPrimaryBeforePrefix?: true
  /** By the token that opens them. */
  brackets: ReadonlyMap<number, BracketSyntax<Choice, Primary>>
  /** Primaries of one token, made from its text. */
  leafFactories: ReadonlyMap<number, (text: string) => Primary>
  /** What errors say where no primary begins. */
  expectedPrimary: string
  createChoice(sequences: readonly Element[][]): Choice
  /** Takes what follows the primary, too. */
  addElement(elements: Element[], primary: Primary, prefix: string | undefined, parser: TokenParser): void
}

interface OpenGroup<Element, Choice, Primary> {
  sequences: Element[][]
  /** Absent for the rule itself. */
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

/** Reads up to the first token that belongs to nothing. Groups that are open wait on a stack. */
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

// Rules with alternatives, sequences and groups, as three notations have them in signs of their own.
import type { TokenParser } from '../../reading/tokenParser.ts'

interface Bracket<Choice, Primary> {
  closer: number
  group(choice: Choice): Primary
}

export interface GroupGrammar<Element, Choice, Primary> {
  /** What a rule begins with. */
  name: number
  /** Any of them stands between a rule's name and what it says. Errors ask for the first. */
  defines: readonly [number, ...number[]]
  /** What a rule ends with. */
  end: number
  /** Between alternatives. */
  separator: number
  /** What may stand before a primary, and holds for all of a group. */
  prefixes: ReadonlySet<number>
  /** Prefixes stand between two primaries, never before the first. */
  prefixesJoin?: true
  /** By the token that opens them. */
  brackets: ReadonlyMap<number, Bracket<Choice, Primary>>
  /** Primaries of one token, made from its text. */
  leaves: ReadonlyMap<number, (text: string) => Primary>
  /** What errors say where no primary begins. */
  expected: string
  choice(sequences: readonly Element[][]): Choice
  /** Takes what follows the primary, too. */
  addElement(elements: Element[], primary: Primary, prefix: string | undefined, parser: TokenParser): void
}

interface Frame<Element, Choice, Primary> {
  sequences: Element[][]
  /** Absent for the rule itself. */
  bracket?: Bracket<Choice, Primary>
  prefix?: string | undefined
}

export function parseRule<Element, Choice, Primary>(
  parser: TokenParser,
  grammar: GroupGrammar<Element, Choice, Primary>,
): { name: string; definition: Choice } {
  const name = parser.expect(grammar.name)
  const [usual, ...others] = grammar.defines
  if (!others.some(sign => parser.accept(sign))) parser.expect(usual)
  const definition = parseChoice(parser, grammar)
  parser.expect(grammar.end)
  return { name, definition }
}

/** Reads up to the first token that belongs to nothing. Groups that are open wait on a stack. */
function parseChoice<Element, Choice, Primary>(
  parser: TokenParser,
  grammar: GroupGrammar<Element, Choice, Primary>,
): Choice {
  const waiting: Frame<Element, Choice, Primary>[] = []
  let frame: Frame<Element, Choice, Primary> = { sequences: [[]] }
  const add = (primary: Primary, prefix: string | undefined) =>
    grammar.addElement(frame.sequences.at(-1)!, primary, prefix, parser)
  const { separator, prefixes, brackets, leaves } = grammar
  for (;;) {
    const mayHavePrefix = !grammar.prefixesJoin || frame.sequences.at(-1)!.length > 0
    const prefix = mayHavePrefix && prefixes.has(parser.kind) ? parser.take() : undefined
    const bracket = brackets.get(parser.kind)
    if (bracket) {
      parser.take()
      waiting.push(frame)
      frame = { sequences: [[]], bracket, prefix }
      continue
    }
    const leaf = leaves.get(parser.kind) ?? parser.fail(grammar.expected)
    add(leaf(parser.take()), prefix)
    while (frame.bracket && parser.accept(frame.bracket.closer)) {
      const closed = frame
      frame = waiting.pop()!
      add(closed.bracket!.group(grammar.choice(closed.sequences)), closed.prefix)
    }
    const { kind } = parser
    if (parser.accept(separator)) frame.sequences.push([])
    else if (!prefixes.has(kind) && !brackets.has(kind) && !leaves.has(kind)) {
      if (frame.bracket) parser.expect(frame.bracket.closer)
      return grammar.choice(frame.sequences)
    }
  }
}

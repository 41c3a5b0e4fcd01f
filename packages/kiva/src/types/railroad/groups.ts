// Alternatives, sequences and groups, as three notations have them in signs of their own.
import type { TokenParser } from '../../reading/tokenParser.ts'

interface Bracket<Choice, Primary> {
  closer: number
  group(choice: Choice): Primary
}

export interface GroupGrammar<Element, Choice, Primary> {
  /** Between alternatives. */
  separator: number
  /** By the token that opens them. */
  brackets: ReadonlyMap<number, Bracket<Choice, Primary>>
  /** With what a sequence goes on. */
  continuations: ReadonlySet<number>
  choice(sequences: readonly Element[][]): Choice
  /** Takes what stands before a primary and holds for all of it. */
  readPrefix(parser: TokenParser, isFirst: boolean): string | undefined
  /** Takes a primary that is no group, or fails. */
  readLeaf(parser: TokenParser): Primary
  /** Takes what follows the primary, too. */
  addElement(elements: Element[], primary: Primary, prefix: string | undefined, parser: TokenParser): void
}

interface Frame<Element, Choice, Primary> {
  sequences: Element[][]
  /** Absent for the rule itself. */
  bracket?: Bracket<Choice, Primary>
  prefix?: string | undefined
}

/** Reads up to the first token that belongs to nothing. Groups that are open wait on a stack. */
export function parseChoice<Element, Choice, Primary>(
  parser: TokenParser,
  grammar: GroupGrammar<Element, Choice, Primary>,
): Choice {
  const waiting: Frame<Element, Choice, Primary>[] = []
  let frame: Frame<Element, Choice, Primary> = { sequences: [[]] }
  const add = (primary: Primary, prefix: string | undefined) =>
    grammar.addElement(frame.sequences.at(-1)!, primary, prefix, parser)
  for (;;) {
    const prefix = grammar.readPrefix(parser, frame.sequences.at(-1)!.length === 0)
    const bracket = grammar.brackets.get(parser.kind)
    if (bracket) {
      parser.take()
      waiting.push(frame)
      frame = { sequences: [[]], bracket, prefix }
      continue
    }
    add(grammar.readLeaf(parser), prefix)
    while (frame.bracket && parser.accept(frame.bracket.closer)) {
      const closed = frame
      frame = waiting.pop()!
      add(closed.bracket!.group(grammar.choice(closed.sequences)), closed.prefix)
    }
    if (parser.accept(grammar.separator)) frame.sequences.push([])
    else if (!grammar.continuations.has(parser.kind)) {
      if (frame.bracket) parser.expect(frame.bracket.closer)
      return grammar.choice(frame.sequences)
    }
  }
}

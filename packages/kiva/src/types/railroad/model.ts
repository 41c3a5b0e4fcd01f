// A grammar, whichever notation it was written in.
import type { DiagramTexts } from '../../reading/diagramTexts.ts'

/**
 * The `type` field tells the variants apart. Composite variants hold further expressions, so a
 * definition is a tree whose leaves are terminals, nonterminals and specials.
 */
export type RailroadExpression =
  | { type: 'terminal'; value: string }
  | { type: 'nonterminal'; name: string }
  | { type: 'special'; text: string }
  | { type: 'sequence'; elements: readonly RailroadExpression[] }
  | { type: 'choice'; alternatives: readonly RailroadExpression[] }
  | { type: 'optional'; element: RailroadExpression }
  /** `max` is infinite where nothing bounds it. */
  | { type: 'repetition'; element: RailroadExpression; min: number; max: number }

export interface RailroadRule {
  name: string
  definition: RailroadExpression
}

export type RailroadNotation = 'railroad' | 'ebnf' | 'abnf' | 'peg'

export interface RailroadModel extends DiagramTexts {
  type: 'railroad'
  notation: RailroadNotation
  /** As written, with those that share a name. */
  rules: readonly RailroadRule[]
  /** The last rule of each name. */
  byName: ReadonlyMap<string, RailroadRule>
}

export const createTerminalExpression = (value: string): RailroadExpression => ({ type: 'terminal', value })
export const createNonterminalExpression = (name: string): RailroadExpression => ({
  type: 'nonterminal',
  name,
})
export const createSpecialExpression = (text: string): RailroadExpression => ({ type: 'special', text })
export const createOptionalExpression = (element: RailroadExpression): RailroadExpression => ({
  type: 'optional',
  element,
})

/**
 * Leaving out `max` gives a repetition without an upper bound: `min` 0 then means any number of
 * times, and `min` 1 at least once. The bounds are stored as given, without checking that `min` is
 * at most `max`.
 */
export function repetitionExpression(
  element: RailroadExpression,
  min: number,
  max = Infinity,
): RailroadExpression {
  return { type: 'repetition', element, min, max }
}

/** One element alone is itself. */
export function createSequenceExpression(elements: readonly RailroadExpression[]): RailroadExpression {
  // Only a length of exactly one is unwrapped: `[a]` gives `a` itself, `[a, b]` a sequence node,
  // and an empty list a sequence without elements.
  return elements.length === 1 ? elements[0]! : { type: 'sequence', elements }
}

/**
 * Alternatives keep their order. Unwrapping a single one spares callers a special case for rules
 * without a separator.
 */
export function createChoiceExpression(alternatives: readonly RailroadExpression[]): RailroadExpression {
  return alternatives.length === 1 ? alternatives[0]! : { type: 'choice', alternatives }
}

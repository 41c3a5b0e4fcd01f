// The model of a grammar. It is the same for all notations.
import type { DiagramTexts } from '../../reading/diagramTexts.ts'

export type RailroadExpression =
  | { type: 'terminal'; value: string }
  | { type: 'nonterminal'; name: string }
  | { type: 'special'; text: string }
  | { type: 'sequence'; elements: readonly RailroadExpression[] }
  | { type: 'choice'; alternatives: readonly RailroadExpression[] }
  | { type: 'optional'; element: RailroadExpression }
  /** `max` is infinite if there is no upper limit. */
  | { type: 'repetition'; element: RailroadExpression; min: number; max: number }

export interface RailroadRule {
  name: string
  definition: RailroadExpression
}

/** "railroad" is the notation with nested calls, such as `sequence(terminal("a"), optional(nonterminal("b")))`. */
export type RailroadNotation = 'railroad' | 'ebnf' | 'abnf' | 'peg'

export interface RailroadModel extends DiagramTexts {
  type: 'railroad'
  notation: RailroadNotation
  /** All rules in the order of the text, even if several have the same name. */
  rules: readonly RailroadRule[]
  /** Rules by name. If several rules have the same name, this is the last one. */
  byName: ReadonlyMap<string, RailroadRule>
}

export const createTerminalExpression = (value: string): RailroadExpression => ({ type: 'terminal', value })
export const createNonterminalExpression = (name: string): RailroadExpression => ({
  type: 'nonterminal',
  name,
})
export const createSpecialSequenceExpression = (text: string): RailroadExpression => ({
  type: 'special',
  text,
})
export const createOptionalExpression = (element: RailroadExpression): RailroadExpression => ({
  type: 'optional',
  element,
})

export function createRepetitionExpression(
  element: RailroadExpression,
  min: number,
  max = Infinity,
): RailroadExpression {
  return { type: 'repetition', element, min, max }
}

/** Creates a sequence. A single element is returned unchanged. */
export function createSequenceExpression(elements: readonly RailroadExpression[]): RailroadExpression {
  return elements.length === 1 ? elements[0]! : { type: 'sequence', elements }
}

export function createChoiceExpression(alternatives: readonly RailroadExpression[]): RailroadExpression {
  return alternatives.length === 1 ? alternatives[0]! : { type: 'choice', alternatives }
}

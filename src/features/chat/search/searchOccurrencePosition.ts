// Finds the position of a search match within a rendered message. A long reply can be several screens high, so it isn't
// enough to scroll to the message.
import { normalizeForSearch } from '@/i18n/normalizeForSearch'
import { findAllIndexes, type InChatMatch } from './chatTextSearch'

/** The properties of a rendered element that are used here. They exist both in browsers and in React Native. */
export interface RenderedTextNode {
  readonly textContent: string | null
  readonly childNodes: ArrayLike<RenderedTextNode>
  /** Text nodes don't have this method. */
  getBoundingClientRect?(): NodeBounds
}

interface NodeBounds {
  top: number
  left: number
  width: number
  height: number
}

/** One of the `count` occurrences of `needle` in a message. `index` is zero-based. */
export interface SearchOccurrence {
  needle: string
  index: number
  count: number
}

export function matchToOccurrence(
  match: InChatMatch,
  matches: readonly InChatMatch[],
  query: string,
): SearchOccurrence {
  const inItem = matches.filter(({ turnId, itemId }) => turnId === match.turnId && itemId === match.itemId)
  return { needle: query, index: inItem.indexOf(match), count: inItem.length }
}

/**
 * Position of an occurrence: the smallest element that contains it, and the number of characters before it in that
 * element, not counting whitespace.
 */
interface OccurrencePosition {
  element: RenderedTextNode
  charactersBefore: number
}

/** Returns null if the text isn't rendered. */
export function findOccurrencePosition(
  message: RenderedTextNode,
  { needle, index, count }: SearchOccurrence,
) {
  const searchedText = normalizeWithoutWhitespace(needle)
  const indexes = searchedText === '' ? [] : findAllIndexes(searchedText, normalizedTextOf(message))
  // Diagrams don't render all of their text, so some occurrences may be missing. In that case, choose one at about the
  // same position in the message.
  const textIndex = indexes[Math.floor((index * indexes.length) / count)]
  return textIndex === undefined ? null : findPositionIn(message, textIndex)
}

function findPositionIn(node: RenderedTextNode, textIndex: number): OccurrencePosition {
  let charactersBefore = 0
  for (const child of Array.from(node.childNodes)) {
    const { length } = normalizedTextOf(child)
    if (textIndex < charactersBefore + length) {
      // Text nodes have no bounds of their own, so return the element that contains them.
      if (boundsOf(child).height === 0) break
      return findPositionIn(child, textIndex - charactersBefore)
    }
    charactersBefore += length
  }
  return { element: node, charactersBefore: textIndex }
}

/**
 * Estimates the vertical position of an occurrence. If half of the element's text comes before it, the result is the
 * middle of the element.
 */
export function estimateOccurrenceYInWindow({ element, charactersBefore }: OccurrencePosition): number {
  const { top, height } = boundsOf(element)
  return top + (height * charactersBefore) / Math.max(1, normalizedTextOf(element).length)
}

/**
 * Estimates the horizontal position of an occurrence from its column. Works only for text that doesn't wrap, because
 * its longest line is as wide as the element.
 */
export function estimateOccurrenceXInWindow({ element, charactersBefore }: OccurrencePosition): number {
  const { left, width } = boundsOf(element)
  const lines = (element.textContent ?? '').split('\n')
  const maxLineLength = lines.reduce((max, { length }) => Math.max(max, length), 1)
  let charactersInPreviousLines = 0
  for (const line of lines) {
    const letters = [...line.matchAll(/\S/g)]
    const letter = letters[charactersBefore - charactersInPreviousLines]
    if (letter) return left + (width * letter.index) / maxLineLength
    charactersInPreviousLines += letters.length
  }
  return left
}

const EMPTY_BOUNDS = { top: 0, left: 0, width: 0, height: 0 }
const boundsOf = (node: RenderedTextNode) => node.getBoundingClientRect?.() ?? EMPTY_BOUNDS

/** Also removes all whitespace, because the rendered text has none between two blocks. */
const normalizeWithoutWhitespace = (text: string) => normalizeForSearch(text.replace(/\s+/g, ''))
const normalizedTextOf = (node: RenderedTextNode) => normalizeWithoutWhitespace(node.textContent ?? '')

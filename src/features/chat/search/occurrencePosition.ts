// Finds where an occurrence stands in a message that is drawn: a long reply is several screens high.
import { normalizeForSearch } from '@/i18n/normalizeForSearch'
import { findAllIndexes, type InChatMatch } from './findInChatMatches'

/** What phones and browsers alike tell of what they draw. */
export interface RenderedTextNode {
  readonly textContent: string | null
  readonly childNodes: ArrayLike<RenderedTextNode>
  /** Plain words have none. */
  getBoundingClientRect?(): NodeBounds
}

interface NodeBounds {
  top: number
  left: number
  width: number
  height: number
}

/** One of the occurrences in a message. */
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

/** The smallest box around an occurrence, and how many letters of its text stand before it. */
interface OccurrencePosition {
  element: RenderedTextNode
  charactersBefore: number
}

/** Null where it isn't drawn as text. */
export function findOccurrencePosition(
  message: RenderedTextNode,
  { needle, index, count }: SearchOccurrence,
) {
  const searchedText = removeWhitespace(needle)
  const indexes = searchedText === '' ? [] : findAllIndexes(searchedText, textOf(message))
  // A diagram doesn't show all of its text: then the others are about as far apart as in the message.
  const textIndex = indexes[Math.floor((index * indexes.length) / count)]
  return textIndex === undefined ? null : findPositionIn(message, textIndex)
}

function findPositionIn(node: RenderedTextNode, textIndex: number): OccurrencePosition {
  let charactersBefore = 0
  for (const child of Array.from(node.childNodes)) {
    const { length } = textOf(child)
    if (textIndex < charactersBefore + length) {
      if (boundsOf(child).height === 0) break
      return findPositionIn(child, textIndex - charactersBefore)
    }
    charactersBefore += length
  }
  return { element: node, charactersBefore: textIndex }
}

/** On the display, as far into the box as its text says. */
export function estimateOccurrenceTop({ element, charactersBefore }: OccurrencePosition): number {
  const { top, height } = boundsOf(element)
  return top + (height * charactersBefore) / Math.max(1, textOf(element).length)
}

/** The same for lines that aren't wrapped: the longest one is as wide as the box. */
export function estimateOccurrenceLeft({ element, charactersBefore }: OccurrencePosition): number {
  const { left, width } = boundsOf(element)
  const lines = (element.textContent ?? '').split('\n')
  const longest = lines.reduce((most, { length }) => Math.max(most, length), 1)
  let passed = 0
  for (const line of lines) {
    const letters = [...line.matchAll(/\S/g)]
    const letter = letters[charactersBefore - passed]
    if (letter) return left + (width * letter.index) / longest
    passed += letters.length
  }
  return left
}

const EMPTY_BOUNDS = { top: 0, left: 0, width: 0, height: 0 }
const boundsOf = (node: RenderedTextNode) => node.getBoundingClientRect?.() ?? EMPTY_BOUNDS

/** Blocks follow each other without the blanks that a text has between them. */
const removeWhitespace = (text: string) => normalizeForSearch(text.replace(/\s+/g, ''))
const textOf = (node: RenderedTextNode) => removeWhitespace(node.textContent ?? '')

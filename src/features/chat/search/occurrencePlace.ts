// Finds where an occurrence stands in a message that is drawn: a long reply is several screens high.
import { asSearched } from '@/i18n/asSearched'
import { type InChatMatch, placesOf } from './findInChat'

/** What phones and browsers alike tell of what they draw. */
export interface DrawnNode {
  readonly textContent: string | null
  readonly childNodes: ArrayLike<DrawnNode>
  /** Plain words have none. */
  getBoundingClientRect?(): Box
}

interface Box {
  top: number
  left: number
  width: number
  height: number
}

/** One of the occurrences in a message. */
export interface Occurrence {
  needle: string
  index: number
  count: number
}

export function occurrenceOf(match: InChatMatch, matches: readonly InChatMatch[], query: string): Occurrence {
  const inItem = matches.filter(({ turnId, itemId }) => turnId === match.turnId && itemId === match.itemId)
  return { needle: query, index: inItem.indexOf(match), count: inItem.length }
}

/** The smallest box around an occurrence, and how many letters of its text stand before it. */
interface OccurrencePlace {
  box: DrawnNode
  before: number
}

/** Null where it isn't drawn as text. */
export function placeOfOccurrence(message: DrawnNode, { needle, index, count }: Occurrence) {
  const sought = withoutBlanks(needle)
  const places = sought === '' ? [] : placesOf(sought, textOf(message))
  // A diagram doesn't show all of its text: then the others are about as far apart as in the message.
  const place = places[Math.floor((index * places.length) / count)]
  return place === undefined ? null : placeIn(message, place)
}

function placeIn(node: DrawnNode, place: number): OccurrencePlace {
  let before = 0
  for (const child of Array.from(node.childNodes)) {
    const { length } = textOf(child)
    if (place < before + length) {
      if (boxOf(child).height === 0) break
      return placeIn(child, place - before)
    }
    before += length
  }
  return { box: node, before: place }
}

/** On the display, as far into the box as its text says. */
export function topOf({ box, before }: OccurrencePlace): number {
  const { top, height } = boxOf(box)
  return top + (height * before) / Math.max(1, textOf(box).length)
}

/** The same for lines that aren't wrapped: the longest one is as wide as the box. */
export function leftOf({ box, before }: OccurrencePlace): number {
  const { left, width } = boxOf(box)
  const lines = (box.textContent ?? '').split('\n')
  const longest = lines.reduce((most, { length }) => Math.max(most, length), 1)
  let passed = 0
  for (const line of lines) {
    const letters = [...line.matchAll(/\S/g)]
    const letter = letters[before - passed]
    if (letter) return left + (width * letter.index) / longest
    passed += letters.length
  }
  return left
}

const NO_BOX = { top: 0, left: 0, width: 0, height: 0 }
const boxOf = (node: DrawnNode) => node.getBoundingClientRect?.() ?? NO_BOX

/** Blocks follow each other without the blanks that a text has between them. */
const withoutBlanks = (text: string) => asSearched(text.replace(/\s+/g, ''))
const textOf = (node: DrawnNode) => withoutBlanks(node.textContent ?? '')

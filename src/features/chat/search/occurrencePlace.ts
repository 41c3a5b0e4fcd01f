// Finds where an occurrence stands in a message that is drawn: a long reply is several screens high.
import { type InChatMatch, placesOf } from './findInChat'

/** What phones and browsers alike tell of what they draw. */
export interface DrawnNode {
  readonly textContent: string | null
  readonly childNodes: ArrayLike<DrawnNode>
  /** Plain words have none. */
  getBoundingClientRect?(): { top: number; height: number }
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

/** Points from the top of the message; 0 where it isn't drawn as text. */
export function occurrenceTop(message: DrawnNode, { needle, index, count }: Occurrence): number {
  const sought = withoutBlanks(needle)
  const places = sought === '' ? [] : placesOf(sought, textOf(message))
  // A diagram doesn't show all of its text: then the others are about as far apart as in the message.
  const place = places[Math.floor((index * places.length) / count)]
  return place === undefined ? 0 : topOf(message, place) - boxOf(message).top
}

/** Down to the smallest box around the place, and as far into that as its text says. */
function topOf(node: DrawnNode, place: number): number {
  const { top, height } = boxOf(node)
  let before = 0
  for (const child of Array.from(node.childNodes)) {
    const { length } = textOf(child)
    if (place < before + length) {
      if (boxOf(child).height === 0) break
      return topOf(child, place - before)
    }
    before += length
  }
  return top + (height * place) / Math.max(1, textOf(node).length)
}

const NO_BOX = { top: 0, height: 0 }
const boxOf = (node: DrawnNode) => node.getBoundingClientRect?.() ?? NO_BOX

/** Blocks follow each other without the blanks that a text has between them. */
const withoutBlanks = (text: string) => text.replace(/\s+/g, '').toLowerCase()
const textOf = (node: DrawnNode) => withoutBlanks(node.textContent ?? '')

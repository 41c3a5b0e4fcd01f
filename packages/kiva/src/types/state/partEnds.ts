// Parts the ends of transitions where the layout let them meet a state in one point.
import type { LayoutLink } from '../../layout/cluster/records.ts'
import { endsBySide, findWay, type LinkEnd, moveEnd } from '../../scene/ends.ts'
import { isBar, type StateItem, type StateKind } from './measureStates.ts'

const MOST_APART = 16
const MARGIN = 14
const PARTED: ReadonlySet<StateKind> = new Set(['state', 'described', 'composite', 'choice', 'fork', 'join'])

/**
 * That happens beside notes, and in groups with a direction of their own. A transition that leaves where another one
 * enters would seem to have an arrowhead at both ends.
 */
export function partEnds(
  items: readonly StateItem[],
  transitions: readonly { link: LayoutLink; edge: { pattern?: string } }[],
): void {
  const links = transitions.filter(({ edge }) => !edge.pattern).map(({ link }) => link)
  for (const ends of endsBySide(items, links)) {
    const { node, side } = ends[0]!
    const { kind, box, w, h } = items[node]!
    if (!PARTED.has(kind) || !meetInOnePoint(ends)) continue
    // What only leaves a choice may leave it at its tip.
    if (kind === 'choice' && ends.every(({ at }) => (at === 0) === (ends[0]!.at === 0))) continue
    const isLevel = side % 2 === 0
    const [width, height] = box.isGroup ? [box.w, box.h] : [w, h]
    const length = (isLevel ? width : height) - MARGIN
    const gap = Math.min(MOST_APART, length / (ends.length - 1))
    const middle = isLevel ? box.x : box.y
    const sorted = ends.map(end => ({ end, from: findWay(end) })).sort((a, b) => a.from - b.from)
    // What runs straight from a bar to a state stays where it is.
    const straight = isBar(kind) ? sorted.findIndex(({ end, from }) => from === placeOf(end)) : -1
    const inMiddle = straight < 0 ? (ends.length - 1) / 2 : straight
    sorted.forEach(({ end }, index) => {
      moveEnd(end, middle + (index - inMiddle) * gap, items)
    })
  }
}

const placeOf = ({ link, at, side }: LinkEnd) => link.route[at + (side & 1)]!

function meetInOnePoint(ends: readonly LinkEnd[]): boolean {
  const places = ends.map(placeOf).sort((a, b) => a - b)
  return places.some((place, index) => index > 0 && place - places[index - 1]! < 0.5)
}

// Parts the ends of transitions where the layout let them meet a state in one point.
import type { LayoutLink } from '../../layout/cluster/records.ts'
import { clampToRange } from '../../reading/config.ts'
import { endsBySide, findWay, type LinkEnd, moveEnd, placeOf } from '../../scene/ends.ts'
import { isBar, type StateItem, type StateKind } from './measureStates.ts'

const MOST_APART = 16
const MARGIN = 14
const BAR_END = 6
/** Arrowheads so close to each other cover one another. */
const NEAR_ON_BAR = 8
const PARTED: ReadonlySet<StateKind> = new Set(['state', 'described', 'composite', 'choice'])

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
    const isLevel = side % 2 === 0
    const [width, height] = box.isGroup ? [box.w, box.h] : [w, h]
    const middle = isLevel ? box.x : box.y
    const long = isLevel ? width : height
    if (isBar(kind)) {
      if (isLevel === w > h) partOnBar(ends, middle, long / 2 - BAR_END, items)
      continue
    }
    if (!PARTED.has(kind) || !meetInOnePoint(ends)) continue
    // What only leaves a choice may leave it at its tip.
    if (kind === 'choice' && ends.every(({ at }) => (at === 0) === (ends[0]!.at === 0))) continue
    const gap = Math.min(MOST_APART, (long - MARGIN) / (ends.length - 1))
    const sorted = ends.map(end => ({ end, from: findWay(end) })).sort((a, b) => a.from - b.from)
    sorted.forEach(({ end }, index) => {
      moveEnd(end, middle + (index - (ends.length - 1) / 2) * gap, items)
    })
  }
}

/** Transitions meet the long sides of a bar where they come from, or as near to it as the others let them. */
function partOnBar(
  ends: readonly LinkEnd[],
  middle: number,
  room: number,
  items: readonly StateItem[],
): void {
  const sorted = ends.map(end => {
    const { link, at, side } = end
    const along = side & 1
    const from = findWay(end)
    const neighbour = link.route[at + (at === 0 ? 3 : -3) + along]!
    const own = clampToRange(neighbour, middle - room, middle + room)
    link.route[at + along] = own
    return { end, from, own }
  })
  if (!meetInOnePoint(ends, NEAR_ON_BAR)) return
  sorted.sort((a, b) => a.from - b.from)
  let length = 0
  const offsets = sorted.map(({ own }, index) => {
    if (index === 0) return 0
    const apart = own - sorted[index - 1]!.own
    length += apart < NEAR_ON_BAR ? MOST_APART : Math.min(apart, MOST_APART)
    return length
  })
  const scale = Math.min(1, (2 * room) / length)
  // Those that would stand too close, or in the wrong order, share the place between them.
  const runs: { start: number; weight: number; count: number }[] = []
  sorted.forEach(({ from, own }, index) => {
    // What runs straight to a state stays where it is.
    const weight = Math.abs(from - own) < 0.5 ? 1e6 : 1
    let run = { start: own - offsets[index]! * scale, weight, count: 1 }
    for (let before = runs.at(-1); before && before.start > run.start; before = runs.at(-1)) {
      runs.pop()
      const both = before.weight + run.weight
      const start = (before.start * before.weight + run.start * run.weight) / both
      run = { start, weight: both, count: before.count + run.count }
    }
    runs.push(run)
  })
  const starts = runs.flatMap(({ start, count }) => Array<number>(count).fill(start))
  sorted.forEach(({ end }, index) => {
    const start = clampToRange(starts[index]!, middle - room, middle + room - length * scale)
    moveEnd(end, start + offsets[index]! * scale, items, 2 * room)
  })
}

function meetInOnePoint(ends: readonly LinkEnd[], room = 0.5): boolean {
  const places = ends.map(placeOf).sort((a, b) => a - b)
  return places.some((place, index) => index > 0 && place - places[index - 1]! < room)
}

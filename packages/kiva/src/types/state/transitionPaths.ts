// The paths of transitions, from outline to outline.
import { nodeSideOfPoint } from '../../layout/cluster/geometry.ts'
import type { LayoutLink } from '../../layout/cluster/records.ts'
import { routeOnShapes } from '../../scene/ends.ts'
import { loopLabelStart } from '../../scene/scene.ts'
import { path } from '../../shapes/outlines.ts'
import { buildEdgePath, type EdgeEnds } from '../../svg/edgePath.ts'
import { createMarkerInsets, markerLength } from '../../svg/edges.ts'
import { loopReach, type StateScene, type Transition } from './layoutStateDiagram.ts'
import type { StateItem } from './measureStates.ts'

/** Where a note's line passes loops: how far from the state's corner it leaves, and from the note it bends back. */
const PAST_LOOPS = { corner: 4, bend: 24 }

export const markerOf = ({ edge }: Transition) => (edge.pattern ? undefined : 'arrow_point')

/** All transitions that end at one side of a state begin their last bends at one distance. */
export function transitionPaths(scene: StateScene): (transition: Transition) => EdgeEnds | undefined {
  const { items, transitions, isUpright, notes, curve } = scene
  const insets = createMarkerInsets()
  const sideAt = ({ route }: LayoutLink, at: number, item: number) =>
    nodeSideOfPoint(route, at, items[item]!.box)
  /** The sides of states at which others end, four numbers for each. */
  const taken = new Set<number>()
  for (const transition of transitions) {
    const { link, loop } = transition
    if (loop >= 0 || link.route.length < 6) continue
    const end = sideAt(link, link.route.length - 3, link.dst)
    insets.add(link.dst, end, markerOf(transition))
    taken.add(4 * link.dst + end).add(4 * link.src + sideAt(link, 0, link.src))
  }
  /** Loops stand on the right or below, unless only that side is taken. */
  const loopWay = (item: number) => {
    const side = isUpright[item] ? 1 : 2
    const isTaken = (each: number) => taken.has(4 * item + each)
    return notes[item] === 2 || (!notes[item] && isTaken(side) && !isTaken((side + 2) % 4)) ? -1 : 1
  }
  return transition => {
    const { link, loop, edge } = transition
    const { src, dst, route } = link
    if (loop >= 0) return loopPath(transition, scene, loopWay(src))
    if (route.length < 6) return undefined
    const start = insets.of(src, sideAt(link, 0, src))
    const end = insets.of(dst, sideAt(link, route.length - 3, dst))
    const drawn = drawnRoute(transition, items)
    if (edge.pattern && notes[src] === 3) passLoops(drawn, items[src]!, isUpright[src]!)
    return buildEdgePath(drawn, curve, 0, markerLength(markerOf(transition)), start, end)
  }
}

/** A note's line can't go through the loops on its side. */
function passLoops(route: number[], { w, h, box, loops, loopLabels }: StateItem, isBeside: boolean): void {
  if (loops === 0) return
  const [width, height] = box.isGroup ? [box.w, box.h] : [w, h]
  const along = isBeside ? 1 : 0
  const corner = (isBeside ? height : width) / 2 - PAST_LOOPS.corner
  const place = route[along]! - (isBeside ? Math.min(corner, loopReach(loops - 1) + loopLabels / 2) : corner)
  const bend = route[route.length - 2 - along]! - PAST_LOOPS.bend
  route[along] = place
  route.splice(3, route.length - 6, ...(isBeside ? [bend, place] : [place, bend]), route[2]!)
}

function drawnRoute({ link, within }: Transition, items: readonly StateItem[]): number[] {
  const route = routeOnShapes(link, items)
  if (!within) return route
  const { composite, atStart } = within
  const { box, titleH } = items[composite]!
  const end = atStart ? 1 : route.length - 2
  const top = box.y - box.h / 2
  // The band of the title is no part of the content.
  if (Math.abs(route[end]! - top) < 0.5) route[end] = top + titleH
  return route
}

/** Stands on the side where other transitions and notes don't. `way` is 1 for the right and below, else -1. */
function loopPath(transition: Transition, { items, isUpright }: StateScene, way: 1 | -1): EdgeEnds {
  const { link, loop, label, labelsBefore } = transition
  const { w, h, box, loops, loopLabels } = items[link.src]!
  const [width, height] = box.isGroup ? [box.w, box.h] : [w, h]
  const isBeside = isUpright[link.src]!
  const foot = Math.max(Math.min((isBeside ? height : width) / 2 - 4, 8 + 6 * loop), 2)
  const out = loopReach(loop)
  const length = Math.hypot(out, foot)
  const share = markerLength(markerOf(transition)) / length
  /** `away` from the state's side, `along` it. */
  const at = (away: number, along: number): [x: number, y: number] =>
    isBeside
      ? [box.x + way * (width / 2 + away), box.y + along]
      : [box.x - along, box.y + way * (height / 2 + away)]

  const [sx, sy] = at(0, -foot)
  const [x1, y1] = at(out, -2 * foot)
  const [x2, y2] = at(out, 2 * foot)
  const [x3, y3] = at(out * share, foot + foot * share)
  const [ex, ey] = at(0, foot)

  const labelMiddle = labelsBefore + label.height / 2
  const [labelX, labelY] = isBeside
    ? at(loopLabelStart(loops) + link.labelW / 2, labelMiddle - loopLabels / 2)
    : at(0.75 * loopReach(loops - 1) + 4 + labelMiddle, 0)
  Object.assign(link, { labelX, labelY })
  return {
    d: path`M${sx},${sy}C${x1},${y1} ${x2},${y2} ${x3},${y3}`,
    sx,
    sy,
    sdx: isBeside ? -way : 0,
    sdy: isBeside ? 0 : -way,
    ex,
    ey,
    edx: (isBeside ? -out * way : foot) / length,
    edy: (isBeside ? -foot : -out * way) / length,
  }
}

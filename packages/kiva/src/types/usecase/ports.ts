// Where relationships meet actors and use cases: on the outline that is drawn.
import { MANY_LINKS } from '../../layout/cluster/layoutClusters.ts'
import type { Side } from '../../layout/cluster/records.ts'
import { endsBySide, type LinkEnd } from '../../scene/ends.ts'
import { isLeftOrRight } from '../../shapes/entry.ts'
import { buildEdgePath } from '../../svg/edgePath.ts'
import { parsePathData, polylineCrossesBox } from '../../svg/polyline.ts'
import type { UsecaseScene } from './layoutUsecase.ts'
import { FIGURE_HEIGHT, type UsecaseBox } from './measureUsecase.ts'

const MOST_APART = 14
/** From the middle of an actor's figure to where lines end beside it. */
const FIGURE_REACH = 23

/** The length over which ends are spread. */
export function usecasePortSpan({ kind, w, h }: UsecaseBox, side: Side): number {
  const isUpright = isLeftOrRight(side)
  if (kind === 'actor') return isUpright ? 30 : 24
  const length = isUpright ? h : w
  return kind === 'ellipse' ? 0.8 * length : length - 16
}

/** `offset` is along the side, from its middle. */
export function usecasePortPoint(
  { kind, w, h, box }: UsecaseBox,
  side: Side,
  offset: number,
): { x: number; y: number } {
  const isUpright = isLeftOrRight(side)
  const sign = side === 1 || side === 2 ? 1 : -1
  const away = (isUpright ? w : h) / 2
  const along = (isUpright ? h : w) / 2
  let reach = away
  let shift = 0
  if (kind === 'ellipse') reach = away * Math.sqrt(Math.max(1 - (offset / along) ** 2, 0))
  else if (kind === 'actor' && isUpright) {
    reach = FIGURE_REACH
    shift = (FIGURE_HEIGHT - h) / 2
  } else if (kind === 'actor') reach = away + 2
  return isUpright
    ? { x: box.x + sign * reach, y: box.y + shift + offset }
    : { x: box.x + offset, y: box.y + sign * reach }
}

export function spreadUsecasePorts({ nodes, edges, levels }: UsecaseScene): void {
  const sides = endsBySide(
    nodes,
    edges.map(({ link }) => link),
  )
  for (const ends of sides) {
    const { node, side } = ends[0]!
    const measured = nodes[node]!
    if (measured.box.isGroup) continue
    const gap =
      ends.length > 1 ? Math.min(MOST_APART, usecasePortSpan(measured, side) / (ends.length - 1)) : 0
    if (levels) inOrderOfBends(ends)
    ends.forEach((end, index) => {
      const { link, at } = end
      const { x, y } = usecasePortPoint(measured, side, (index - (ends.length - 1) / 2) * gap)
      const along = side & 1
      if (levels && bendOf(end) !== 0) link.route[at + (at === 0 ? 3 : -3) + along] = along === 0 ? x : y
      link.route[at] = x
      link.route[at + 1] = y
    })
  }
  passActorNames(nodes, sides, edges.length >= MANY_LINKS)
}

/** How far a line runs straight before it turns off, below 0 if it turns up or left. 0 for one that leans from its start. */
function bendOf({ link: { route }, at, side }: LinkEnd): number {
  const step = at === 0 ? 3 : -3
  const [bend, next] = [at + step, at + 2 * step]
  const along = side & 1
  const across = 1 - along
  if (route[next] === undefined || route[bend + along] !== route[at + along]) return 0
  return (
    Math.abs(route[bend + across]! - route[at + across]!) *
    Math.sign(route[next + along]! - route[bend + along]!)
  )
}

/** Of those that turn to one side, the first to do so stands there, or it would cross the others. */
function inOrderOfBends(ends: LinkEnd[]): void {
  const order = new Map(ends.map(end => [end, 1 / (bendOf(end) || Number.POSITIVE_INFINITY)]))
  ends.sort((a, b) => a.toward - b.toward || order.get(a)! - order.get(b)!)
}

/** From a name to the first bend of a line. */
const BESIDE_NAME = 4

/**
 * Lines that leave beside an actor's figure bend only when they have passed the name below it: all of them, or they would
 * cross each other. Where they are many, those of actors above each other do so, too.
 */
function passActorNames(
  nodes: readonly UsecaseBox[],
  sides: readonly (readonly LinkEnd[])[],
  isCrowded: boolean,
): void {
  /** By the actor, or by where it stands, how far its side's lines run straight. */
  const straight = new Map<string, number>()
  const keyOf = ({ node, side }: LinkEnd) => `${side} ${isCrowded ? nodes[node]!.box.x : node}`
  for (const ends of sides) {
    if (!cutsName(nodes[ends[0]!.node]!, ends)) continue
    const key = keyOf(ends[0]!)
    straight.set(key, Math.max(straight.get(key) ?? 0, nodes[ends[0]!.node]!.label.width / 2 + BESIDE_NAME))
  }
  if (straight.size === 0) return
  for (const ends of sides) {
    const { side, node } = ends[0]!
    const { kind, box } = nodes[node]!
    const reach = kind === 'actor' ? straight.get(keyOf(ends[0]!)) : undefined
    if (reach === undefined) continue
    const bend = box.x + (side === 1 ? reach : -reach)
    for (const { link, at } of ends) {
      const { route } = link
      const end = at === 0 ? 0 : route.length - 3
      route.splice(at === 0 ? 3 : end, 0, bend, route[end + 1]!, 1)
    }
  }
}

function cutsName({ kind, label, h, box }: UsecaseBox, ends: readonly LinkEnd[]): boolean {
  if (kind !== 'actor' || label.width === 0 || !isLeftOrRight(ends[0]!.side)) return false
  const half = label.width / 2
  const [top, bottom] = [box.y + h / 2 - label.height, box.y + h / 2]
  return ends.some(({ link, toward }) => {
    if (half <= FIGURE_REACH || toward <= top) return false
    const line = parsePathData(buildEdgePath(link.route, undefined, 0, 0).d)
    return polylineCrossesBox(line, box.x - half, top, box.x + half, bottom)
  })
}

// Where relationships meet actors and use cases: on the outline that is drawn.
import type { LayoutLink, Side } from '../../layout/cluster/records.ts'
import { endsBySide, type LinkEnd } from '../../scene/ends.ts'
import { isLeftOrRight } from '../../shapes/entry.ts'
import { buildEdgePath } from '../../svg/edgePath.ts'
import { parsePathData, polylineCrossesBox } from '../../svg/polyline.ts'
import { FIGURE_HEIGHT, type UsecaseBox } from './measureUsecase.ts'

const MOST_APART = 14
/** From the middle of an actor's figure to where lines end beside it. */
const FIGURE_REACH = 23

/** The length over which ends are spread. */
export function usecasePortSpan({ kind, w, h }: UsecaseBox, side: Side): number {
  const isUpright = isLeftOrRight(side)
  if (kind === 'actor') return isUpright ? 30 : 24
  const length = isUpright ? h : w
  return kind === 'ellipse' ? 0.6 * length : length - 16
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

export function spreadUsecasePorts(nodes: readonly UsecaseBox[], links: readonly LayoutLink[]): void {
  const sides = endsBySide(nodes, links)
  for (const ends of sides) {
    const { node, side } = ends[0]!
    const measured = nodes[node]!
    if (measured.box.isGroup) continue
    const gap =
      ends.length > 1 ? Math.min(MOST_APART, usecasePortSpan(measured, side) / (ends.length - 1)) : 0
    ends.forEach(({ link, at }, index) => {
      const { x, y } = usecasePortPoint(measured, side, (index - (ends.length - 1) / 2) * gap)
      link.route[at] = x
      link.route[at + 1] = y
    })
  }
  for (const ends of sides) passActorName(nodes[ends[0]!.node]!, ends)
}

/** From a name to the first bend of a line. */
const BESIDE_NAME = 4

/** Lines that leave beside an actor's figure bend only when they have passed the name below it. */
function passActorName({ kind, label, h, box }: UsecaseBox, ends: readonly LinkEnd[]): void {
  const { side } = ends[0]!
  if (kind !== 'actor' || label.width === 0 || !isLeftOrRight(side)) return
  const half = label.width / 2
  const [top, bottom] = [box.y + h / 2 - label.height, box.y + h / 2]
  const isCut = ends.some(({ link, toward }) => {
    if (half <= FIGURE_REACH || toward <= top) return false
    const line = parsePathData(buildEdgePath(link.route, undefined, 0, 0).d)
    return polylineCrossesBox(line, box.x - half, top, box.x + half, bottom)
  })
  if (!isCut) return
  const bend = box.x + (side === 1 ? 1 : -1) * (half + BESIDE_NAME)
  // All of them, or they would cross each other.
  for (const { link, at } of ends) {
    const { route } = link
    const end = at === 0 ? 0 : route.length - 3
    route.splice(at === 0 ? 3 : end, 0, bend, route[end + 1]!, 1)
  }
}

// Writes composite states: their boxes, their titles, and the lines between their regions.
import type { IconResolver } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escape.ts'
import { indexPointsByRow, titleBlockedByEdge } from '../../layout/cluster/geometry.ts'
import type { LayoutNode } from '../../layout/cluster/records.ts'
import { boxEdges } from '../../scene/grounds.ts'
import { path, rectAt } from '../../shapes/outlines.ts'
import { writeClusterTitle } from '../../svg/regions.ts'
import { groundOf, hasFillDeclaration, inkFillAttr, innerStroke } from '../../svg/style.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { StateScene } from './layoutStateDiagram.ts'
import type { StateItem } from './measureStates.ts'

const STATE_CORNER_RADIUS_PX = 10
const TITLE_INSET = 16
const CLEAR_OF_TITLE = 6

/** Where transitions cross the borders of composite states, by row. */
export function crossingsByRow({ transitions }: StateScene): ReadonlyMap<number, readonly number[]> {
  const rows = new Map<number, number[]>()
  for (const { link } of transitions) indexPointsByRow(rows, link.route.slice(3, -3))
  return rows
}

/** `behind` is the colour that one sees through it. `title` is one that a transition would cross. It lies before them all. */
export function writeComposite(
  { box, node, style, label, titleH }: StateItem,
  boxes: readonly LayoutNode[],
  crossings: ReadonlyMap<number, readonly number[]>,
  behind: string | undefined,
  icons: IconResolver | undefined,
): { cluster: string; title: string } {
  const [left, top, right] = boxEdges(box)
  const opacity = hasFillDeclaration(style.shape) ? '' : ' fill-opacity="0.5"'
  const look = ` rx="${STATE_CORNER_RADIUS_PX}" fill="var(--_a)"${opacity} stroke="var(--_b)"${style.shape}`
  const outline = rectAt(left, top, box.w, box.h, look)
  if (titleH === 0) return { cluster: outline, title: '' }
  const line = `<path d="${path`M${left},${top + titleH}H${right}`}" fill="none"${innerStroke(style)}${style.line}/>`
  const x = placeStateTitleX(box, label.width, crossings)
  const y = top + titleH / 2
  const attrs = ` class="kiva-cluster-label"${inkFillAttr(style)}${style.text}`
  if (!titleBlockedByEdge(box, label.width, x, crossings))
    return { cluster: outline + line + writeLabelText(label, x, y, attrs, icons), title: '' }
  const halo = groundOf(style.shape)?.fill ?? behind
  const dataId = decodeAndEscape(node!.id)
  const title = writeClusterTitle(label, x, y, attrs, dataId, boxes, boxes.indexOf(box), icons, halo)
  return { cluster: outline + line, title }
}

/** In the middle, or where no transition crosses the title. */
export function placeStateTitleX(
  { x, y, w, h }: Pick<LayoutNode, 'x' | 'y' | 'w' | 'h'>,
  titleWidth: number,
  crossings: ReadonlyMap<number, readonly number[]>,
): number {
  const points = crossings.get(Math.round(y - h / 2))
  if (!points || titleWidth === 0) return x
  const [left, right, half] = [x - w / 2, x + w / 2, titleWidth / 2]
  let [best, bestGap] = [x, Number.NEGATIVE_INFINITY]
  for (const place of [x, left + TITLE_INSET + half, right - TITLE_INSET - half]) {
    const gap = points
      .filter(point => point > left && point < right)
      .reduce((least, point) => Math.min(least, Math.abs(point - place) - half), Number.POSITIVE_INFINITY)
    if (gap >= CLEAR_OF_TITLE) return place
    if (gap > bestGap + 0.5) [best, bestGap] = [place, gap]
  }
  return best
}

/** Lines between regions side by side or below each other; boxes around regions that stand neither way. */
export function drawRegionDividers(
  items: readonly StateItem[],
  [left, top, right, bottom]: readonly [left: number, top: number, right: number, bottom: number],
): string {
  const regions = items.filter(({ kind }) => kind === 'region').map(({ box }) => box)
  if (regions.length < 2) return ''
  for (const isLevel of [true, false]) {
    const low = ({ x, y, w, h }: LayoutNode) => (isLevel ? x - w / 2 : y - h / 2)
    const high = ({ x, y, w, h }: LayoutNode) => (isLevel ? x + w / 2 : y + h / 2)
    const sorted = [...regions].sort((a, b) => low(a) - low(b))
    const pairs = sorted.slice(1).map((region, index) => [high(sorted[index]!), low(region)] as const)
    if (!pairs.every(([end, start]) => end <= start + 0.5)) continue
    return pairs
      .map(([end, start]) => {
        const middle = (end + start) / 2
        const d = isLevel ? path`M${middle},${top}V${bottom}` : path`M${left},${middle}H${right}`
        return `<path class="kiva-divider" d="${d}"/>`
      })
      .join('')
  }
  const look = ` class="kiva-divider" rx="${STATE_CORNER_RADIUS_PX}"`
  return regions.map(({ x, y, w, h }) => rectAt(x - w / 2, y - h / 2, w, h, look)).join('')
}

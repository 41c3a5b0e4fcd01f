// Writes composite states: their boxes and titles, and the lines between their regions.
import type { IconResolver } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import type { LayoutNode } from '../../layout/cluster/clusterLayoutTypes.ts'
import { indexPointsByRow, titleBlockedByEdge } from '../../layout/cluster/layoutGeometry.ts'
import { rectAroundCenter } from '../../scene/diagramBackgrounds.ts'
import { formatSvgNumbers, rectElement } from '../../shapes/shapeSvgElements.ts'
import { findTitleXBetweenEdges, writeClusterTitle } from '../../svg/edgeAndTitleContrast.ts'
import {
  hasFillDeclaration,
  inkFillAttr,
  innerLineStrokeAttrs,
  textBackgroundOf,
} from '../../svg/shapeAndTextStyles.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { StateDiagramLayout } from './layoutStateDiagram.ts'
import type { StateBox } from './measureStates.ts'

const STATE_CORNER_RADIUS_PX = 10
const TITLE_INSET = 16
const MIN_TITLE_GAP = 6

/**
 * Returns the bends of transitions, and the points where they cross the borders of composite states: for each rounded y
 * coordinate, the x coordinates of these points.
 */
export function transitionXsByY({ transitions }: StateDiagramLayout): ReadonlyMap<number, readonly number[]> {
  const rows = new Map<number, number[]>()
  for (const { link } of transitions) indexPointsByRow(rows, link.route.slice(3, -3))
  return rows
}

/**
 * `background` is visible through a composite state without a fill. If a transition crosses the title, the title is
 * returned separately, so that the caller can write it on top of the transitions.
 */
export function writeComposite(
  { box, node, style, label, titleH }: StateBox,
  boxes: readonly LayoutNode[],
  crossings: ReadonlyMap<number, readonly number[]>,
  background: string | undefined,
  icons: IconResolver | undefined,
): { cluster: string; title: string } {
  const [left, top, right] = rectAroundCenter(box)
  const opacity = hasFillDeclaration(style.shape) ? '' : ' fill-opacity="0.5"'
  const outlineAttrs = ` rx="${STATE_CORNER_RADIUS_PX}" fill="var(--_a)"${opacity} stroke="var(--_b)"${style.shape}`
  const outline = rectElement(left, top, box.w, box.h, outlineAttrs)
  if (titleH === 0) return { cluster: outline, title: '' }
  const line = `<path d="${formatSvgNumbers`M${left},${top + titleH}H${right}`}" fill="none"${innerLineStrokeAttrs(style)}${style.line}/>`
  const x = placeStateTitleX(box, label.width, crossings)
  const y = top + titleH / 2
  const attrs = ` class="kiva-cluster-label"${inkFillAttr(style)}${style.text}`
  if (!titleBlockedByEdge(box, label.width, x, crossings))
    return { cluster: outline + line + writeLabelText(label, x, y, attrs, icons), title: '' }
  const halo = textBackgroundOf(style.shape)?.fill ?? background
  const dataId = decodeAndEscape(node!.id)
  const title = writeClusterTitle(label, x, y, attrs, dataId, boxes, boxes.indexOf(box), icons, halo)
  return { cluster: outline + line, title }
}

/** Returns the x coordinate of the title. The title is centered, unless transitions would cross it there. */
export function placeStateTitleX(
  { x, y, w, h }: Pick<LayoutNode, 'x' | 'y' | 'w' | 'h'>,
  titleWidth: number,
  crossings: ReadonlyMap<number, readonly number[]>,
): number {
  const crossingXs = crossings.get(Math.round(y - h / 2))
  if (!crossingXs || titleWidth === 0) return x
  const [left, right, half] = [x - w / 2, x + w / 2, titleWidth / 2]
  let [best, bestGap] = [x, Number.NEGATIVE_INFINITY]
  for (const candidate of [x, left + TITLE_INSET + half, right - TITLE_INSET - half]) {
    const gap = crossingXs
      .filter(point => point > left && point < right)
      .reduce((min, point) => Math.min(min, Math.abs(point - candidate) - half), Number.POSITIVE_INFINITY)
    if (gap >= MIN_TITLE_GAP) return candidate
    if (gap > bestGap + 0.5) [best, bestGap] = [candidate, gap]
  }
  return findTitleXBetweenEdges(crossingXs, left, right, titleWidth) ?? best
}

/** Draws lines between regions that form a row or a column. In any other arrangement, each region gets a border. */
export function drawRegionDividers(
  items: readonly StateBox[],
  [left, top, right, bottom]: readonly [left: number, top: number, right: number, bottom: number],
): string {
  const regions = items.filter(({ kind }) => kind === 'region').map(({ box }) => box)
  if (regions.length < 2) return ''
  for (const areSideBySide of [true, false]) {
    const startOf = ({ x, y, w, h }: LayoutNode) => (areSideBySide ? x - w / 2 : y - h / 2)
    const endOf = ({ x, y, w, h }: LayoutNode) => (areSideBySide ? x + w / 2 : y + h / 2)
    const sorted = [...regions].sort((a, b) => startOf(a) - startOf(b))
    const pairs = sorted.slice(1).map((region, index) => [endOf(sorted[index]!), startOf(region)] as const)
    if (!pairs.every(([end, start]) => end <= start + 0.5)) continue
    return pairs
      .map(([end, start]) => {
        const middle = (end + start) / 2
        const d = areSideBySide
          ? formatSvgNumbers`M${middle},${top}V${bottom}`
          : formatSvgNumbers`M${left},${middle}H${right}`
        return `<path class="kiva-divider" d="${d}"/>`
      })
      .join('')
  }
  const attrs = ` class="kiva-divider" rx="${STATE_CORNER_RADIUS_PX}"`
  return regions.map(({ x, y, w, h }) => rectElement(x - w / 2, y - h / 2, w, h, attrs)).join('')
}

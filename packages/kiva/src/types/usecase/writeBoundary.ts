// Draws the system boundaries of a use case diagram. Their titles avoid lines that enter from above.
import type { IconResolver } from '../../contract/options.ts'
import { classListSuffix, decodeAndEscape, withCornerRadius } from '../../drawing/escapeXml.ts'
import { titleBlockedByEdge } from '../../layout/cluster/layoutGeometry.ts'
import { clampToRange } from '../../reading/config.ts'
import {
  addBackground,
  type GroupBackgroundRegions,
  rectAroundCenter,
} from '../../scene/diagramBackgrounds.ts'
import { rectElement } from '../../shapes/shapeSvgElements.ts'
import { writeClusterTitle } from '../../svg/edgeAndTitleContrast.ts'
import { hasFillDeclaration, inkFillAttr, textBackgroundOf } from '../../svg/shapeAndTextStyles.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { UsecaseBox } from './measureUsecase.ts'

/**
 * Turns a boundary's centred box into an SVG group with frame and title. A package carries its
 * title in a tab, whatever lines cross it. For other boundaries the title keeps a fixed height
 * below the top border, and only its x moves, away from the lines found at that border. A title
 * that is still blocked comes back as a separate string, so that the caller can put it after the
 * lines.
 */
const TITLE_TOP = 8
const TITLE_MARGIN = 6

/**
 * Cuts off the first eight characters, so `cssClasses` has to start with "default ". A bare
 * "default" gives an empty string.
 */
export const customCssClasses = ({ node }: UsecaseBox) =>
  classListSuffix(node.cssClasses.slice('default '.length))

/**
 * `crossingsByRow` maps each rounded y coordinate to the x coordinates of lines at this height. If the title can't
 * avoid all lines, it gets a halo and is drawn in front of them.
 */
export function writeBoundary(
  nodes: readonly UsecaseBox[],
  index: number,
  crossingsByRow: ReadonlyMap<number, readonly number[]>,
  backgrounds: GroupBackgroundRegions,
  icons: IconResolver | undefined,
): { cluster: string; title: string } {
  const boundary = nodes[index]!
  const { node, box, label, style } = boundary
  const { w, h } = box
  const [left, top] = rectAroundCenter(box)
  addBackground(backgrounds, rectAroundCenter(box), style.shape)
  // Only the default fill is made half transparent. A fill from the style keeps its own opacity.
  const opacity = hasFillDeclaration(style.shape) ? '' : ' fill-opacity="0.5"'
  const frame = ` fill="var(--_a)"${opacity} stroke="var(--_b)"${style.shape}`
  const attrs = ` class="kiva-cluster-label"${inkFillAttr(style, 'var(--_m)')}${style.text}`
  const dataId = decodeAndEscape(node.id)
  const wrapInGroup = (content: string) =>
    `<g class="kiva-cluster kiva-boundary${customCssClasses(boundary)}" data-id="${dataId}">${content}</g>`

  if (node.boundaryType === 'package') {
    // A label 80 wide and 16 high gets a tab of 100 by 28. The body then starts 28 lower and is 28
    // shorter, so both together still fill the box.
    const [tabW, tabH] = [Math.min(label.width + 20, w), label.height + 12]
    const tab = rectElement(left, top, tabW, tabH, ` class="kiva-boundary-tab"${frame}`)
    const body = rectElement(left, top + tabH, w, h - tabH, frame)
    return {
      cluster: wrapInGroup(tab + body + writeLabelText(label, left + tabW / 2, top + tabH / 2, attrs, icons)),
      title: '',
    }
  }
  const body = rectElement(left, top, w, h, withCornerRadius(frame))
  const x = placeBoundaryLabelX(box, label.width, crossingsByRow)
  const y = top + TITLE_TOP + label.height / 2
  if (!titleBlockedByEdge(box, label.width, x, crossingsByRow))
    return { cluster: wrapInGroup(body + writeLabelText(label, x, y, attrs, icons)), title: '' }
  const boxes = nodes.map(each => each.box)
  const fill = textBackgroundOf(style.shape, style.text)?.fill
  return {
    cluster: wrapInGroup(body),
    title: writeClusterTitle(label, x, y, attrs, dataId, boxes, index, icons, fill),
  }
}

/**
 * Returns the position closest to the middle where the title fits between two lines. If it fits nowhere, returns the
 * middle of the widest gap.
 */
export function placeBoundaryLabelX(
  { x, y, w, h }: { x: number; y: number; w: number; h: number },
  labelWidth: number,
  crossingsByRow: ReadonlyMap<number, readonly number[]>,
): number {
  // The keys are rounded, so the top border must be rounded as well: a y of 100 and a height of 61
  // look up row 70.
  const crossings = crossingsByRow.get(Math.round(y - h / 2))
  if (labelWidth === 0 || !crossings) return x
  const [low, high] = [x - w / 2 + TITLE_MARGIN, x + w / 2 - TITLE_MARGIN]
  // The filter makes a new array, so sorting leaves the caller's crossings as they are. Lines
  // outside the usable width can't split it.
  const gapEnds = crossings.filter(each => each > low && each < high).sort((a, b) => a - b)
  const halfWidth = labelWidth / 2 + TITLE_MARGIN
  let [best, distance, widestGap, previous] = [x, Number.POSITIVE_INFINITY, 0, low]
  for (const end of [...gapEnds, high]) {
    const gap = end - previous
    if (gap >= 2 * halfWidth) {
      // With x 100, w 200, a label 40 wide and a line at 100, the gaps are 6 to 100 and 100 to
      // 194. They offer 74 and 126, both 26 from the middle, and the left one stays because a
      // later gap must be strictly closer.
      const position = clampToRange(x, previous + halfWidth, end - halfWidth)
      if (Math.abs(position - x) < distance) {
        best = position
        distance = Math.abs(position - x)
      }
    } else if (distance === Number.POSITIVE_INFINITY && gap > widestGap) {
      // Runs only until some gap fits. After that `distance` is finite, so a gap that is too
      // narrow can't replace a real position.
      widestGap = gap
      best = previous + gap / 2
    }
    previous = end
  }
  return best
}

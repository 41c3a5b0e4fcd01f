// Writes the system boundaries of a use case diagram. Their titles keep clear of the lines that come in from above.
import type { IconResolver } from '../../contract/options.ts'
import { classListSuffix, decodeAndEscape, withCornerRadius } from '../../drawing/escape.ts'
import { titleBlockedByEdge } from '../../layout/cluster/geometry.ts'
import { clampToRange } from '../../reading/config.ts'
import { addGround, boxEdges, type Grounds } from '../../scene/grounds.ts'
import { rectAt } from '../../shapes/outlines.ts'
import { writeClusterTitle } from '../../svg/regions.ts'
import { groundOf, hasFillDeclaration, inkFillAttr } from '../../svg/style.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { UsecaseBox } from './measureUsecase.ts'

const TITLE_TOP = 8
const CLEAR = 6

export const classSuffixOf = ({ node }: UsecaseBox) =>
  classListSuffix(node.cssClasses.slice('default '.length))

/** `rows` holds the x of all points of lines by their y. A title that a line crosses all the same has a halo, and lies before the lines. */
export function writeBoundary(
  nodes: readonly UsecaseBox[],
  index: number,
  rows: ReadonlyMap<number, readonly number[]>,
  grounds: Grounds,
  icons: IconResolver | undefined,
): { cluster: string; title: string } {
  const boundary = nodes[index]!
  const { node, box, label, style } = boundary
  const { w, h } = box
  const [left, top] = boxEdges(box)
  addGround(grounds, boxEdges(box), style.shape)
  const opacity = hasFillDeclaration(style.shape) ? '' : ' fill-opacity="0.5"'
  const frame = ` fill="var(--_a)"${opacity} stroke="var(--_b)"${style.shape}`
  const attrs = ` class="kiva-cluster-label"${inkFillAttr(style, 'var(--_m)')}${style.text}`
  const dataId = decodeAndEscape(node.id)
  const group = (content: string) =>
    `<g class="kiva-cluster kiva-boundary${classSuffixOf(boundary)}" data-id="${dataId}">${content}</g>`

  if (node.boundaryType === 'package') {
    const [tabW, tabH] = [Math.min(label.width + 20, w), label.height + 12]
    const tab = rectAt(left, top, tabW, tabH, ` class="kiva-boundary-tab"${frame}`)
    const body = rectAt(left, top + tabH, w, h - tabH, frame)
    return {
      cluster: group(tab + body + writeLabelText(label, left + tabW / 2, top + tabH / 2, attrs, icons)),
      title: '',
    }
  }
  const body = rectAt(left, top, w, h, withCornerRadius(frame))
  const x = placeBoundaryLabelX(box, label.width, rows)
  const y = top + TITLE_TOP + label.height / 2
  if (!titleBlockedByEdge(box, label.width, x, rows))
    return { cluster: group(body + writeLabelText(label, x, y, attrs, icons)), title: '' }
  const boxes = nodes.map(each => each.box)
  const fill = groundOf(style.shape, style.text)?.fill
  return {
    cluster: group(body),
    title: writeClusterTitle(label, x, y, attrs, dataId, boxes, index, icons, fill),
  }
}

/** As near to the middle as a gap between the lines allows, or in the widest gap. */
export function placeBoundaryLabelX(
  { x, y, w, h }: { x: number; y: number; w: number; h: number },
  labelWidth: number,
  rows: ReadonlyMap<number, readonly number[]>,
): number {
  const crossings = rows.get(Math.round(y - h / 2))
  if (labelWidth === 0 || !crossings) return x
  const [low, high] = [x - w / 2 + CLEAR, x + w / 2 - CLEAR]
  const ends = crossings.filter(each => each > low && each < high).sort((a, b) => a - b)
  const half = labelWidth / 2 + CLEAR
  let [best, distance, widest, previous] = [x, Number.POSITIVE_INFINITY, 0, low]
  for (const end of [...ends, high]) {
    const gap = end - previous
    if (gap >= 2 * half) {
      const place = clampToRange(x, previous + half, end - half)
      if (Math.abs(place - x) < distance) {
        best = place
        distance = Math.abs(place - x)
      }
    } else if (distance === Number.POSITIVE_INFINITY && gap > widest) {
      widest = gap
      best = previous + gap / 2
    }
    previous = end
  }
  return best
}

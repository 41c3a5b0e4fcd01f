// The problem is the head on the right, its categories meet the spine in pairs, one from above and one from below.
import type { Drawing, RenderOptions } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escape.ts'
import { path } from '../../shapes/outlines.ts'
import { type Basics, drawingBasics } from '../../svg/basics.ts'
import { writeMarker } from '../../svg/edges.ts'
import { writeSvgRoot, writeTitle } from '../../svg/root.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { type CategoryLayout, layoutIshikawaBones } from './layoutBones.ts'
import type { IshikawaModel, IshikawaNode } from './model.ts'
import { type Bounds, writeCategory } from './writeCategory.ts'

const HEAD_WIDTH = 200
const HEAD_PADDING = 24
const LEAST_HEAD = 48
/** A category's box never touches the head. */
const ABOVE_HEAD = 14
const FIRST_PAIR = -34
const PAIR_GAP = 26
const TAIL = 28
export const TITLE_GAP = 12

export function drawFishbone({ title, root }: IshikawaModel, options: RenderOptions): Drawing {
  const basics = drawingBasics(options)
  const { measurer, fontSize, padding } = basics
  const heading = layoutBoldLabel(title, measurer, fontSize, 4000)
  const band = heading.height > 0 ? heading.height + TITLE_GAP : 0
  const bounds: Bounds = { left: 0, right: 0, top: 0, bottom: 0 }
  const body = root ? writeFishbone(root, basics, bounds) : ''
  const drawnWidth = bounds.right - bounds.left
  const contentWidth = Math.max(drawnWidth, heading.width)
  const width = Math.ceil(contentWidth + 2 * padding)
  const height = Math.ceil(bounds.bottom - bounds.top + band + 2 * padding)
  const dx = padding + (contentWidth - drawnWidth) / 2 - bounds.left
  const dy = padding + band - bounds.top
  const content =
    writeTitle(heading, width / 2, padding + heading.height / 2) +
    (root ? `<g transform="${path`translate(${dx},${dy})`}">${body}</g>` : '')
  return {
    svg: writeSvgRoot('ishikawa', width, height, fontSize, options, {}, content),
    width,
    height,
    links: [],
  }
}

/** The tip of the spine is at (0, 0). */
function writeFishbone(
  root: IshikawaNode,
  { measurer, fontSize, smallSize }: Basics,
  bounds: Bounds,
): string {
  const label = layoutBoldLabel(root.text, measurer, fontSize, HEAD_WIDTH)
  const half = Math.max(label.height + HEAD_PADDING, LEAST_HEAD) / 2
  const length = label.width + HEAD_PADDING
  const categories = root.children.map((node, index) => {
    const layout = layoutIshikawaBones(node, index % 2 === 0, measurer, fontSize, smallSize)
    return { ...layout, rise: Math.max(layout.rise, half + ABOVE_HEAD) }
  })
  const pairs = placePairs(categories)
  const start = pairs.length > 0 ? pairs.at(-1)! - TAIL : FIRST_PAIR
  Object.assign(bounds, { left: start, right: length + half, top: -half, bottom: half })
  const written = categories.map((category, index) =>
    writeCategory(category, pairs[index >> 1]!, index % 2 === 0 ? -1 : 1, smallSize, bounds),
  )
  const head = path`M0,${-half}H${length}A${half},${half} 0 0 1 ${length},${half}H0Z`
  return [
    `<path class="kiva-ishikawa-spine" d="${path`M${start},0H-7`}" fill="none" stroke="var(--_l)"/>`,
    writeMarker('arrow_point', 0, 0, 1, 0, 'var(--_l)'),
    ...written,
    `<g class="kiva-ishikawa-head" data-id="${decodeAndEscape(root.text)}">`,
    `<path d="${head}" fill="var(--_s)" stroke="var(--_b)" stroke-linejoin="round"/>`,
    writeLabelText(
      label,
      HEAD_PADDING / 2 + label.width / 2,
      0,
      ' class="kiva-label" font-weight="var(--_hw)"',
    ),
    '</g>',
  ].join('')
}

/** Where each pair of categories meets the spine, from the head to the tail. */
function placePairs(categories: readonly CategoryLayout[]): number[] {
  const pairs: number[] = []
  for (let upper = 0; upper < categories.length; upper += 2) {
    const roomOf = (index: number) => {
      const before = categories[index - 2]
      return before ? before.reach + (categories[index]?.boxW ?? 0) / 2 : 0
    }
    const room = Math.max(roomOf(upper), roomOf(upper + 1))
    pairs.push(upper === 0 ? FIRST_PAIR : pairs.at(-1)! - room - PAIR_GAP)
  }
  return pairs
}

// Draws an Ishikawa diagram as a fishbone. The head on the right is the problem. Categories of causes meet the spine in
// pairs, one from above and one from below.
import type { RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { type DrawingSettings, resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { writeMarker } from '../../svg/edgeMarkersAndLabels.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { IshikawaModel, IshikawaNode } from './ishikawaModel.ts'
import { type FishboneCategoryLayout, layoutIshikawaBones } from './layoutBones.ts'
import { type FishboneBounds, writeCategory } from './writeCategory.ts'

const MAX_HEAD_TEXT_WIDTH = 200
const HEAD_PADDING = 24
const MIN_HEAD_HEIGHT = 48
/** Minimum vertical distance between the head and the boxes of categories. */
const HEAD_TO_BOX_GAP = 14
/**
 * Negative because the spine runs to the left from the head, which starts at x = 0.
 */
const FIRST_PAIR_X = -34
const PAIR_GAP = 26
const TAIL_LENGTH = 28
export const GAP_BELOW_TITLE = 12

/**
 * The body is written in its own coordinates first. Its bounds then give the size of the drawing
 * and the shift that moves it into view.
 */
export function drawFishbone({ title, root }: IshikawaModel, options: RenderOptions): SvgDrawing {
  const settings = resolveDrawingSettings(options)
  const { measurer, fontSize, padding } = settings
  const heading = layoutBoldLabel(title, measurer, fontSize, 4000)
  const titleHeight = heading.height > 0 ? heading.height + GAP_BELOW_TITLE : 0
  // Filled in while the body is written, so it must not be read before that. Without a root it
  // stays at zero and only the title takes up space.
  const bounds: FishboneBounds = { left: 0, right: 0, top: 0, bottom: 0 }
  const body = root ? writeFishbone(root, settings, bounds) : ''
  const drawnWidth = bounds.right - bounds.left
  const contentWidth = Math.max(drawnWidth, heading.width)
  const width = Math.ceil(contentWidth + 2 * padding)
  const height = Math.ceil(bounds.bottom - bounds.top + titleHeight + 2 * padding)
  // Centres the body if the title is wider. With padding 8, a body of width 300 that starts at
  // -200 and a title of width 400, dx is 8 + 50 + 200 = 258.
  const dx = padding + (contentWidth - drawnWidth) / 2 - bounds.left
  const dy = padding + titleHeight - bounds.top
  const content =
    renderDiagramTitle(heading, width / 2, padding + heading.height / 2) +
    (root ? `<g transform="${formatSvgNumbers`translate(${dx},${dy})`}">${body}</g>` : '')
  return {
    svg: writeSvgRoot('ishikawa', width, height, fontSize, options, {}, content),
    width,
    height,
    links: [],
  }
}

/** Writes the head, the spine and the categories. The spine meets the head at (0, 0). */
function writeFishbone(
  root: IshikawaNode,
  { measurer, fontSize, smallSize }: DrawingSettings,
  bounds: FishboneBounds,
): string {
  const label = layoutBoldLabel(root.text, measurer, fontSize, MAX_HEAD_TEXT_WIDTH)
  // Half the height is also the radius of the round end. A label of height 20 gives max(44, 48) /
  // 2 = 24.
  const halfHeadHeight = Math.max(label.height + HEAD_PADDING, MIN_HEAD_HEIGHT) / 2
  const headLength = label.width + HEAD_PADDING
  // Even indices go above the spine, odd ones below. The rise is raised where needed so that a box
  // clears the head: at least 24 + 14 = 38 for a head of minimum height.
  const categories = root.children.map((node, index) => {
    const layout = layoutIshikawaBones(node, index % 2 === 0, measurer, fontSize, smallSize)
    return { ...layout, rise: Math.max(layout.rise, halfHeadHeight + HEAD_TO_BOX_GAP) }
  })
  const pairPositions = placePairs(categories)
  // The spine goes on a little beyond the last pair. Without categories it is just a short line.
  const start = pairPositions.length > 0 ? pairPositions.at(-1)! - TAIL_LENGTH : FIRST_PAIR_X
  // Has to happen before the categories are written, since they get the same object and this would
  // overwrite their changes.
  Object.assign(bounds, {
    left: start,
    right: headLength + halfHeadHeight,
    top: -halfHeadHeight,
    bottom: halfHeadHeight,
  })
  // Categories 0 and 1 share the first position, 2 and 3 the second. The side must match the one
  // used for the layout above; -1 is up, as y grows downwards in SVG.
  const categoriesSvg = categories.map((category, index) =>
    writeCategory(category, pairPositions[index >> 1]!, index % 2 === 0 ? -1 : 1, smallSize, bounds),
  )
  // Flat on the left, where the spine arrives, with a half circle on the right.
  const head = formatSvgNumbers`M0,${-halfHeadHeight}H${headLength}A${halfHeadHeight},${halfHeadHeight} 0 0 1 ${headLength},${halfHeadHeight}H0Z`
  // The line stops 7 short of the head to leave room for the arrow, whose tip is at (0, 0).
  return [
    `<path class="kiva-ishikawa-spine" d="${formatSvgNumbers`M${start},0H-7`}" fill="none" stroke="var(--_l)"/>`,
    writeMarker('arrow_point', 0, 0, 1, 0, 'var(--_l)'),
    ...categoriesSvg,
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

/** Returns the x coordinates where the pairs of categories meet the spine, starting at the head. */
function placePairs(categories: readonly FishboneCategoryLayout[]): number[] {
  const pairs: number[] = []
  for (let upper = 0; upper < categories.length; upper += 2) {
    // Two places back is the neighbour on the same side. The space needed is its reach plus half
    // of this box; a missing last category counts as a box of width 0.
    const distanceToPrevious = (index: number) => {
      const before = categories[index - 2]
      return before ? before.reach + (categories[index]?.boxW ?? 0) / 2 : 0
    }
    // The more demanding side decides for both. If the sides need 110 and 90, the second pair is
    // at -34 - 110 - 26 = -170.
    const distance = Math.max(distanceToPrevious(upper), distanceToPrevious(upper + 1))
    pairs.push(upper === 0 ? FIRST_PAIR_X : pairs.at(-1)! - distance - PAIR_GAP)
  }
  return pairs
}

// Writes a commit: its dot, its id and its tags.
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { formatSvgNumbers, pathElement, rectElement } from '../../shapes/shapeSvgElements.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { CommitType } from './gitRepository.ts'
import type { GitGraphDirection } from './parseGitGraph.ts'
import { COMMIT_DOT_RADIUS, COMMIT_TO_TAG_GAP, type PlacedCommit, tagBoxWidth } from './placeCommits.ts'

/** Enlarges the drawing, if necessary, so that it contains this area. */
export type ExpandDrawingBounds = (left: number, top: number, right: number, bottom: number) => void

/**
 * Indexed by CommitType, so the order must match the numeric values of the enum.
 */
const TYPE_NAMES = ['normal', 'reverse', 'highlight', 'merge', 'cherry-pick']
const BACKGROUND = 'var(--_bg)'

/**
 * Two types are in play: the drawn type, which a custom type overrides, decides the shape and the
 * main class, while the commit's own type decides on the tooltip.
 */
export function writeCommit(
  placedCommit: PlacedCommit,
  x: number,
  y: number,
  direction: GitGraphDirection,
  isRotated: boolean,
  expandBounds: ExpandDrawingBounds,
): string {
  const { commit, label, tags } = placedCommit
  const { type, customType: drawnType = type, message, id } = commit
  // The messages of merges and cherry-picks are generated, so they are not worth a tooltip.
  const title = message && type <= CommitType.HIGHLIGHT ? `<title>${decodeAndEscape(message)}</title>` : ''
  // Covers the largest shape, the highlight square with its side of 16. The round dots reach only
  // 7 from the center.
  expandBounds(x - 8, y - 8, x + 8, y + 8)
  // Such a commit looks like its custom type but keeps the merge class as well, for example
  // `kiva-commit-highlight kiva-commit-merge`.
  const isMergeWithCustomType = type === CommitType.MERGE && drawnType !== type
  const content = [
    title,
    writeDot(drawnType, x, y, seriesColor(placedCommit.lane)),
    label?.lines.length ? writeId(label, x, y, direction, isRotated, expandBounds) : '',
    writeTags(tags, x, y, direction === 'LR', expandBounds),
  ]
  const classes = `kiva-commit kiva-commit-${TYPE_NAMES[drawnType]}${isMergeWithCustomType ? ' kiva-commit-merge' : ''}`
  return `<g class="${classes}" data-id="${decodeAndEscape(id)}">${content.join('')}</g>`
}

function writeDot(type: CommitType, x: number, y: number, color: string): string {
  const dot = (radius: number, attrs: string, cx = x, cy = y) =>
    `<circle ${formatSvgNumbers`cx="${cx}" cy="${cy}" r="${radius}"`}${attrs}/>`
  const fill = ` fill="${color}"`
  if (type === CommitType.HIGHLIGHT) return rectElement(x - 8, y - 8, 16, 16, ` rx="2"${fill}`)
  // The ring's radius of 6 plus half its stroke makes 7, the same outer size as a plain dot.
  if (type === CommitType.MERGE)
    return dot(6, ` fill="${BACKGROUND}" stroke="${color}" stroke-width="2"`) + dot(2.5, fill)
  const plainDot = dot(COMMIT_DOT_RADIUS, fill)
  if (type === CommitType.REVERSE) {
    const cross = formatSvgNumbers`M${x - 3},${y - 3}l6,6M${x - 3},${y + 3}l6,-6`
    return `${plainDot}${pathElement(cross, ` fill="none" stroke="${BACKGROUND}" stroke-width="1.5" stroke-linecap="round"`)}`
  }
  if (type !== CommitType.CHERRY_PICK) return plainDot
  // Two stalks meet at the upper right, and a cherry hangs below each lower end. All of it stays
  // inside the plain dot, on which it is drawn in the background color.
  const stalks = formatSvgNumbers`M${x - 2.6},${y + 1}L${x + 0.8},${y - 4.2}L${x + 2.6},${y + 1}`
  const cherry = (cx: number) => dot(1.8, ` fill="${BACKGROUND}"`, cx, y + 2.2)
  return `${plainDot}${pathElement(stalks, ` fill="none" stroke="${BACKGROUND}" stroke-linejoin="round"`)}${cherry(x - 2.6)}${cherry(x + 2.6)}`
}

/** Writes the id next to the dot or below it. A rotated id ends at the dot. */
function writeId(
  label: LabelBlock,
  x: number,
  y: number,
  direction: GitGraphDirection,
  isRotated: boolean,
  expandBounds: ExpandDrawingBounds,
): string {
  const { width: w, height: h } = label
  const isHorizontal = direction === 'LR'
  // The rotation applies to the group, so the background turns together with the text. The
  // background is 2 wider than the text on each side, but 2 shorter at the top and bottom.
  const write = (cx: number, cy: number, rotation = '') => {
    const backgroundRect = rectElement(
      cx - w / 2 - 2,
      cy - h / 2 + 2,
      w + 4,
      h - 4,
      ` rx="3" fill="${BACKGROUND}"`,
    )
    return `<g class="kiva-commit-label"${rotation}>${backgroundRect}${writeLabelText(label, cx, cy, '')}</g>`
  }
  // The gap of 6 must match the reach that measureCommit reserves for labels that aren't rotated.
  if (!isRotated) {
    const [cx, cy] = isHorizontal
      ? [x, y + COMMIT_DOT_RADIUS + 6 + h / 2]
      : [x - COMMIT_DOT_RADIUS - 6 - w / 2, y]
    expandBounds(cx - w / 2, cy - h / 2, cx + w / 2, cy + h / 2)
    return write(cx, cy)
  }
  // At 45 degrees, half the text height covers this distance both horizontally and vertically.
  const half = (h * Math.SQRT1_2) / 2
  // The middle of the text's end edge. Adding `half` keeps the nearest corner 3 away from the dot.
  // In LR, a label of 40 by 12 reaches about 46.8 below the center, which equals the `labelExtent`
  // from measureCommit: 7 + 3 + 52 * 0.707.
  const [endX, endY] = isHorizontal
    ? [x + 3, y + COMMIT_DOT_RADIUS + 3 + half]
    : [x - COMMIT_DOT_RADIUS - 3 - half, y]
  const length = w * Math.SQRT1_2 + half
  // Later commits lie upwards in BT, so the text turns the other way and still extends towards
  // them, as it does in TB.
  const isUp = direction === 'BT'
  expandBounds(endX - length, endY - (isUp ? length : half), endX + half, endY + (isUp ? half : length))
  const rotation = formatSvgNumbers` transform="rotate(${isUp ? 45 : -45} ${endX} ${endY})"`
  // The text is placed with its end on the pivot, half its width to the left, so the rotation
  // leaves that end in place.
  return write(endX - w / 2, endY, rotation)
}

/** Stacks the tags above the dot or to its right. */
function writeTags(
  tags: readonly LabelBlock[],
  x: number,
  y: number,
  isHorizontal: boolean,
  expandBounds: ExpandDrawingBounds,
): string {
  // Distance from the center of the dot to the near edge of the next tag. The callback below
  // advances it, so tags must be visited from the dot outwards.
  let offset = COMMIT_DOT_RADIUS + COMMIT_TO_TAG_GAP
  // In LR the last tag sits nearest the dot, so that the stack reads from top to bottom in written
  // order. The result is reversed again below to keep that order in the SVG too.
  const tagsSvg = (isHorizontal ? tags.toReversed() : tags).map(tag => {
    const width = tagBoxWidth(tag)
    const half = tag.height / 2
    const left = isHorizontal ? x - width / 2 : x + offset
    const centerY = isHorizontal ? y - offset - half : y
    // The steps must equal those in measureCommit, which reserves the space. Two tags of height 14
    // in LR start 13 and 30 above the center.
    offset += isHorizontal ? tag.height + 3 : width + 4
    expandBounds(left, centerY - half, left + width, centerY + half)
    // The left end tapers to a point over a length of 7, and the hole sits where the taper ends.
    const outline = formatSvgNumbers`M${left},${centerY}L${left + 7},${centerY - half}H${left + width}V${centerY + half}H${left + 7}Z`
    const hole = `<circle ${formatSvgNumbers`cx="${left + 7}" cy="${centerY}"`} r="1.5" fill="var(--_b)"/>`
    // The text begins 11 from the point and leaves 6 on the right, as tagBoxWidth assumes.
    const text = writeLabelText(tag, left + 11 + tag.width / 2, centerY, ' fill="var(--_fg)"')
    const box = pathElement(outline, ' fill="var(--_s)" stroke="var(--_b)" stroke-linejoin="round"')
    return `<g class="kiva-tag">${box}${hole}${text}</g>`
  })
  return (isHorizontal ? tagsSvg.toReversed() : tagsSvg).join('')
}

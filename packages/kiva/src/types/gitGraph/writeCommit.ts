// A commit: its dot, its id and its tags.
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape } from '../../drawing/escape.ts'
import { outlinePath, path, rectAt } from '../../shapes/outlines.ts'
import type { LabelBlock } from '../../text/label.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { GitDirection } from './parseGitGraph.ts'
import { DOT, type PlacedCommit, TAG_GAP, tagBoxWidth } from './placeCommits.ts'
import { CommitType } from './repository.ts'

/** Notes what is drawn, so that the drawing has room for it. */
export type Extend = (left: number, top: number, right: number, bottom: number) => void

const NAMES = ['normal', 'reverse', 'highlight', 'merge', 'cherry-pick']
const PAPER = 'var(--_bg)'

export function writeCommit(
  placed: PlacedCommit,
  x: number,
  y: number,
  direction: GitDirection,
  isTurned: boolean,
  extend: Extend,
): string {
  const { commit, label, tags } = placed
  const { type, customType: drawn = type, message, id } = commit
  const title = message && type <= CommitType.HIGHLIGHT ? `<title>${decodeAndEscape(message)}</title>` : ''
  extend(x - 8, y - 8, x + 8, y + 8)
  const isMerge = type === CommitType.MERGE && drawn !== type
  const content = [
    title,
    writeDot(drawn, x, y, seriesColor(placed.lane)),
    label?.lines.length ? writeId(label, x, y, direction, isTurned, extend) : '',
    writeTags(tags, x, y, direction === 'LR', extend),
  ]
  const classes = `kiva-commit kiva-commit-${NAMES[drawn]}${isMerge ? ' kiva-commit-merge' : ''}`
  return `<g class="${classes}" data-id="${decodeAndEscape(id)}">${content.join('')}</g>`
}

function writeDot(type: CommitType, x: number, y: number, color: string): string {
  const dot = (radius: number, attrs: string, cx = x, cy = y) =>
    `<circle ${path`cx="${cx}" cy="${cy}" r="${radius}"`}${attrs}/>`
  const fill = ` fill="${color}"`
  if (type === CommitType.HIGHLIGHT) return rectAt(x - 8, y - 8, 16, 16, ` rx="2"${fill}`)
  if (type === CommitType.MERGE)
    return dot(6, ` fill="${PAPER}" stroke="${color}" stroke-width="2"`) + dot(2.5, fill)
  const whole = dot(DOT, fill)
  if (type === CommitType.REVERSE) {
    const cross = path`M${x - 3},${y - 3}l6,6M${x - 3},${y + 3}l6,-6`
    return `${whole}${outlinePath(cross, ` fill="none" stroke="${PAPER}" stroke-width="1.5" stroke-linecap="round"`)}`
  }
  if (type !== CommitType.CHERRY_PICK) return whole
  const stalks = path`M${x - 2.6},${y + 1}L${x + 0.8},${y - 4.2}L${x + 2.6},${y + 1}`
  const cherry = (cx: number) => dot(1.8, ` fill="${PAPER}"`, cx, y + 2.2)
  return `${whole}${outlinePath(stalks, ` fill="none" stroke="${PAPER}" stroke-linejoin="round"`)}${cherry(x - 2.6)}${cherry(x + 2.6)}`
}

/** Beside or below the dot, or turned so that it ends there. */
function writeId(
  label: LabelBlock,
  x: number,
  y: number,
  direction: GitDirection,
  isTurned: boolean,
  extend: Extend,
): string {
  const { width: w, height: h } = label
  const isLevel = direction === 'LR'
  const write = (cx: number, cy: number, turn = '') => {
    const plate = rectAt(cx - w / 2 - 2, cy - h / 2 + 2, w + 4, h - 4, ` rx="3" fill="${PAPER}"`)
    return `<g class="kiva-commit-label"${turn}>${plate}${writeLabelText(label, cx, cy, '')}</g>`
  }
  if (!isTurned) {
    const [cx, cy] = isLevel ? [x, y + DOT + 6 + h / 2] : [x - DOT - 6 - w / 2, y]
    extend(cx - w / 2, cy - h / 2, cx + w / 2, cy + h / 2)
    return write(cx, cy)
  }
  const half = (h * Math.SQRT1_2) / 2
  const [endX, endY] = isLevel ? [x + 3, y + DOT + 3 + half] : [x - DOT - 3 - half, y]
  const length = w * Math.SQRT1_2 + half
  const isUp = direction === 'BT'
  extend(endX - length, endY - (isUp ? length : half), endX + half, endY + (isUp ? half : length))
  const turn = path` transform="rotate(${isUp ? 45 : -45} ${endX} ${endY})"`
  return write(endX - w / 2, endY, turn)
}

/** A stack that begins at the dot: above it, or to its right. */
function writeTags(
  tags: readonly LabelBlock[],
  x: number,
  y: number,
  isLevel: boolean,
  extend: Extend,
): string {
  let offset = DOT + TAG_GAP
  const written = (isLevel ? tags.toReversed() : tags).map(tag => {
    const width = tagBoxWidth(tag)
    const half = tag.height / 2
    const left = isLevel ? x - width / 2 : x + offset
    const middle = isLevel ? y - offset - half : y
    offset += isLevel ? tag.height + 3 : width + 4
    extend(left, middle - half, left + width, middle + half)
    const outline = path`M${left},${middle}L${left + 7},${middle - half}H${left + width}V${middle + half}H${left + 7}Z`
    const hole = `<circle ${path`cx="${left + 7}" cy="${middle}"`} r="1.5" fill="var(--_b)"/>`
    const text = writeLabelText(tag, left + 11 + tag.width / 2, middle, ' fill="var(--_fg)"')
    const box = outlinePath(outline, ' fill="var(--_s)" stroke="var(--_b)" stroke-linejoin="round"')
    return `<g class="kiva-tag">${box}${hole}${text}</g>`
  })
  return (isLevel ? written.toReversed() : written).join('')
}

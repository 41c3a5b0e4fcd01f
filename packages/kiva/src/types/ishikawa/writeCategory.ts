// Writes a category of a fishbone: its bone with an arrow to the spine, its causes and its box.
import { decodeAndEscape, withCornerRadius } from '../../drawing/escapeXml.ts'
import { formatSvgNumbers, rectElement } from '../../shapes/shapeSvgElements.ts'
import { markerLength, writeMarker } from '../../svg/edgeMarkersAndLabels.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import {
  FISHBONE_LABEL_GAP,
  FISHBONE_SLOPE,
  type FishboneCategoryLayout,
  isHorizontalBone,
} from './layoutBones.ts'

export interface FishboneBounds {
  left: number
  right: number
  top: number
  bottom: number
}

/**
 * Length of a sloping bone for each unit of height. Dividing by it turns a length along the bone
 * into a height, and (slope, 1) into a vector of length 1.
 */
const LENGTH_PER_RISE = Math.hypot(FISHBONE_SLOPE, 1)

/**
 * `side` is -1 above the spine and 1 below it. `spineX` is the point where the category meets the spine. Expands
 * `bounds` to include the category.
 */
export function writeCategory(
  { node, label, boxW, boxH, bones, rise }: FishboneCategoryLayout,
  spineX: number,
  side: 1 | -1,
  causeFontSize: number,
  bounds: FishboneBounds,
): string {
  // `height` is a distance from the spine without a sign, so both sides share this formula. Bones
  // lean to the left as they move away from the spine.
  const xAt = (at: number, height: number) => spineX + at - FISHBONE_SLOPE * height
  const arrowHeight = markerLength('arrow_point') / LENGTH_PER_RISE
  // The bone starts at the back of the arrow instead of at the spine, so that the line doesn't run
  // under the arrow's tip.
  let bonesPath = formatSvgNumbers`M${spineX - arrowHeight * FISHBONE_SLOPE},${side * arrowHeight}L${xAt(0, rise)},${side * rise}`
  let causes = ''
  for (const bone of bones) {
    const y = side * bone.rise
    const end = xAt(bone.textEnd, bone.rise)
    // A horizontal bone runs below or above nothing but its own text: it starts on its parent and
    // ends a gap after the text.
    if (isHorizontalBone(bone))
      bonesPath += formatSvgNumbers`M${xAt(bone.at, bone.rise)},${y}H${end + FISHBONE_LABEL_GAP}`
    else {
      // Other bones start at the height of their parent and keep the same `at`, which makes them
      // parallel to the bone of the category.
      const parentRise = bones[bone.parent]!.rise
      bonesPath += formatSvgNumbers`M${xAt(bone.at, parentRise)},${side * parentRise}L${xAt(bone.at, bone.rise)},${y}`
    }
    const textFill = bone.depth > 2 ? ' fill="var(--_m)"' : ''
    causes += writeLabelText(bone.label, end - bone.label.width / 2, y, textFill)
    // `end` is the right edge of the text, so the left edge is a full label width before it. Long
    // causes can reach further left than the box.
    bounds.left = Math.min(bounds.left, end - bone.label.width)
  }
  const boxX = xAt(0, rise)
  // The center is half a box height beyond the end of the bone, so the bone touches the edge of
  // the box.
  const boxY = side * (rise + boxH / 2)
  bounds.left = Math.min(bounds.left, boxX - boxW / 2)
  bounds.right = Math.max(bounds.right, boxX + boxW / 2)
  bounds.top = Math.min(bounds.top, boxY - boxH / 2)
  bounds.bottom = Math.max(bounds.bottom, boxY + boxH / 2)
  const boxAttrs = withCornerRadius(' fill="var(--_s)" stroke="var(--_b)"')
  // The direction of the arrow points to the spine: down for side -1 and up for side 1. Without
  // causes, the empty string adds no group.
  return [
    `<g class="kiva-ishikawa-category" data-id="${decodeAndEscape(node.text)}">`,
    `<path class="kiva-ishikawa-bones" d="${bonesPath}" fill="none" stroke="var(--_l)"/>`,
    writeMarker(
      'arrow_point',
      spineX,
      0,
      FISHBONE_SLOPE / LENGTH_PER_RISE,
      -side / LENGTH_PER_RISE,
      'var(--_l)',
    ),
    rectElement(boxX - boxW / 2, boxY - boxH / 2, boxW, boxH, boxAttrs),
    writeLabelText(label, boxX, boxY, ' class="kiva-label"'),
    causes && `<g class="kiva-ishikawa-causes" font-size="${causeFontSize}">${causes}</g>`,
    '</g>',
  ].join('')
}

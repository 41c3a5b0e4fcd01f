// Writes one category of a fishbone: its bone with an arrow into the spine, its causes and its box.
import { decodeAndEscape, withCornerRadius } from '../../drawing/escape.ts'
import { path, rectAt } from '../../shapes/outlines.ts'
import { markerLength, writeMarker } from '../../svg/edges.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { type CategoryLayout, isLevel, LABEL_GAP, SLOPE } from './layoutBones.ts'

export interface Bounds {
  left: number
  right: number
  top: number
  bottom: number
}

const LENGTH = Math.hypot(SLOPE, 1)

/** `side` is -1 above the spine and 1 below it, `spineX` where the category meets it. Widens `bounds`. */
export function writeCategory(
  { node, label, boxW, boxH, bones, rise }: CategoryLayout,
  spineX: number,
  side: 1 | -1,
  causeSize: number,
  bounds: Bounds,
): string {
  const x = (at: number, height: number) => spineX + at - SLOPE * height
  const tip = markerLength('arrow_point') / LENGTH
  let data = path`M${spineX - tip * SLOPE},${side * tip}L${x(0, rise)},${side * rise}`
  let causes = ''
  for (const bone of bones) {
    const y = side * bone.rise
    const end = x(bone.textEnd, bone.rise)
    if (isLevel(bone)) data += path`M${x(bone.at, bone.rise)},${y}H${end + LABEL_GAP}`
    else {
      const from = bones[bone.parent]!.rise
      data += path`M${x(bone.at, from)},${side * from}L${x(bone.at, bone.rise)},${y}`
    }
    const ink = bone.depth > 2 ? ' fill="var(--_m)"' : ''
    causes += writeLabelText(bone.label, end - bone.label.width / 2, y, ink)
    bounds.left = Math.min(bounds.left, end - bone.label.width)
  }
  const boxX = x(0, rise)
  const boxY = side * (rise + boxH / 2)
  bounds.left = Math.min(bounds.left, boxX - boxW / 2)
  bounds.right = Math.max(bounds.right, boxX + boxW / 2)
  bounds.top = Math.min(bounds.top, boxY - boxH / 2)
  bounds.bottom = Math.max(bounds.bottom, boxY + boxH / 2)
  const boxAttrs = withCornerRadius(' fill="var(--_s)" stroke="var(--_b)"')
  return [
    `<g class="kiva-ishikawa-category" data-id="${decodeAndEscape(node.text)}">`,
    `<path class="kiva-ishikawa-bones" d="${data}" fill="none" stroke="var(--_l)"/>`,
    writeMarker('arrow_point', spineX, 0, SLOPE / LENGTH, -side / LENGTH, 'var(--_l)'),
    rectAt(boxX - boxW / 2, boxY - boxH / 2, boxW, boxH, boxAttrs),
    writeLabelText(label, boxX, boxY, ' class="kiva-label"'),
    causes && `<g class="kiva-ishikawa-causes" font-size="${causeSize}">${causes}</g>`,
    '</g>',
  ].join('')
}

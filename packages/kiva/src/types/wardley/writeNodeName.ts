// Writes the names of components and anchors without covering other parts of the map.
import { clampToRange } from '../../reading/config.ts'
import { rectAroundCenter } from '../../scene/diagramBackgrounds.ts'
import { textHaloAttrs } from '../../svg/edgeAndTitleContrast.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { MAP_TEXT_MARGIN, type WardleyMapCanvas } from './mapCanvas.ts'
import { inertiaBarX, nodeRadius, PIPELINE_BOX_HEIGHT, type PlacedWardleyNode } from './placeWardleyNodes.ts'
import type { MapPoint, WardleyNode } from './wardleyModel.ts'

/** Width at which long names are wrapped, as a multiple of the font size. */
const WRAP_WIDTH_EM = 8

const clampOffset = (value: number | undefined) =>
  value === undefined ? undefined : clampToRange(value, -5000, 5000)

/**
 * Reserves the areas of everything that can't be moved: symbols, anchors, and names whose position the text specifies.
 * All other names use the remaining space.
 */
export function markNodeAreasAsOccupied(nodes: Iterable<PlacedWardleyNode>, canvas: WardleyMapCanvas): void {
  for (const placedNode of nodes) {
    const { node, name, isAnchor, x, y } = placedNode
    const diameter = 2 * nodeRadius(placedNode)
    if (!isAnchor) canvas.occupiedAreas.add(x, y, diameter, diameter)
    if (node.inertia) canvas.occupiedAreas.add(inertiaBarX(placedNode) + 2, y, 4, 12)
    const userPosition = userNamePosition(placedNode)
    if (isAnchor) moveAboveOtherNames(placedNode, canvas)
    const anchorPosition = anchorNamePosition(placedNode)
    if (isAnchor) canvas.occupiedAreas.add(anchorPosition.x, anchorPosition.y, name.width, name.height)
    else if (userPosition) canvas.reserveTextArea(name, userPosition.x, userPosition.y)
  }
}

/** Moves an anchor up by one line if its name would run together with another one, as on narrow maps. */
function moveAboveOtherNames(anchor: PlacedWardleyNode, { occupiedAreas }: WardleyMapCanvas): void {
  const { x, y } = anchorNamePosition(anchor)
  const { width, height, lineHeight } = anchor.name
  const isRowFree = (up: number) => occupiedAreas.isAreaFree(x, y - up, width + 2 * MAP_TEXT_MARGIN, height)
  if (!isRowFree(0) && isRowFree(lineHeight)) anchor.y -= lineHeight
}

const anchorNamePosition = ({ node, x, y }: PlacedWardleyNode): MapPoint => ({
  x: x + (clampOffset(node.labelOffsetX) ?? 0),
  y: y + (clampOffset(node.labelOffsetY) ?? -3),
})

const nameGap = ({ sourceStrategy }: WardleyNode) => (sourceStrategy ? 18 : 8)

/** Returns the position that the text specifies for the name of a component: the left end of its baseline. */
function userNamePosition({ node, x, y }: PlacedWardleyNode): MapPoint | undefined {
  const [dx, dy] = [clampOffset(node.labelOffsetX), clampOffset(node.labelOffsetY)]
  if (dx === undefined && dy === undefined) return undefined
  return { x: x + (dx ?? nameGap(node)), y: y + (dy ?? -nameGap(node)) }
}

interface NamePosition {
  label: LabelBlock
  left: number
  baseline: number
  /** Whether a line runs through the name. The name then gets a halo. */
  isCrossed: boolean
}

/**
 * Uses the position that the text specifies, if there is one. Otherwise, looks for a free corner next to the component
 * that no link uses.
 */
export function nodeNameToSvg(placedNode: PlacedWardleyNode, canvas: WardleyMapCanvas): string {
  const { node, name, isAnchor, x } = placedNode
  const { labelSize } = canvas
  const attrs = ` class="kiva-label" font-size="${labelSize}"`
  if (isAnchor) {
    return centeredNameToSvg(name, anchorNamePosition(placedNode), ' font-weight="var(--_hw)"', canvas)
  }
  const userPosition = userNamePosition(placedNode)
  if (userPosition) return canvas.leftAlignedTextToSvg(name, userPosition.x, userPosition.y, attrs)
  if (node.inPipeline) {
    const { label, middle } = findPipelineNamePosition(placedNode, canvas)
    canvas.occupiedAreas.add(x, middle, label.width + 2 * MAP_TEXT_MARGIN, label.height)
    return centeredNameToSvg(label, { x, y: middle }, '', canvas)
  }
  const { label, left, baseline, isCrossed } = findNamePosition(placedNode, canvas)
  canvas.reserveTextArea(label, left, baseline)
  const halo = isCrossed
    ? canvas.leftAlignedTextToSvg(
        label,
        left,
        baseline,
        `${textHaloAttrs('var(--_bg)')} font-size="${labelSize}"`,
      )
    : ''
  return halo + canvas.leftAlignedTextToSvg(label, left, baseline, attrs)
}

/** Adds a halo if a line runs through the name. */
function centeredNameToSvg(
  name: LabelBlock,
  { x, y }: MapPoint,
  weight: string,
  canvas: WardleyMapCanvas,
): string {
  const font = ` font-size="${canvas.labelSize}"${weight}`
  const h = name.height - name.lineHeight + canvas.labelSize
  const halo = canvas.isAreaCrossedByLine(rectAroundCenter({ x, y, w: name.width, h }))
    ? canvas.centeredTextToSvg(name, x, y, textHaloAttrs('var(--_bg)') + font)
    : ''
  return halo + canvas.centeredTextToSvg(name, x, y, ` class="kiva-label"${font}`)
}

const MAX_ROWS = 4

/**
 * Looks for a free row below or above the pipeline. Components in a pipeline can be so close to each other that their
 * names don't fit in the same row.
 */
function findPipelineNamePosition({ node, name, x, y }: PlacedWardleyNode, canvas: WardleyMapCanvas) {
  const away = PIPELINE_BOX_HEIGHT / 2 + 4
  const wrapped = canvas.layoutText(node.label, canvas.labelSize, WRAP_WIDTH_EM * canvas.labelSize)
  const findFreeRow = (side: 1 | -1, from: number, to: number, isOpen: (down: number) => boolean) => {
    for (let row = from; row < to; row++)
      for (const label of [name, wrapped]) {
        const down = row * name.lineHeight
        const middle = y + side * (away + down + label.height / 2)
        if (canvas.occupiedAreas.isAreaFree(x, middle, label.width, label.height) && isOpen(down))
          return { label, middle }
      }
    return undefined
  }
  const anyRow = () => true
  // If another component is between a component and its name, the name would seem to belong to the other component.
  const isUnobstructed = (down: number) => canvas.occupiedAreas.isAreaFree(x, y + away + down / 2, 4, down)
  return (
    findFreeRow(1, 0, 1, anyRow) ??
    findFreeRow(1, 1, MAX_ROWS, isUnobstructed) ??
    findFreeRow(-1, 0, 1, anyRow) ??
    findFreeRow(1, 1, MAX_ROWS, anyRow) ?? { label: name, middle: y + away + name.height / 2 }
  )
}

function findNamePosition(
  { node, name, usedQuadrants, x, y }: PlacedWardleyNode,
  canvas: WardleyMapCanvas,
): NamePosition {
  const { labelSize } = canvas
  const gap = nameGap(node)
  // If a long name doesn't fit, try again with several lines, or a little further away.
  for (const limit of [0, WRAP_WIDTH_EM * labelSize]) {
    const label = limit === 0 ? name : canvas.layoutText(node.label, labelSize, limit)
    const extraLinesHeight = label.height - label.lineHeight
    const [leftOfNode, rightOfNode, centeredLeft] = [x - gap - label.width, x + gap, x - label.width / 2]
    const [above, below] = [y - gap, y + gap + 0.75 * labelSize]
    const centeredBaseline = y + 0.35 * labelSize - extraLinesHeight / 2
    const corners = [
      [rightOfNode, above],
      [rightOfNode, below],
      [leftOfNode, above],
      [leftOfNode, below],
    ] as const
    const isUsed = (corner: number) => (usedQuadrants & (1 << corner)) > 0
    const positions = [
      ...corners.filter((_, corner) => !isUsed(corner)),
      ...corners.filter((_, corner) => isUsed(corner)),
      ...([
        [rightOfNode, centeredBaseline],
        [leftOfNode, centeredBaseline],
        [centeredLeft, below],
        [centeredLeft, above - extraLinesHeight],
      ] as const),
    ]
    let crossedPosition: NamePosition | undefined
    for (const [left, baseline] of positions) {
      if (!canvas.isTextAreaFree(label, left, baseline)) continue
      const isCrossed = canvas.isTextCrossedByLine(label, left, baseline)
      if (!isCrossed) return { label, left, baseline, isCrossed }
      crossedPosition ??= { label, left, baseline, isCrossed }
    }
    if (crossedPosition) return crossedPosition
    for (const down of [labelSize, 2 * labelSize])
      for (const left of [rightOfNode, leftOfNode])
        for (const baseline of [below + down, above - extraLinesHeight - down])
          if (canvas.isTextAreaFree(label, left, baseline))
            return { label, left, baseline, isCrossed: canvas.isTextCrossedByLine(label, left, baseline) }
  }
  return { label: name, left: x + gap, baseline: y - gap, isCrossed: true }
}

// Draws a git graph: a lane for each branch, a dot for each commit, and the lines between the commits.
import type { DiagramConfig, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { seriesInkAttr } from '../../drawing/renderContext.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { layoutTitledDrawing, wrapInSvgGroup, writeSvgRoot } from '../../svg/root.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutTitleAbove } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { GitGraphDirection, GitGraphModel } from './parseGitGraph.ts'
import { type BranchLane, placeCommits } from './placeCommits.ts'
import { readGitGraphSettings } from './settings.ts'
import { type ExpandDrawingBounds, writeCommit } from './writeCommit.ts'
import { writeEdges } from './writeEdges.ts'

const TITLE_GAP = 16
/** How far lanes extend before the first commit and after the last one. */
const LANE_OVERHANG = 20

/**
 * If the callback gets `topDown`, the graph is drawn as TB whatever its own direction is. Each
 * call places the commits anew, because the space that labels and tags need along a lane depends
 * on the direction.
 */
export function renderGitGraph(
  model: GitGraphModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  const { direction } = model
  return narrowestDrawing(
    options,
    direction === 'LR',
    ({ topDown }) => drawGitGraph(model, config, options, topDown ? 'TB' : direction),
    { mayCompact: false },
  )
}

/**
 * The order of steps matters: writing the lanes and commits also enlarges the bounds, the title is
 * laid out for the resulting width, and only then are the final size and offset known.
 */
function drawGitGraph(
  model: GitGraphModel,
  config: DiagramConfig,
  options: RenderOptions,
  direction: GitGraphDirection,
): SvgDrawing {
  const { measurer, fontSize, padding } = resolveDrawingSettings(options)
  const settings = readGitGraphSettings(config, fontSize)
  const { lanes, commits, last: lastPosition } = placeCommits(model, direction, settings, measurer)
  // The bounds start inverted, so the first area reported replaces all four values.
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  const expandBounds: ExpandDrawingBounds = (x0, y0, x1, y1) => {
    left = Math.min(left, x0)
    top = Math.min(top, y0)
    right = Math.max(right, x1)
    bottom = Math.max(bottom, y1)
  }
  // Placement works with positions along and across the lanes, and this is where they become
  // coordinates. A commit at 44 along lane position 0 lands at (44, 0) in LR, (0, 44) in TB and
  // (0, -44) in BT. Negative values are fine, since the whole drawing is translated at the end.
  const toXY = (along: number, across: number): [x: number, y: number] => {
    if (direction === 'LR') return [along, across]
    return [across, direction === 'TB' ? along : -along]
  }
  const formatPoint = (along: number, across: number) => toXY(along, across).map(formatNumber).join()

  const branches = settings.showBranches
    ? lanes.map((lane, slot) => writeLane(lane, slot, lastPosition, direction, toXY, expandBounds)).join('')
    : ''
  const dots = commits.map(commit => {
    const [x, y] = toXY(commit.along, lanes[commit.lane]!.across)
    return writeCommit(commit, x, y, direction, settings.rotateCommitLabel, expandBounds)
  })
  // Without commits and with branches hidden, nothing has reported an area. The infinite bounds
  // must become zero before the width is computed from them.
  if (left > right) expandBounds(0, 0, 0, 0)

  const title = layoutTitleAbove(right - left, model.title, measurer, fontSize)
  const bounds = { left, top, right, bottom }
  const { width, height, translateX, translateY, titleSvg } = layoutTitledDrawing(
    title,
    TITLE_GAP,
    padding,
    bounds,
  )
  // Later groups are painted over earlier ones: edges cover the lane lines, and dots cover the
  // ends of the edges.
  const layers = [
    wrapInSvgGroup('branches', ` fill="none" font-size="${settings.branchFontSize}"`, branches),
    wrapInSvgGroup(
      'edges',
      ' fill="none" stroke-width="2" stroke-linecap="round"',
      writeEdges(commits, lanes, formatPoint),
    ),
    wrapInSvgGroup('commits', ` font-size="${settings.commitFontSize}" fill="var(--_m)"`, dots.join('')),
  ]
  const content = `${titleSvg}<g transform="${formatSvgNumbers`translate(${translateX},${translateY})`}">${layers.join('')}</g>`
  const svg = writeSvgRoot('gitGraph', width, height, fontSize, options, model, content)
  return { svg, width, height, links: [] }
}

/** Writes a dashed line behind the commits of a branch, with the branch's name at its start. */
function writeLane(
  { name, label, across }: BranchLane,
  colorSlot: number,
  lastPosition: number,
  direction: GitGraphDirection,
  toXY: (along: number, across: number) => [number, number],
  expandBounds: ExpandDrawingBounds,
): string {
  // The slot is the lane's index, which writeCommit also uses for its color, so a branch and its
  // dots match.
  const color = seriesColor(colorSlot)
  // All lanes span the same length, however few commits they have. If the last commit is at 88,
  // each runs from -20 to 108.
  const start = toXY(-LANE_OVERHANG, across)
  const end = toXY(lastPosition + LANE_OVERHANG, across)
  for (const [x, y] of [start, end]) expandBounds(x, y, x, y)
  const line = formatSvgNumbers`M${start[0]},${start[1]}L${end[0]},${end[1]}`
  let content = `<path class="kiva-lane" d="${line}" stroke="${color}" stroke-dasharray="2 4"/>`
  if (label.lines.length > 0) {
    // These margins must agree with placeLanes, which reserves half the label plus 8 across
    // vertical lanes and plus 2 across horizontal ones.
    const [w, h] = [label.width + 16, label.height + 4]
    // Centers the box so that it ends exactly where the line starts. In LR, a label 40 wide has a
    // box 56 wide, centered at -48 and reaching from -76 to -20.
    const [x, y] = toXY(-LANE_OVERHANG - (direction === 'LR' ? w : h) / 2, across)
    expandBounds(x - w / 2, y - h / 2, x + w / 2, y + h / 2)
    const box = formatSvgNumbers`x="${x - w / 2}" y="${y - h / 2}" width="${w}" height="${h}"`
    const textFill = seriesInkAttr(colorSlot) || ' fill="var(--_bg)"'
    content +=
      `<rect ${box} fill="${color}" style="rx:var(--_r)"/>` +
      writeLabelText(label, x, y, ` class="kiva-label"${textFill}`)
  }
  return `<g class="kiva-branch" data-id="${decodeAndEscape(name)}">${content}</g>`
}

// Draws a history: a lane for each branch, a dot for each commit, and the lines between them.
import type { DiagramConfig, Drawing, RenderOptions } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { seriesInkAttr } from '../../drawing/current.ts'
import { decodeAndEscape } from '../../drawing/escape.ts'
import { narrowestDrawing } from '../../render/narrowest.ts'
import { path } from '../../shapes/outlines.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { frameUnderTitle, layer, writeSvgRoot } from '../../svg/root.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { GitDirection, GitGraphModel } from './parseGitGraph.ts'
import { type Lane, placeCommits } from './placeCommits.ts'
import { readSettings } from './settings.ts'
import { type Extend, writeCommit } from './writeCommit.ts'
import { writeEdges } from './writeEdges.ts'

const TITLE_GAP = 16
/** How far lanes go on before the first commit and behind the last one. */
const LANE_END = 20

export function renderGitGraph(model: GitGraphModel, config: DiagramConfig, options: RenderOptions): Drawing {
  const { direction } = model
  return narrowestDrawing(
    options,
    direction === 'LR',
    ({ topDown }) => drawGitGraph(model, config, options, topDown ? 'TB' : direction),
    { mayCompact: false },
  )
}

function drawGitGraph(
  model: GitGraphModel,
  config: DiagramConfig,
  options: RenderOptions,
  direction: GitDirection,
): Drawing {
  const { measurer, fontSize, padding } = drawingBasics(options)
  const settings = readSettings(config, fontSize)
  const { lanes, commits, last } = placeCommits(model, direction, settings, measurer)
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity]
  const extend: Extend = (x0, y0, x1, y1) => {
    left = Math.min(left, x0)
    top = Math.min(top, y0)
    right = Math.max(right, x1)
    bottom = Math.max(bottom, y1)
  }
  const placeOf = (along: number, across: number): [x: number, y: number] => {
    if (direction === 'LR') return [along, across]
    return [across, direction === 'TB' ? along : -along]
  }
  const point = (along: number, across: number) => placeOf(along, across).map(formatNumber).join()

  const branches = settings.showBranches
    ? lanes.map((lane, slot) => writeLane(lane, slot, last, direction, placeOf, extend)).join('')
    : ''
  const dots = commits.map(commit => {
    const [x, y] = placeOf(commit.along, lanes[commit.lane]!.across)
    return writeCommit(commit, x, y, direction, settings.rotateCommitLabel, extend)
  })
  if (left > right) extend(0, 0, 0, 0)

  const title = layoutBoldLabel(model.title, measurer, fontSize, 4000)
  const bounds = { left, top, right, bottom }
  const { width, height, x, y, heading } = frameUnderTitle(title, TITLE_GAP, padding, bounds)
  const layers = [
    layer('branches', ` fill="none" font-size="${settings.branchSize}"`, branches),
    layer('edges', ' fill="none" stroke-width="2" stroke-linecap="round"', writeEdges(commits, lanes, point)),
    layer('commits', ` font-size="${settings.commitSize}" fill="var(--_m)"`, dots.join('')),
  ]
  const content = `${heading}<g transform="${path`translate(${x},${y})`}">${layers.join('')}</g>`
  const svg = writeSvgRoot('gitGraph', width, height, fontSize, options, model, content)
  return { svg, width, height, links: [] }
}

/** A dashed line under all commits, with the branch's name where it begins. */
function writeLane(
  { name, label, across }: Lane,
  slot: number,
  last: number,
  direction: GitDirection,
  placeOf: (along: number, across: number) => [number, number],
  extend: Extend,
): string {
  const color = seriesColor(slot)
  const start = placeOf(-LANE_END, across)
  const end = placeOf(last + LANE_END, across)
  for (const [x, y] of [start, end]) extend(x, y, x, y)
  const line = path`M${start[0]},${start[1]}L${end[0]},${end[1]}`
  let content = `<path class="kiva-lane" d="${line}" stroke="${color}" stroke-dasharray="2 4"/>`
  if (label.lines.length > 0) {
    const [w, h] = [label.width + 16, label.height + 4]
    const [x, y] = placeOf(-LANE_END - (direction === 'LR' ? w : h) / 2, across)
    extend(x - w / 2, y - h / 2, x + w / 2, y + h / 2)
    const box = path`x="${x - w / 2}" y="${y - h / 2}" width="${w}" height="${h}"`
    const ink = seriesInkAttr(slot) || ' fill="var(--_bg)"'
    content +=
      `<rect ${box} fill="${color}" style="rx:var(--_r)"/>` +
      writeLabelText(label, x, y, ` class="kiva-label"${ink}`)
  }
  return `<g class="kiva-branch" data-id="${decodeAndEscape(name)}">${content}</g>`
}

// Draws a grammar: each rule is a track from one mark to another, with its name above.
import type { DiagramConfig, Drawing, RenderOptions } from '../../contract/options.ts'
import { decodeAndEscape, escapeXml } from '../../drawing/escape.ts'
import { BOLD } from '../../drawing/styleBits.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { narrowestDrawing } from '../../render/narrowest.ts'
import { path } from '../../shapes/outlines.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { writeSvgRoot, writeTitle } from '../../svg/root.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { railroadDisplayText } from './displayText.ts'
import { addTrackLine, drawRailroadBox, type RuleDrawing } from './drawBox.ts'
import { layoutRailroadExpression, type RailroadBox } from './layoutExpression.ts'
import { type RailroadLooks, readLooks } from './metrics.ts'
import type { RailroadModel } from './model.ts'

const TITLE_GAP = 16
/** Of the track, before and after what the rule says. */
const LEAD = 12
const GAP_BELOW_NAME = 6
const GAP_BETWEEN_RULES = 18

/** Where it is too wide, sequences go on below. */
export function renderRailroad(model: RailroadModel, config: DiagramConfig, options: RenderOptions): Drawing {
  return narrowestDrawing(options, false, ({ compact }) => drawRailroad(model, config, options, compact))
}

function drawRailroad(
  model: RailroadModel,
  config: DiagramConfig,
  options: RenderOptions,
  compact: boolean,
): Drawing {
  const basics = drawingBasics(options)
  const { measurer, fontSize, padding } = basics
  const looks = readLooks(config, basics, compact)
  const { metrics, nameSize, markerRadius } = looks
  const titleBudget = compact ? contentWidthBudget(options) : 4000
  const heading = layoutBoldLabel(model.title, measurer, fontSize, titleBudget)
  const budget = compact
    ? Math.max(80, (options.maxWidth ?? 0) - 2 * padding - 4 * markerRadius - 25)
    : Infinity
  const nameHeight = Math.round(1.5 * nameSize)

  let inner = heading.width
  let bottom = padding + heading.height
  let top = bottom + (heading.height > 0 ? TITLE_GAP : 0)
  let rules = ''
  for (const { name, definition } of model.rules) {
    const box = layoutRailroadExpression(definition, metrics, budget)
    const y = top + nameHeight + GAP_BELOW_NAME + box.up
    const nameY = top + nameHeight / 2 + 0.35 * nameSize
    const shownName = railroadDisplayText(name)
    const end = padding + 2 * markerRadius + 2 * LEAD + box.width
    const nameAttrs = path`x="${padding}" y="${nameY}" font-size="${nameSize}"`
    rules += `<g class="kiva-rule" data-id="${decodeAndEscape(name)}"><text class="kiva-rule-name" ${nameAttrs} font-weight="var(--_hw)" text-anchor="start">${escapeXml(shownName)}</text>${writeTrack(box, padding, y, looks)}</g>`
    inner = Math.max(inner, end + 2 * markerRadius - padding, measurer.width(shownName, nameSize, BOLD))
    bottom = y + box.down
    top = bottom + metrics.sep + GAP_BETWEEN_RULES
  }

  const width = Math.ceil(inner + 2 * padding)
  const height = Math.ceil(bottom + padding)
  const groupAttrs = path`transform="translate(0.5,0.5)" font-size="${metrics.size}" text-anchor="middle"`
  const content =
    writeTitle(heading, width / 2, padding + heading.height / 2) +
    (rules && `<g class="kiva-rules" ${groupAttrs}>${rules}</g>`)
  return {
    svg: writeSvgRoot('railroad', width, height, fontSize, options, model, content),
    width,
    height,
    links: [],
  }
}

/** A rule without its name. `x` is where its first mark begins. */
function writeTrack(box: RailroadBox, x: number, y: number, looks: RailroadLooks): string {
  const { metrics, markerRadius, strokeWidth } = looks
  const lineAttrs = strokeWidth > 0 ? path` stroke-width="${strokeWidth}"` : ''
  const start = x + 2 * markerRadius
  const boxEnd = start + LEAD + box.width
  const drawing: RuleDrawing = { track: '', arrowheads: '', nodes: '' }
  addTrackLine(drawing, start, y, start + LEAD)
  addTrackLine(drawing, boxEnd, y, boxEnd + LEAD)
  drawRailroadBox(drawing, { box, x: start + LEAD, y }, metrics, lineAttrs)
  const mark = (kind: string, cx: number) =>
    markerRadius > 0
      ? `<circle class="kiva-marker kiva-${kind}" ${path`cx="${cx}" cy="${y}" r="${markerRadius}"`} fill="var(--_l)"/>`
      : ''
  return [
    `<path class="kiva-edge kiva-track" d="${drawing.track}" fill="none" stroke="var(--_l)"${lineAttrs}/>`,
    drawing.arrowheads && `<path class="kiva-marker" d="${drawing.arrowheads}" fill="var(--_l)"/>`,
    mark('start', x + markerRadius),
    mark('end', boxEnd + LEAD + markerRadius),
    drawing.nodes,
  ].join('')
}

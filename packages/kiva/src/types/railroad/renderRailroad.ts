// Draws a grammar. Each rule is a track from a start mark to an end mark, with the name of the rule above.
import type { DiagramConfig, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { decodeAndEscape, escapeXml } from '../../drawing/escapeXml.ts'
import { BOLD_BIT } from '../../drawing/styleBits.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { addTrackLine, drawRailroadBox, type RailroadRuleSvg } from './drawRailroadBox.ts'
import { layoutRailroadExpression, type RailroadBox } from './layoutRailroadExpression.ts'
import { railroadDisplayText } from './railroadLabels.ts'
import type { RailroadModel } from './railroadModel.ts'
import { type RailroadStyle, readRailroadStyle } from './railroadSizes.ts'

const TITLE_GAP = 16
/** Length of the track between a mark and the first or last box. */
const TRACK_END_LENGTH = 12
const GAP_BELOW_NAME = 6
/**
 * Comes on top of the configured vertical distance: with its default of 10, rules are 28 apart.
 */
const GAP_BETWEEN_RULES = 18

/** If the drawing is too wide, sequences are split into several rows. */
export function renderRailroad(
  model: RailroadModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  return narrowestDrawing(options, false, ({ compact }) => drawRailroad(model, config, options, compact))
}

/**
 * Stacks the rules from top to bottom and takes the size of the drawing from the widest content
 * and the lowest box. Only the compact form limits the width of sequences; the other one lays them
 * out with an infinite width.
 */
function drawRailroad(
  model: RailroadModel,
  config: DiagramConfig,
  options: RenderOptions,
  compact: boolean,
): SvgDrawing {
  const settings = resolveDrawingSettings(options)
  const { measurer, fontSize, padding } = settings
  const style = readRailroadStyle(config, settings, compact)
  const { metrics, nameFontSize, markerRadius } = style
  const maxTitleWidth = compact ? contentWidthBudget(options) : 4000
  const heading = layoutBoldLabel(model.title, measurer, fontSize, maxTitleWidth)
  // What is left for the box of a rule: a limit of 300 with a padding of 8 and marks of radius 4
  // gives 300 - 16 - 16 - 25 = 243. The 25 has to cover both track ends of 12, so it must grow
  // with TRACK_END_LENGTH. The minimum of 80 keeps the width positive for tiny limits, even if the
  // drawing then exceeds them.
  const maxWidth = compact
    ? Math.max(80, (options.maxWidth ?? 0) - 2 * padding - 4 * markerRadius - 25)
    : Infinity
  const nameHeight = Math.round(1.5 * nameFontSize)

  // Doesn't include the padding, which is added once after the loop.
  let contentWidth = heading.width
  let bottom = padding + heading.height
  let top = bottom + (heading.height > 0 ? TITLE_GAP : 0)
  let rules = ''
  for (const { name, definition } of model.rules) {
    const box = layoutRailroadExpression(definition, metrics, maxWidth)
    // The track's height, not the box's upper edge: the box reaches "up" above this line and
    // "down" below it.
    const y = top + nameHeight + GAP_BELOW_NAME + box.up
    // The y of an SVG text is its baseline, so 0.35 of the font size moves it down from the middle
    // of the line.
    const nameY = top + nameHeight / 2 + 0.35 * nameFontSize
    // The same text is measured and drawn, so the width fits what is visible, not the escaped
    // source.
    const shownName = railroadDisplayText(name)
    const endMarkX = padding + 2 * markerRadius + 2 * TRACK_END_LENGTH + box.width
    const nameAttrs = formatSvgNumbers`x="${padding}" y="${nameY}" font-size="${nameFontSize}"`
    rules += `<g class="kiva-rule" data-id="${decodeAndEscape(name)}"><text class="kiva-rule-name" ${nameAttrs} font-weight="var(--_hw)" text-anchor="start">${escapeXml(shownName)}</text>${writeTrack(box, padding, y, style)}</g>`
    // A long name can be wider than its track. For a box of 42, the track needs 82 + 8 - 8 = 82,
    // and the padding makes that 98.
    contentWidth = Math.max(
      contentWidth,
      endMarkX + 2 * markerRadius - padding,
      measurer.width(shownName, nameFontSize, BOLD_BIT),
    )
    bottom = y + box.down
    top = bottom + metrics.sep + GAP_BETWEEN_RULES
  }

  const width = Math.ceil(contentWidth + 2 * padding)
  const height = Math.ceil(bottom + padding)
  // The offset of half a unit puts the edges of lines with an odd width on whole pixels.
  const groupAttrs = formatSvgNumbers`transform="translate(0.5,0.5)" font-size="${metrics.size}" text-anchor="middle"`
  const content =
    renderDiagramTitle(heading, width / 2, padding + heading.height / 2) +
    (rules && `<g class="kiva-rules" ${groupAttrs}>${rules}</g>`)
  return {
    svg: writeSvgRoot('railroad', width, height, fontSize, options, model, content),
    width,
    height,
    links: [],
  }
}

/** Writes a rule without its name. `x` is the left edge of the start mark. */
function writeTrack(box: RailroadBox, x: number, y: number, style: RailroadStyle): string {
  const { metrics, markerRadius, strokeWidth } = style
  const lineAttrs = strokeWidth > 0 ? formatSvgNumbers` stroke-width="${strokeWidth}"` : ''
  const start = x + 2 * markerRadius
  const boxEnd = start + TRACK_END_LENGTH + box.width
  // Collects lines, arrowheads and boxes separately, so that all lines of a rule end up in one
  // path, however deeply the boxes are nested.
  const drawing: RailroadRuleSvg = { track: '', arrowheads: '', nodes: '' }
  // Both ends go in before the lines of the box. The order doesn't change the picture, but the
  // tests read the path in this order.
  addTrackLine(drawing, start, y, start + TRACK_END_LENGTH)
  addTrackLine(drawing, boxEnd, y, boxEnd + TRACK_END_LENGTH)
  drawRailroadBox(drawing, { box, x: start + TRACK_END_LENGTH, y }, metrics, lineAttrs)
  const writeMark = (kind: string, cx: number) =>
    markerRadius > 0
      ? `<circle class="kiva-marker kiva-${kind}" ${formatSvgNumbers`cx="${cx}" cy="${y}" r="${markerRadius}"`} fill="var(--_l)"/>`
      : ''
  // SVG paints later elements on top, so the boxes come last and cover the lines.
  return [
    `<path class="kiva-edge kiva-track" d="${drawing.track}" fill="none" stroke="var(--_l)"${lineAttrs}/>`,
    drawing.arrowheads && `<path class="kiva-marker" d="${drawing.arrowheads}" fill="var(--_l)"/>`,
    writeMark('start', x + markerRadius),
    writeMark('end', boxEnd + TRACK_END_LENGTH + markerRadius),
    drawing.nodes,
  ].join('')
}

// Draws a sequence diagram: measures it, places everything from left to right, and then writes the rows from top to
// bottom.
import type { DiagramConfig, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { wrapInSvgGroup, writeSvgRoot } from '../../svg/root.ts'
import { layoutTitleAbove } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { createDrawingContext, type SequenceDrawingContext } from './drawing/drawingContext.ts'
import {
  drawLifeline,
  drawParticipant,
  drawParticipantBox,
  redrawLifelinesOn,
} from './drawing/drawParticipants.ts'
import { type ColumnGapDistribution, distributeExtraWidth } from './layout/distributeExtraWidth.ts'
import { splitWideWords } from './layout/layoutTexts.ts'
import { measureSequenceDiagram } from './layout/measureSequenceDiagram.ts'
import { expandBoundsToInclude, type SequenceDiagramLayout } from './layout/sequenceDiagramLayout.ts'
import { placeHorizontally } from './layout/sequenceXCoordinates.ts'
import { closeActivation, layoutMessageRow } from './layoutMessageRow.ts'
import type { SequenceModel } from './sequenceModel.ts'

/**
 * These gaps are there even without any rows, so that a stretch of lifeline of 6 + 20 = 26 remains
 * visible between heads and footers.
 */
const SPACE_BEFORE_ROWS = 6
const SPACE_AFTER_ROWS = 20
const TITLE_GAP = 12

/**
 * Passes a function instead of a finished drawing, because the diagram may have to be drawn in
 * normal or compact form. Each call measures the model again and shares no layout with another
 * call.
 */
export function renderSequence(
  model: SequenceModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  return narrowestDrawing(options, false, ({ compact }) => drawSequence(model, config, options, compact))
}

/**
 * Compact drawings distribute unused width among their messages. Rows can extend beyond the measured width, so the
 * result may be too wide. It is then drawn again more carefully: first with equal shares (`allowWeighted` is false),
 * then with less width to distribute (by `overshoot`), and at last without distributing any.
 */
function drawSequence(
  model: SequenceModel,
  config: DiagramConfig,
  options: RenderOptions,
  compact: boolean,
  overshoot = 0,
  allowWeighted = true,
): SvgDrawing {
  // Every attempt needs a new layout: placing the columns, drawing the rows and adding the title
  // all change its columns and bounds.
  const layout = measureSequenceDiagram(model, config, options, compact)
  const { settings } = layout
  placeHorizontally(layout)
  // A function rather than a value, because the bounds still grow. It is used before drawing to
  // find the unused width, and again afterwards for the final width.
  const totalWidth = () => Math.ceil(layout.bounds.maxX - layout.bounds.minX + 2 * settings.padding)
  const maxWidth = Math.floor(options.maxWidth ?? Number.POSITIVE_INFINITY)
  let distribution: ColumnGapDistribution
  // With a limit of 300 and a measured width of 260, 40 can be distributed. After an attempt that
  // was 12 too wide, `overshoot` reduces this to 28. In drawings that aren't compact,
  // `distribution` stays undefined, which also rules out another attempt below.
  if (compact) distribution = distributeExtraWidth(layout, maxWidth - totalWidth() - overshoot, allowWeighted)

  const context = createDrawingContext(layout, options.icons)
  const { layers, bottom } = drawLayers(context)
  const title = placeTitle(model.title, layout, options)
  // Has to come after the rows and the title, since both can widen the bounds.
  const width = totalWidth()
  if (distribution && width > maxWidth) {
    // A second excess in a row sets the overshoot to infinity, so that no width is left to
    // distribute and the recursion can end. After a weighted attempt, the overshoot stays as it
    // was, because equal shares are tried with the full width first.
    const excess = overshoot > 0 ? Number.POSITIVE_INFINITY : width - maxWidth
    return drawSequence(
      model,
      config,
      options,
      compact,
      distribution === 'weighted' ? overshoot : excess,
      false,
    )
  }
  const { padding, fontSize } = settings
  // `title.top` is 0 or negative, so subtracting it adds the space of the title. With a top of
  // -32, a bottom of 114 and a padding of 8, the height is 114 + 32 + 16 = 162. The translation
  // moves the content down by the same 32.
  const height = Math.ceil(bottom - title.top + 2 * padding)
  const transform = formatSvgNumbers`translate(${padding - layout.bounds.minX},${padding - title.top})`
  const attrs = ' class="kiva-title" font-weight="var(--_tw)"'
  const heading = writeLabelText(
    title.label,
    title.x,
    title.top + title.label.height / 2,
    attrs,
    options.icons,
  )
  const content = `<g transform="${transform}">${heading}${layers}</g>`
  const svg = writeSvgRoot('sequence', width, height, fontSize, options, model, content)
  return { svg, width, height, links: [] }
}

/**
 * Lays out the rows from top to bottom, which fills `context.layers`, and then joins the layers.
 * The order matters: footers and lifelines depend on where the rows end and on which participants
 * were destroyed. It must run only once per context, because it empties the activations and
 * reverses lists in place.
 */
function drawLayers(context: SequenceDrawingContext): { layers: string; bottom: number } {
  const { layout } = context
  const { columns, spans, settings } = layout
  const { boxMargin, mirrorActors, textSize, hasMonospaceMessages } = settings
  const titleHeight = maxHeight(spans.map(({ title }) => title.height))
  const boxTop = spans.length > 0 ? boxMargin + (titleHeight > 0 ? titleHeight + 4 : 0) : 0
  // A negative `createAt` marks participants that exist from the start. Those created later have
  // their heads among the rows, so they don't add to the height at the top.
  const headHeight = maxHeight(columns.map(({ createAt, h }) => (createAt < 0 ? h : 0)))
  const lifeStart = boxTop + headHeight
  for (const column of columns) {
    // Aligns heads at their lower edge. If one is 60 high and another 44, the smaller one begins
    // 16 lower, and both lifelines start at the same y.
    column.top = lifeStart - column.h
    column.lifeStart = lifeStart
  }

  let y = lifeStart + SPACE_BEFORE_ROWS
  // Each row returns the y at which the next one begins, so messages must be processed in their
  // order.
  for (let messageIndex = 0; messageIndex < layout.messages.length; messageIndex++)
    y = layoutMessageRow(context, messageIndex, y)
  y += SPACE_AFTER_ROWS
  // Closes the bars that no message ended. This happens after the final gap was added, so they
  // reach the end of the lifelines. The loop relies on `closeActivation` removing an entry each
  // time.
  for (const column of columns) while (column.activations.length > 0) closeActivation(context, column, y)

  // `lifeEnd` is negative as long as a participant wasn't destroyed. Only these get a footer.
  const columnsWithFooter = mirrorActors ? columns.filter(({ lifeEnd }) => lifeEnd < 0) : []
  const footerBottom = y + maxHeight(columnsWithFooter.map(({ h }) => h))
  const bottom = footerBottom + (spans.length > 0 ? boxMargin : 0)
  const footers = columnsWithFooter.map(column => drawParticipant(context, column, y, true))
  // Drawn after the rows, so that the heads use the final `column.top`.
  const heads = columns.map(column => drawParticipant(context, column, column.top, false))

  const { rects, activations, frames, edges, destroys, edgeLabels, notes } = context.layers
  const fontSizeAttr = ` font-size="${textSize}"`
  const fontFamilyAttr = hasMonospaceMessages ? ' font-family="var(--_fm)"' : ''
  const borderAttr = ' stroke="var(--_b)"'
  const lineAttrs = ' fill="none" stroke="var(--_l)"'
  // SVG paints later elements over earlier ones, so this order decides what covers what: boxes and
  // colored blocks are at the back, participants in front. Inner activations close before the ones
  // around them, so their list is reversed to paint the outer bar first and keep the inner one
  // visible.
  const layers = [
    wrapInSvgGroup(
      'boxes',
      fontSizeAttr,
      spans.map(span => drawParticipantBox(context, span, bottom)).join(''),
    ),
    wrapInSvgGroup('rects', ' fill="var(--_a)"', rects.reverse().join('')),
    wrapInSvgGroup(
      'lifelines',
      ` fill="none"${borderAttr}`,
      columns.map(column => drawLifeline(context, column, y)).join('') +
        context.coloredBlocks
          .reverse()
          .map(block => redrawLifelinesOn(block, columns))
          .join(''),
    ),
    wrapInSvgGroup('activations', ` fill="var(--_s)"${borderAttr}`, activations.reverse().join('')),
    wrapInSvgGroup('frames', fontSizeAttr + borderAttr, frames),
    wrapInSvgGroup('edges', `${lineAttrs} stroke-linecap="round"`, edges),
    wrapInSvgGroup('destroys', `${lineAttrs} stroke-width="1.5" stroke-linecap="round"`, destroys),
    wrapInSvgGroup('edge-labels', fontSizeAttr + fontFamilyAttr, edgeLabels),
    wrapInSvgGroup('notes', `${fontSizeAttr} fill="var(--_a)"${borderAttr}`, notes),
    wrapInSvgGroup('nodes', '', [...footers, ...heads].join('')),
  ]
  return { layers: layers.join(''), bottom }
}

function maxHeight(heights: readonly number[]): number {
  // Starts at 0, so an empty list gives 0, whereas `Math.max()` without arguments gives -Infinity.
  return heights.reduce((max, height) => Math.max(max, height), 0)
}

/** Places the title above the drawing, horizontally centered. */
function placeTitle(
  text: string | undefined,
  { settings, bounds }: SequenceDiagramLayout,
  options: RenderOptions,
): { label: LabelBlock; x: number; top: number } {
  const { measurer, fontSize, compact } = settings
  // Only compact drawings limit the width of the title. Their words are also split if a single one
  // is too wide, since wrapping alone couldn't make it fit.
  const availableWidth = compact ? contentWidthBudget(options) : Number.POSITIVE_INFINITY
  const fullLabel = layoutTitleAbove(bounds.maxX - bounds.minX, text, measurer, fontSize, availableWidth)
  const label = compact ? splitWideWords(fullLabel, measurer, availableWidth) : fullLabel
  // `minX` is above `maxX` if nothing was placed, as in an empty diagram. The bounds need a real
  // range before their center is computed in the next line. The minimum of 40 gives such a drawing
  // a width even without a title.
  if (bounds.minX > bounds.maxX) expandBoundsToInclude(bounds, 0, Math.max(label.width, 40))
  const x = (bounds.minX + bounds.maxX) / 2
  // A title that is wider than the drawing extends it evenly on both sides: with bounds from 0 to
  // 100, a title of 140 changes them to -20 and 120.
  if (label.width > 0) expandBoundsToInclude(bounds, x - label.width / 2, x + label.width / 2)
  // The diagram itself begins at y = 0, so the title gets a negative position: a label of height
  // 20 starts at -(20 + 12) = -32. Without a title, no gap is reserved either.
  return { label, x, top: label.width > 0 ? -(label.height + TITLE_GAP) : 0 }
}

// One drawing of a sequence diagram: measured, placed from left to right, and written from top to bottom.
import type { DiagramConfig, Drawing, RenderOptions } from '../../contract/options.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { narrowestDrawing } from '../../render/narrowest.ts'
import { path } from '../../shapes/outlines.ts'
import { layer, writeSvgRoot } from '../../svg/root.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { drawLifeline, drawLifelinesOn, drawParticipant, drawParticipantBox } from './forms/participants.ts'
import { createStage, type Stage } from './forms/stage.ts'
import { type Balance, balanceGaps } from './layout/balanceGaps.ts'
import { cutLabel } from './layout/labels.ts'
import { measureScene } from './layout/measureScene.ts'
import { placeHorizontally } from './layout/placeHorizontally.ts'
import { type SequenceScene, widenBounds } from './layout/scene.ts'
import type { SequenceModel } from './model.ts'
import { closeActivation, layoutMessageRow } from './walkRows.ts'

const ROWS_START = 6
const ROWS_END = 20
const TITLE_GAP = 12

export function renderSequence(model: SequenceModel, config: DiagramConfig, options: RenderOptions): Drawing {
  return narrowestDrawing(options, false, ({ compact }) => drawSequence(model, config, options, compact))
}

/** `overshoot` is what an earlier try was too wide by; `mayWeigh` lets long messages have more room than short ones. */
function drawSequence(
  model: SequenceModel,
  config: DiagramConfig,
  options: RenderOptions,
  compact: boolean,
  overshoot = 0,
  mayWeigh = true,
): Drawing {
  // Each try measures a scene of its own, because placing and drawing change its columns and
  // bounds.
  const scene = measureScene(model, config, options, compact)
  const { measures } = scene
  placeHorizontally(scene)
  // This is a function because the bounds can still grow after placement, so the width has to be
  // computed again once the rows and the title are done.
  const widthOf = () => Math.ceil(scene.bounds.maxX - scene.bounds.minX + 2 * measures.padding)
  // Without a maximum width this is infinite, so the check below never asks for another try.
  const most = Math.floor(options.maxWidth ?? Number.POSITIVE_INFINITY)
  let balance: Balance
  // The second argument is the spare room, which is negative if the drawing is too wide. With a
  // limit of 400, a width of 430 and no overshoot, it is -30.
  if (compact) balance = balanceGaps(scene, most - widthOf() - overshoot, mayWeigh)

  const stage = createStage(scene, options.icons)
  const { layers, bottom } = drawRows(stage)
  // The title is centered on the final bounds and can widen them, so it comes after the rows and
  // before the width is read.
  const title = placeTitle(model.title, scene, options)
  const width = widthOf()
  if (balance && width > most) {
    // A weighted balance that ends up too wide is tried again without weighting and with the same
    // overshoot. Otherwise the excess is taken off the spare room: at a width of 412 and a limit
    // of 400, the next try gets 12 less. If a try with an overshoot is still too wide, the next
    // one gets an infinite overshoot.
    const excess = overshoot > 0 ? Number.POSITIVE_INFINITY : width - most
    return drawSequence(model, config, options, compact, balance === 'weighted' ? overshoot : excess, false)
  }
  const { padding, fontSize } = measures
  // With a title, `title.top` is negative, so subtracting it adds the room for the title. A bottom
  // of 300, a top of -32 and a padding of 8 give 348.
  const height = Math.ceil(bottom - title.top + 2 * padding)
  const move = path`translate(${padding - scene.bounds.minX},${padding - title.top})`
  const attrs = ' class="kiva-title" font-weight="var(--_tw)"'
  const heading = writeLabelText(
    title.label,
    title.x,
    title.top + title.label.height / 2,
    attrs,
    options.icons,
  )
  const content = `<g transform="${move}">${heading}${layers}</g>`
  const svg = writeSvgRoot('sequence', width, height, fontSize, options, model, content)
  return { svg, width, height, links: [] }
}

function drawRows(stage: Stage): { layers: string; bottom: number } {
  const { scene } = stage
  const { columns, spans, measures } = scene
  const { boxMargin, mirrorActors, textSize, hasMonospaceMessages } = measures
  const titleHeight = tallest(spans.map(({ title }) => title.height))
  // Boxes need their margin above the participants, plus their tallest title and 4 units if any
  // has a title. A margin of 10 and a title of 16 give 30.
  const boxTop = spans.length > 0 ? boxMargin + (titleHeight > 0 ? titleHeight + 4 : 0) : 0
  // Participants that a message creates later have a `createAt` of 0 or more, and don't make the
  // head row taller.
  const headHeight = tallest(columns.map(({ createAt, h }) => (createAt < 0 ? h : 0)))
  const lifeStart = boxTop + headHeight
  for (const column of columns) {
    // Heads are aligned at their lower edge. With `lifeStart` at 60, a head of height 40 starts at
    // 20.
    column.top = lifeStart - column.h
    column.lifeStart = lifeStart
  }

  let y = lifeStart + ROWS_START
  // Each row returns the y coordinate at which the next one starts, so the messages must be
  // handled in order.
  for (let at = 0; at < scene.messages.length; at++) y = layoutMessageRow(stage, at, y)
  y += ROWS_END
  // Activations that are still open end below the last row. The loop relies on `closeActivation`
  // removing an entry from `column.activations` on each call.
  for (const column of columns) while (column.activations.length > 0) closeActivation(stage, column, y)

  // A participant whose lifeline has already ended gets no footer.
  const mirrored = mirrorActors ? columns.filter(({ lifeEnd }) => lifeEnd < 0) : []
  const footerBottom = y + tallest(mirrored.map(({ h }) => h))
  const bottom = footerBottom + (spans.length > 0 ? boxMargin : 0)
  const footers = mirrored.map(column => drawParticipant(stage, column, y, true))
  const heads = columns.map(column => drawParticipant(stage, column, column.top, false))

  const { rects, activations, frames, edges, destroys, edgeLabels, notes } = stage.layers
  const size = ` font-size="${textSize}"`
  const family = hasMonospaceMessages ? ' font-family="var(--_fm)"' : ''
  const border = ' stroke="var(--_b)"'
  const line = ' fill="none" stroke="var(--_l)"'
  // SVG paints later elements over earlier ones, so this order decides what covers what. Reversing
  // `rects` and `activations` puts the entries that were added last at the back.
  const layers = [
    layer('boxes', size, spans.map(span => drawParticipantBox(stage, span, bottom)).join('')),
    layer('rects', ' fill="var(--_a)"', rects.reverse().join('')),
    layer(
      'lifelines',
      ` fill="none"${border}`,
      columns.map(column => drawLifeline(stage, column, y)).join('') +
        stage.grounds
          .reverse()
          .map(ground => drawLifelinesOn(ground, columns))
          .join(''),
    ),
    layer('activations', ` fill="var(--_s)"${border}`, activations.reverse().join('')),
    layer('frames', size + border, frames),
    layer('edges', `${line} stroke-linecap="round"`, edges),
    layer('destroys', `${line} stroke-width="1.5" stroke-linecap="round"`, destroys),
    layer('edge-labels', size + family, edgeLabels),
    layer('notes', `${size} fill="var(--_a)"${border}`, notes),
    layer('nodes', '', [...footers, ...heads].join('')),
  ]
  return { layers: layers.join(''), bottom }
}

function tallest(heights: readonly number[]): number {
  // Starting at 0 means that an empty list takes up no height.
  return heights.reduce((most, height) => Math.max(most, height), 0)
}

/** Above everything else, in the middle. */
function placeTitle(
  text: string | undefined,
  { measures, bounds }: SequenceScene,
  options: RenderOptions,
): { label: LabelBlock; x: number; top: number } {
  const { measurer, fontSize, compact } = measures
  const room = compact ? contentWidthBudget(options) : Number.POSITIVE_INFINITY
  const whole = layoutBoldLabel(text, measurer, fontSize, room)
  const label = compact ? cutLabel(whole, measurer, room) : whole
  // The bounds are still inverted if nothing has been placed. They get a width of at least 40
  // here, so that the center and the size can be computed.
  if (bounds.minX > bounds.maxX) widenBounds(bounds, 0, Math.max(label.width, 40))
  const x = (bounds.minX + bounds.maxX) / 2
  // Widening by the same amount on both sides of `x` keeps the center. A title of width 140 over
  // bounds from 0 to 100 gives -20 to 120.
  if (label.width > 0) widenBounds(bounds, x - label.width / 2, x + label.width / 2)
  return { label, x, top: label.width > 0 ? -(label.height + TITLE_GAP) : 0 }
}

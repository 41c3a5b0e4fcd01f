// Draws the nodes of a use case diagram: actors, use cases, notes and JSON tables.
import type { IconResolver } from '../../contract/options.ts'
import { decodeAndEscape, withCornerRadius } from '../../drawing/escapeXml.ts'
import {
  foldedNote,
  formatSvgNumbers,
  rectOutline,
  unfilledPathElement,
} from '../../shapes/shapeSvgElements.ts'
import type { DrawingSettings } from '../../svg/drawingSettings.ts'
import { inkFillAttr, innerLineStrokeAttrs, styleWithoutFill } from '../../svg/shapeAndTextStyles.ts'
import { writeLabelText, writeTextBlock } from '../../text/writeLabel.ts'
import {
  ACTOR_FIGURE_HEIGHT,
  ACTOR_FIGURE_HEIGHT_WITH_GAP,
  stereotypeFontSize,
  type UsecaseBox,
} from './measureUsecase.ts'
import { usecaseActorFigure } from './usecaseActorFigure.ts'
import { customCssClasses } from './writeBoundary.ts'

const BODY_ATTRS = ' fill="var(--_s)" stroke="var(--_b)"'
const MUTED_FILL = ' fill="var(--_m)"'
const FOLD_SIZE = 9
const CELL_PADDING = 10

/**
 * The content is drawn around the point 0,0 and the translate then moves it to the box, so the
 * writers below place their parts from -w / 2 to w / 2 and from -h / 2 to h / 2.
 */
export function drawUsecaseNode(
  measured: UsecaseBox,
  settings: DrawingSettings,
  icons?: IconResolver,
): string {
  const { node, kind, box } = measured
  const isNote = node.shape === 'note'
  // A note is told by its shape and not by its kind, so it needs a check of its own.
  const name = kind === 'actor' ? 'actor' : kind === 'table' ? 'json' : isNote ? 'note' : 'usecase'
  let content: string
  if (kind === 'actor') content = writeActor(measured, settings, icons)
  else if (kind === 'table') content = writeTable(measured, settings, icons)
  else content = writeOutline(measured) + writeTexts(measured, settings, icons)
  const attrs = `class="kiva-node kiva-${name}${customCssClasses(measured)}" data-id="${decodeAndEscape(node.id)}"`
  return `<g ${attrs} transform="${formatSvgNumbers`translate(${box.x},${box.y})`}">${content}</g>`
}

function writeActor(measured: UsecaseBox, { fontSize }: DrawingSettings, icons?: IconResolver): string {
  const { h, label, stereotype } = measured
  // The texts stand below the figure and not on it, so their style leaves out the fill; the figure
  // itself gets the whole style.
  const style = styleWithoutFill(measured.style)
  // The parts are stacked from the top edge: the figure's middle is half its height below -h / 2.
  // With a figure of 60 and h = 90 that is -15, so it reaches from -45 to 15.
  const transform = formatSvgNumbers`translate(0,${(ACTOR_FIGURE_HEIGHT - h) / 2})`
  const figure = `<g class="kiva-actor-figure" transform="${transform}">${usecaseActorFigure(measured, icons)}</g>`
  const stereotypeAttrs = ` class="kiva-stereotype" font-size="${stereotypeFontSize(fontSize)}"${inkFillAttr(style) || MUTED_FILL}`
  const stereotypeText = writeLabelText(
    stereotype,
    0,
    ACTOR_FIGURE_HEIGHT_WITH_GAP + (stereotype.height - h) / 2,
    stereotypeAttrs,
  )
  // The label ends at the bottom edge, so its middle is half its height above h / 2.
  const attrs = ` class="kiva-label"${inkFillAttr(style)}${style.text}`
  return figure + stereotypeText + writeLabelText(label, 0, (h - label.height) / 2, attrs, icons)
}

function writeOutline({ node, kind, w, h, style }: UsecaseBox): string {
  if (node.shape === 'note') return foldedNote(w, h, 'var(--_a)', style, FOLD_SIZE)
  if (kind === 'box') return rectOutline(w, h, withCornerRadius(BODY_ATTRS + style.shape))
  const [rx, ry] = [w / 2, h / 2]
  const ellipse = `<ellipse ${formatSvgNumbers`rx="${rx}" ry="${ry}"`}${BODY_ATTRS}${style.shape}/>`
  if (!node.business) return ellipse
  // A business use case has a diagonal line near its right end.
  const rimYAt = (x: number) => ry * Math.sqrt(1 - (x / rx) ** 2)
  // Both ends lie on the rim. With rx = 44 and ry = 26 the line runs from about 29,19.6 to 39,-12.
  // An rx below 7.5 would put the first end outside of the ellipse, and the root would be NaN.
  const d = formatSvgNumbers`M${rx - 15},${rimYAt(rx - 15)}L${rx - 5},${-rimYAt(rx - 5)}`
  return ellipse + unfilledPathElement(d, ` class="kiva-business" stroke="var(--_b)"${style.line}`)
}

/** Writes the label, with the stereotype above it. */
function writeTexts(
  measured: UsecaseBox,
  { fontSize, smallSize }: DrawingSettings,
  icons?: IconResolver,
): string {
  const { node, label, stereotype, style } = measured
  const ink = inkFillAttr(style)
  const size = node.shape === 'note' ? ` font-size="${smallSize}"` : ''
  const attrs = ` class="kiva-label"${size}${ink}${style.text}`
  // Label and stereotype form one block around the middle. With heights of 20 and 14 it reaches
  // from -17 to 17: the stereotype's middle is at -10 and the label's at 7.
  const text = writeLabelText(label, 0, stereotype.height / 2, attrs, icons)
  if (stereotype.height === 0) return text
  const stereotypeAttrs = ` class="kiva-stereotype" font-size="${stereotypeFontSize(fontSize)}"${ink || MUTED_FILL}`
  return writeLabelText(stereotype, 0, -label.height / 2, stereotypeAttrs) + text
}

function writeTable(measured: UsecaseBox, { smallSize }: DrawingSettings, icons?: IconResolver): string {
  const { w, h, label, style, rows, keyWidth, headHeight } = measured
  const left = -w / 2
  const ink = inkFillAttr(style)
  const keyAttrs = ` class="kiva-json-key"${inkFillAttr(style, 'var(--_m)')}`
  const valueAttrs = ` class="kiva-json-value"${ink}${style.text}`
  // First the line below the head, then the top of each row in turn.
  let y = headHeight - h / 2
  let grid = formatSvgNumbers`M${left},${y}H${-left}`
  // With a keyWidth of 0 there is no line between keys and values, and the values start at the
  // left edge plus the padding.
  if (keyWidth > 0) grid += formatSvgNumbers`M${left + keyWidth},${y}V${h / 2}`
  let content = ''
  for (const { key, value, height } of rows) {
    // A key is placed by its middle, but a value by its left and top, hence the different offsets.
    const middle = y + height / 2
    content +=
      writeLabelText(key, left + CELL_PADDING + key.width / 2, middle, keyAttrs) +
      writeTextBlock(value, left + keyWidth + CELL_PADDING, middle - value.height / 2, valueAttrs, icons)
    y += height
  }
  const attrs = ` class="kiva-label" font-weight="var(--_hw)"${ink}${style.text}`
  return (
    rectOutline(w, h, withCornerRadius(BODY_ATTRS + style.shape)) +
    unfilledPathElement(grid, ` class="kiva-json-lines"${innerLineStrokeAttrs(style)}${style.line}`) +
    writeLabelText(label, 0, (headHeight - h) / 2, attrs, icons) +
    `<g font-size="${smallSize}">${content}</g>`
  )
}

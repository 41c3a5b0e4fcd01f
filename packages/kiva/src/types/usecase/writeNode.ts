// Writes what stands in a use case diagram: actors, use cases, notes and tables.
import type { IconResolver } from '../../contract/options.ts'
import { decodeAndEscape, withCornerRadius } from '../../drawing/escape.ts'
import { foldedNote, linePath, path, rectOutline } from '../../shapes/outlines.ts'
import type { Basics } from '../../svg/basics.ts'
import { inkFillAttr, innerStroke, withoutFill } from '../../svg/style.ts'
import { writeLabelText, writeTextBlock } from '../../text/writeLabel.ts'
import { usecaseActorFigure } from './actorFigure.ts'
import { FIGURE_HEIGHT, FIGURE_ROOM, stereotypeSize, type UsecaseBox } from './measureUsecase.ts'
import { classSuffixOf } from './writeBoundary.ts'

/**
 * Draws each node around its own origin, and the outer group then moves it to the centre of its
 * box. That is why offsets here run from minus half to plus half of the width and height. The
 * node's kind picks the writer: actors and tables have their own, and the rest get an outline with
 * texts on top. All sizes come from the earlier measuring, so nothing here makes room for content.
 */
const BODY = ' fill="var(--_s)" stroke="var(--_b)"'
const MUTED = ' fill="var(--_m)"'
const FOLD = 9
const CELL_PADDING = 10

export function drawUsecaseNode(measured: UsecaseBox, basics: Basics, icons?: IconResolver): string {
  const { node, kind, box } = measured
  const isNote = node.shape === 'note'
  // These names end up in the CSS class, where a table is called "json". The kind `box` has no
  // name of its own and falls under "usecase", unless its shape is a note.
  const name = kind === 'actor' ? 'actor' : kind === 'table' ? 'json' : isNote ? 'note' : 'usecase'
  let content: string
  if (kind === 'actor') content = writeActor(measured, basics, icons)
  else if (kind === 'table') content = writeTable(measured, basics, icons)
  else content = outlineOf(measured) + writeTexts(measured, basics, icons)
  const attrs = `class="kiva-node kiva-${name}${classSuffixOf(measured)}" data-id="${decodeAndEscape(node.id)}"`
  return `<g ${attrs} transform="${path`translate(${box.x},${box.y})`}">${content}</g>`
}

function writeActor(measured: UsecaseBox, { fontSize }: Basics, icons?: IconResolver): string {
  const { h, label, stereotype } = measured
  // Applies to the two texts only. The figure is given `measured` with its style unchanged.
  const style = withoutFill(measured.style)
  // Stacks three parts from the top edge at -h / 2: the figure, the stereotype from `FIGURE_ROOM`
  // on, and the label against the bottom edge. With h 100 and a label 20 high, the label's middle
  // is at 40 and it ends at 50.
  const place = path`translate(0,${(FIGURE_HEIGHT - h) / 2})`
  const figure = `<g class="kiva-actor-figure" transform="${place}">${usecaseActorFigure(measured, icons)}</g>`
  const kindAttrs = ` class="kiva-stereotype" font-size="${stereotypeSize(fontSize)}"${inkFillAttr(style) || MUTED}`
  const kind = writeLabelText(stereotype, 0, FIGURE_ROOM + (stereotype.height - h) / 2, kindAttrs)
  const attrs = ` class="kiva-label"${inkFillAttr(style)}${style.text}`
  return figure + kind + writeLabelText(label, 0, (h - label.height) / 2, attrs, icons)
}

function outlineOf({ node, kind, w, h, style }: UsecaseBox): string {
  // Has to come before the test for `box`, since a note is told by its shape and not by its kind.
  if (node.shape === 'note') return foldedNote(w, h, 'var(--_a)', style, FOLD)
  if (kind === 'box') return rectOutline(w, h, withCornerRadius(BODY + style.shape))
  const [rx, ry] = [w / 2, h / 2]
  const ellipse = `<ellipse ${path`rx="${rx}" ry="${ry}"`}${BODY}${style.shape}/>`
  if (!node.business) return ellipse
  // Height of the ellipse above or below its middle at this x. It needs x within -rx to rx, as the
  // root is NaN beyond that, so `rx` must be at least 7.5 for the slanted line below.
  const edge = (x: number) => ry * Math.sqrt(1 - (x / rx) ** 2)
  // Both ends lie on the outline. With rx 60 and ry 30 the line runs from 45,19.8 in the lower
  // half up to 55,-12.
  const d = path`M${rx - 15},${edge(rx - 15)}L${rx - 5},${-edge(rx - 5)}`
  return ellipse + linePath(d, ` class="kiva-business" stroke="var(--_b)"${style.line}`)
}

/** The stereotype above the label. */
function writeTexts(measured: UsecaseBox, { fontSize, smallSize }: Basics, icons?: IconResolver): string {
  const { node, label, stereotype, style } = measured
  const ink = inkFillAttr(style)
  const size = node.shape === 'note' ? ` font-size="${smallSize}"` : ''
  const attrs = ` class="kiva-label"${size}${ink}${style.text}`
  // Each text moves by half the other's height, which keeps the pair centred. A label 20 high and
  // a stereotype 12 high have their middles at 6 and -10, and together reach from -16 to 16.
  const text = writeLabelText(label, 0, stereotype.height / 2, attrs, icons)
  if (stereotype.height === 0) return text
  const kindAttrs = ` class="kiva-stereotype" font-size="${stereotypeSize(fontSize)}"${ink || MUTED}`
  return writeLabelText(stereotype, 0, -label.height / 2, kindAttrs) + text
}

function writeTable(measured: UsecaseBox, { smallSize }: Basics, icons?: IconResolver): string {
  const { w, h, label, style, rows, keyWidth, headHeight } = measured
  const left = -w / 2
  const ink = inkFillAttr(style)
  const keyAttrs = ` class="kiva-json-key"${inkFillAttr(style, 'var(--_m)')}`
  const valueAttrs = ` class="kiva-json-value"${ink}${style.text}`
  // Starts at the lower edge of the head. The grid must be built before the loop, which moves `y`
  // down row by row.
  let y = headHeight - h / 2
  let grid = path`M${left},${y}H${-left}`
  // Without a key column there is no divider, and values start at the left padding.
  if (keyWidth > 0) grid += path`M${left + keyWidth},${y}V${h / 2}`
  let content = ''
  for (const { key, value, height } of rows) {
    const middle = y + height / 2
    // Keys are placed by their middle, so half their width is added. Values are placed by their
    // left edge and top.
    content +=
      writeLabelText(key, left + CELL_PADDING + key.width / 2, middle, keyAttrs) +
      writeTextBlock(value, left + keyWidth + CELL_PADDING, middle - value.height / 2, valueAttrs, icons)
    y += height
  }
  const attrs = ` class="kiva-label" font-weight="var(--_hw)"${ink}${style.text}`
  // The outline comes first because later SVG elements are painted over earlier ones, and its fill
  // would hide the grid and texts.
  return (
    rectOutline(w, h, withCornerRadius(BODY + style.shape)) +
    linePath(grid, ` class="kiva-json-lines"${innerStroke(style)}${style.line}`) +
    writeLabelText(label, 0, (headHeight - h) / 2, attrs, icons) +
    `<g font-size="${smallSize}">${content}</g>`
  )
}

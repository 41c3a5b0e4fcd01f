// Writes states and notes as SVG. The origin is the middle of each shape.
import type { IconResolver } from '../../contract/options.ts'
import {
  circleOutline,
  foldedNote,
  formatSvgNumbers,
  polygonOutline,
  rectOutline,
} from '../../shapes/shapeSvgElements.ts'
import { inkFillAttr, innerLineStrokeAttrs } from '../../svg/shapeAndTextStyles.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { isForkOrJoin, type StateBox } from './measureStates.ts'

const MAX_CORNER_RADIUS = 10
const LABEL_TOP_PADDING = 10

/**
 * Each kind returns as soon as its markup is complete, so the order of the checks matters: only
 * kinds that no check catches reach the part with the inner line and `item.lines`. Shapes come
 * before their texts, because SVG paints later elements on top.
 */
export function writeStateSvg(
  item: StateBox,
  smallFontSize: number,
  icons: IconResolver | undefined,
): string {
  const { kind, w, h, style, label } = item
  // Fills starts, forks and joins only; an end keeps its fixed colors even if the style has an
  // ink.
  const lineInk = style.ink ?? 'var(--_l)'
  const { shape } = style
  const border = ' stroke="var(--_b)"'
  if (kind === 'start') return circleOutline(7, ` fill="${lineInk}"${shape}`)
  if (kind === 'end') {
    const ring = circleOutline(8.5, ` fill="var(--_bg)" stroke="var(--_l)"${style.line}`)
    return ring + circleOutline(5, ` fill="var(--_l)"${shape}`)
  }
  const ink = inkFillAttr(style) + style.text
  const labelAttrs = ` class="kiva-label"${ink}`
  if (kind === 'choice') {
    // Pairs of x and y, clockwise from the top corner.
    const corners = [0, -h / 2, w / 2, 0, 0, h / 2, -w / 2, 0]
    const diamond = polygonOutline(corners, ` fill="var(--_s)"${border}${shape}`)
    return diamond + writeLabelText(label, 0, 0, labelAttrs, icons)
  }
  if (isForkOrJoin(kind)) return rectOutline(w, h, ` rx="2" fill="${lineInk}"${shape}`)
  if (kind === 'note') {
    const attrs = ` class="kiva-label" font-size="${smallFontSize}" fill="var(--_m)"`
    return foldedNote(w, h, 'var(--_bg)') + writeLabelText(label, 0, 0, attrs, icons)
  }
  // Half the height is the limit for low boxes: a height of 16 gives 8, one of 40 gives 10.
  const cornerRadius = formatNumber(Math.min(MAX_CORNER_RADIUS, h / 2))
  const outline = rectOutline(w, h, ` rx="${cornerRadius}" fill="var(--_s)"${border}${shape}`)
  if (kind === 'state') return outline + writeLabelText(label, 0, 0, labelAttrs, icons)

  // Measured from the middle: with a height of 80 and a label of 20, the label ends at -10, the
  // line is at -4 and the descriptions start at 4.
  const labelBottom = LABEL_TOP_PADDING - h / 2 + label.height
  const line = `<path d="${formatSvgNumbers`M${-w / 2},${labelBottom + 6}H${w / 2}`}" fill="none"${innerLineStrokeAttrs(style)}${style.line}/>`
  let y = labelBottom + 14
  const lineAttrs = ` class="kiva-state-description" font-size="${smallFontSize}"${ink}`
  const lines = item.lines.map(each => {
    // `y` moves to the bottom of this text before its middle is taken, so the texts must be
    // written in order.
    y += each.height
    return writeLabelText(each, 0, y - each.height / 2, lineAttrs, icons)
  })
  return (
    outline +
    line +
    writeLabelText(label, 0, labelBottom - label.height / 2, labelAttrs, icons) +
    lines.join('')
  )
}

// Writes the states and notes of a diagram, each around its own middle.
import type { IconResolver } from '../../contract/options.ts'
import { circle, foldedNote, path, polygonOutline, rectOutline } from '../../shapes/outlines.ts'
import { inkFillAttr, innerStroke } from '../../svg/style.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { isBar, type StateItem } from './measureStates.ts'

const MOST_ROUNDING = 10
const TITLE_TOP = 10

export function writeState(item: StateItem, smallSize: number, icons: IconResolver | undefined): string {
  const { kind, w, h, style, label } = item
  const lineInk = style.ink ?? 'var(--_l)'
  const { shape } = style
  const border = ' stroke="var(--_b)"'
  if (kind === 'start') return circle(7, ` fill="${lineInk}"${shape}`)
  if (kind === 'end') {
    const ring = circle(8.5, ` fill="var(--_bg)" stroke="var(--_l)"${style.line}`)
    return ring + circle(5, ` fill="var(--_l)"${shape}`)
  }
  if (kind === 'choice')
    return polygonOutline([0, -h / 2, w / 2, 0, 0, h / 2, -w / 2, 0], ` fill="var(--_s)"${border}${shape}`)
  if (isBar(kind)) return rectOutline(w, h, ` rx="2" fill="${lineInk}"${shape}`)
  if (kind === 'note') {
    const attrs = ` class="kiva-label" font-size="${smallSize}" fill="var(--_m)"`
    return foldedNote(w, h, 'var(--_bg)') + writeLabelText(label, 0, 0, attrs, icons)
  }
  const rounding = formatNumber(Math.min(MOST_ROUNDING, h / 2))
  const outline = rectOutline(w, h, ` rx="${rounding}" fill="var(--_s)"${border}${shape}`)
  const ink = inkFillAttr(style) + style.text
  const labelAttrs = ` class="kiva-label"${ink}`
  if (kind === 'state') return outline + writeLabelText(label, 0, 0, labelAttrs, icons)

  const below = TITLE_TOP - h / 2 + label.height
  const line = `<path d="${path`M${-w / 2},${below + 6}H${w / 2}`}" fill="none"${innerStroke(style)}${style.line}/>`
  let y = below + 14
  const lineAttrs = ` class="kiva-state-description" font-size="${smallSize}"${ink}`
  const lines = item.lines.map(each => {
    y += each.height
    return writeLabelText(each, 0, y - each.height / 2, lineAttrs, icons)
  })
  return (
    outline + line + writeLabelText(label, 0, below - label.height / 2, labelAttrs, icons) + lines.join('')
  )
}

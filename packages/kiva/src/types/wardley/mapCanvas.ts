// The ground of a map while it is drawn: where its points lie, how its texts are set, and how far it reaches.
import type { IconResolver, RenderOptions } from '../../contract/options.ts'
import { escapeXml } from '../../drawing/escape.ts'
import { addFontAttrs, commonStyleBits, fontAttrs } from '../../drawing/styleBits.ts'
import type { Area } from '../../layout/ways.ts'
import { boxEdges } from '../../scene/grounds.ts'
import { LabelPlaces } from '../../scene/labelPlaces.ts'
import { path } from '../../shapes/outlines.ts'
import type { Basics } from '../../svg/basics.ts'
import { polylineCrossesBox } from '../../svg/polyline.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { Point } from './model.ts'

/** Between names side by side, which would read as one. */
export const NAME_GAP = 5

export class MapCanvas {
  readonly width: number
  readonly height: number
  readonly compact: boolean
  /** Of names, stages and notes. */
  readonly labelSize: number
  /** Of numbers in circles. */
  readonly smallSize: number
  readonly bounds: { left: number; top: number; right: number; bottom: number }
  /** Of links, from point to point. */
  readonly lines: (readonly number[])[] = []
  /** Of names and the marks of components. */
  readonly places = new LabelPlaces()
  private readonly basics: Basics
  private readonly icons: IconResolver | undefined

  constructor(width: number, height: number, compact: boolean, basics: Basics, { icons }: RenderOptions) {
    this.width = width
    this.height = height
    this.compact = compact
    this.basics = basics
    this.icons = icons
    this.labelSize = Math.round(basics.fontSize * 0.8125)
    this.smallSize = Math.round(basics.fontSize * 0.6875)
    this.bounds = { left: 0, top: 0, right: width, bottom: height }
  }

  /** The place of a point of the map. */
  at({ x, y }: Point): Point {
    return { x: (x / 100) * this.width, y: this.height - (y / 100) * this.height }
  }

  cover(left: number, top: number, right: number, bottom: number): void {
    const { bounds } = this
    bounds.left = Math.min(bounds.left, left)
    bounds.top = Math.min(bounds.top, top)
    bounds.right = Math.max(bounds.right, right)
    bounds.bottom = Math.max(bounds.bottom, bottom)
  }

  /** Whether a link runs through an area. */
  isCrossed(area: Area): boolean {
    return this.lines.some(line => polylineCrossesBox(line, ...area))
  }

  /** Whether a text that is written from the left covers no other. */
  isFreeFromLeft(label: LabelBlock, left: number, baseline: number): boolean {
    const [x, y, w, h] = middleFromLeft(label, left, baseline)
    return this.places.isFree(x, y, w, h)
  }

  isCrossedFromLeft(label: LabelBlock, left: number, baseline: number): boolean {
    const [x, y, w, h] = middleFromLeft(label, left, baseline)
    return this.isCrossed(boxEdges({ x, y, w, h }))
  }

  takeFromLeft(label: LabelBlock, left: number, baseline: number): void {
    const [x, y, w, h] = middleFromLeft(label, left, baseline)
    this.places.take(x, y, w + 2 * NAME_GAP, h)
  }

  layout(text: string, size: number, limit = this.labelLimit, style = 0): LabelBlock {
    return layoutLabel(text, false, this.basics.measurer, size, limit, style)
  }

  private get labelLimit(): number {
    return this.compact ? Math.max(64, Math.min(120, this.width / 2)) : 4000
  }

  write(label: LabelBlock, x: number, y: number, attrs: string): string {
    const [halfWidth, halfHeight] = [label.width / 2, label.height / 2]
    this.cover(x - halfWidth, y - halfHeight, x + halfWidth, y + halfHeight)
    return writeLabelText(label, x, y, attrs, this.icons)
  }

  /** All lines begin at `x`, the first one stands on `baseline`. */
  writeFromLeft(label: LabelBlock, x: number, baseline: number, attrs: string): string {
    const top = baseline - label.size
    this.cover(x, top, x + label.width, top + label.height + 4)
    return writeLeftAlignedText(label, x, baseline, attrs)
  }
}

/** The middle of its letters, and how far these reach. */
function middleFromLeft({ width, height, lineHeight, size }: LabelBlock, left: number, baseline: number) {
  const letters = size + height - lineHeight
  return [left + width / 2, baseline - 0.75 * size + letters / 2, width, letters] as const
}

function writeLeftAlignedText(label: LabelBlock, x: number, baseline: number, attrs: string): string {
  const common = commonStyleBits(label)
  let spans = ''
  for (const [index, line] of label.lines.entries()) {
    let place = path` x="${x}" y="${baseline + index * label.lineHeight}"`
    for (const { text, style } of line) {
      if (!text) continue
      spans += `<tspan${place}${fontAttrs(style & ~common)}>${escapeXml(text)}</tspan>`
      place = ''
    }
  }
  return spans && `<text${addFontAttrs(attrs, common)} xml:space="preserve">${spans}</text>`
}

// The canvas that a Wardley map is drawn on. Converts coordinates, writes texts, and tracks occupied areas and the
// bounds of the drawing.
import type { IconResolver, RenderOptions } from '../../contract/options.ts'
import { escapeXml } from '../../drawing/escapeXml.ts'
import { addFontAttrs, commonStyleBits, fontAttrs } from '../../drawing/styleBits.ts'
import type { Rect } from '../../layout/routes.ts'
import { rectAroundCenter } from '../../scene/diagramBackgrounds.ts'
import { OccupiedTextAreas } from '../../scene/placeTitle.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import type { DrawingSettings } from '../../svg/drawingSettings.ts'
import { polylineCrossesBox } from '../../svg/polyline.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { MapPoint } from './wardleyModel.ts'

/** Minimum distance between names in the same row. Without it, they would read like a single name. */
export const MAP_TEXT_MARGIN = 5

export class WardleyMapCanvas {
  readonly width: number
  readonly height: number
  readonly compact: boolean
  /** Font size of names, stages and notes. */
  readonly labelSize: number
  /** Font size of the numbers in circles. Labels of links and accelerators are one pixel larger. */
  readonly smallSize: number
  readonly bounds: { left: number; top: number; right: number; bottom: number }
  /** Coordinates of all points of each link, trend arrow and axis. */
  readonly lines: (readonly number[])[] = []
  /** Areas of texts and symbols that names must not cover. */
  readonly occupiedAreas = new OccupiedTextAreas()
  private readonly settings: DrawingSettings
  private readonly icons: IconResolver | undefined

  constructor(
    width: number,
    height: number,
    compact: boolean,
    settings: DrawingSettings,
    { icons }: RenderOptions,
  ) {
    this.width = width
    this.height = height
    this.compact = compact
    this.settings = settings
    this.icons = icons
    this.labelSize = Math.round(settings.fontSize * 0.8125)
    this.smallSize = Math.round(settings.fontSize * 0.6875)
    this.bounds = { left: 0, top: 0, right: width, bottom: height }
  }

  /** Converts the percentages of a point to pixels. */
  toPixels({ x, y }: MapPoint): MapPoint {
    return { x: (x / 100) * this.width, y: this.height - (y / 100) * this.height }
  }

  extendDrawingBounds(left: number, top: number, right: number, bottom: number): void {
    const { bounds } = this
    bounds.left = Math.min(bounds.left, left)
    bounds.top = Math.min(bounds.top, top)
    bounds.right = Math.max(bounds.right, right)
    bounds.bottom = Math.max(bounds.bottom, bottom)
  }

  /** Whether a link, a trend arrow or an axis runs through the area. */
  isAreaCrossedByLine(area: Rect): boolean {
    return this.lines.some(line => polylineCrossesBox(line, ...area))
  }

  /** Whether a text that starts at `left` would cover no other text or symbol. */
  isTextAreaFree(label: LabelBlock, left: number, baseline: number): boolean {
    const [x, y, w, h] = leftAlignedTextArea(label, left, baseline)
    return this.occupiedAreas.isAreaFree(x, y, w, h)
  }

  isTextCrossedByLine(label: LabelBlock, left: number, baseline: number): boolean {
    const [x, y, w, h] = leftAlignedTextArea(label, left, baseline)
    return this.isAreaCrossedByLine(rectAroundCenter({ x, y, w, h }))
  }

  reserveTextArea(label: LabelBlock, left: number, baseline: number): void {
    const [x, y, w, h] = leftAlignedTextArea(label, left, baseline)
    this.occupiedAreas.add(x, y, w + 2 * MAP_TEXT_MARGIN, h)
  }

  layoutText(text: string, size: number, maxWidth = this.defaultMaxTextWidth, styleBits = 0): LabelBlock {
    return layoutLabel(text, false, this.settings.measurer, size, maxWidth, styleBits)
  }

  private get defaultMaxTextWidth(): number {
    return this.compact ? Math.max(64, Math.min(120, this.width / 2)) : 4000
  }

  centeredTextToSvg(label: LabelBlock, x: number, y: number, attrs: string): string {
    const [halfWidth, halfHeight] = [label.width / 2, label.height / 2]
    this.extendDrawingBounds(x - halfWidth, y - halfHeight, x + halfWidth, y + halfHeight)
    return writeLabelText(label, x, y, attrs, this.icons)
  }

  /** All lines start at `x`. The first one is on `baseline`. */
  leftAlignedTextToSvg(label: LabelBlock, x: number, baseline: number, attrs: string): string {
    const top = baseline - label.size
    this.extendDrawingBounds(x, top, x + label.width, top + label.height + 4)
    return writeLeftAlignedText(label, x, baseline, attrs)
  }
}

/** Returns the center and the size of the area that the letters cover. */
function leftAlignedTextArea(
  { width, height, lineHeight, size }: LabelBlock,
  left: number,
  baseline: number,
) {
  const letters = size + height - lineHeight
  return [left + width / 2, baseline - 0.75 * size + letters / 2, width, letters] as const
}

function writeLeftAlignedText(label: LabelBlock, x: number, baseline: number, attrs: string): string {
  const common = commonStyleBits(label)
  let spans = ''
  for (const [index, line] of label.lines.entries()) {
    let positionAttrs = formatSvgNumbers` x="${x}" y="${baseline + index * label.lineHeight}"`
    for (const { text, style } of line) {
      if (!text) continue
      spans += `<tspan${positionAttrs}${fontAttrs(style & ~common)}>${escapeXml(text)}</tspan>`
      positionAttrs = ''
    }
  }
  return spans && `<text${addFontAttrs(attrs, common)} xml:space="preserve">${spans}</text>`
}

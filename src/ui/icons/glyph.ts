// Pictures as data: a view box and the shapes in it, in drawing order.
type ShapeTag = 'path' | 'circle' | 'rect' | 'ellipse' | 'line' | 'polyline' | 'polygon'

export interface GlyphElement {
  tag: ShapeTag
  /** Names in lower camel case, numbers as text. "currentColor" stands for the colour drawn in. */
  attrs: Readonly<Record<string, string>>
}

export interface IconDescriptor {
  viewBox: string
  /** Where the drawing comes from; never read. */
  source: string
  /** How much larger than its box it is drawn. Default 1.14, which fills the margin of a 24-unit picture. */
  opticalScale?: number
  elements: readonly GlyphElement[]
}

export const DEFAULT_ICON_STROKE_WIDTH = 1.5

/** What one shape is drawn with. A given stroke width touches stroked shapes only. */
export function buildElementProps(
  { attrs }: GlyphElement,
  color: string,
  strokeWidth?: number,
): Record<string, string | number> {
  const props: Record<string, string | number> = {}
  for (const [name, value] of Object.entries(attrs)) {
    if (name !== 'strokeWidth') props[name] = value === 'currentColor' ? color : value
  }
  if (attrs.stroke && attrs.stroke !== 'none') {
    props.strokeWidth = strokeWidth ?? Number(attrs.strokeWidth ?? DEFAULT_ICON_STROKE_WIDTH)
  }
  return props
}

const BOX = '0 0 24 24'

const LINE = {
  stroke: 'currentColor',
  strokeWidth: '1.5',
  strokeLinecap: 'round',
  strokeLinejoin: 'round',
  fill: 'none',
}
const SOLID = { fill: 'currentColor', fillRule: 'evenodd', clipRule: 'evenodd' }

export function linePath(d: string, attrs?: Record<string, string>): GlyphElement {
  return { tag: 'path', attrs: { d, ...LINE, ...attrs } }
}

export function solidPath(d: string): GlyphElement {
  return { tag: 'path', attrs: { d, ...SOLID } }
}

export function glyph(source: string, ...elements: GlyphElement[]): IconDescriptor {
  return { viewBox: BOX, source, elements }
}

/** A picture of strokes. Each path costs a native view in every row that shows it, so most have one. */
export function outline(source: string, ...paths: string[]): IconDescriptor {
  return glyph(source, ...paths.map(d => linePath(d)))
}

export function filled(source: string, ...paths: string[]): IconDescriptor {
  return glyph(source, ...paths.map(solidPath))
}

// Pictures as data: a view box and the shapes in it, in drawing order.
type ShapeTag = 'path' | 'circle' | 'rect' | 'ellipse' | 'line' | 'polyline' | 'polygon'

export interface IconSvgElement {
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
  elements: readonly IconSvgElement[]
}

export const DEFAULT_ICON_STROKE_WIDTH = 1.5

/** What one shape is drawn with. A given stroke width touches stroked shapes only. */
export function buildElementProps(
  { attrs }: IconSvgElement,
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

const VIEW_BOX = '0 0 24 24'

const LINE_ATTRS = {
  stroke: 'currentColor',
  strokeWidth: '1.5',
  strokeLinecap: 'round',
  strokeLinejoin: 'round',
  fill: 'none',
}
const SOLID_ATTRS = { fill: 'currentColor', fillRule: 'evenodd', clipRule: 'evenodd' }

export function createOutlineElement(d: string, attrs?: Record<string, string>): IconSvgElement {
  return { tag: 'path', attrs: { d, ...LINE_ATTRS, ...attrs } }
}

export function createFilledElement(d: string): IconSvgElement {
  return { tag: 'path', attrs: { d, ...SOLID_ATTRS } }
}

export function createIconDescriptor(source: string, ...elements: IconSvgElement[]): IconDescriptor {
  return { viewBox: VIEW_BOX, source, elements }
}

/** A picture of strokes. Each path costs a native view in every row that shows it, so most have one. */
export function createOutlineIcon(artworkOrigin: string, ...svgPaths: string[]): IconDescriptor {
  return createIconDescriptor(artworkOrigin, ...svgPaths.map(d => createOutlineElement(d)))
}

export function createFilledIcon(artworkOrigin: string, ...svgPaths: string[]): IconDescriptor {
  return createIconDescriptor(artworkOrigin, ...svgPaths.map(createFilledElement))
}

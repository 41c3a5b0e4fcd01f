// Icons as data: a view box and its shapes, in drawing order.
type ShapeTag = 'path' | 'circle' | 'rect' | 'ellipse' | 'line' | 'polyline' | 'polygon'

export interface IconSvgElement {
  tag: ShapeTag
  /** Attribute names are in camel case, and numbers are strings. "currentColor" stands for the color of the icon. */
  attrs: Readonly<Record<string, string>>
}

export interface IconDescriptor {
  viewBox: string
  /** Where the drawing comes from. For documentation only. */
  source: string
  /**
   * How much larger than its layout box the icon is drawn. Default 1.14, which compensates for the margin in a 24-unit
   * drawing.
   */
  opticalScale?: number
  elements: readonly IconSvgElement[]
}

export const DEFAULT_ICON_STROKE_WIDTH = 1.5

/** Returns the props of one shape. `strokeWidth` only affects shapes with strokes. */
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

export function createStrokedPath(pathData: string, attrs?: Record<string, string>): IconSvgElement {
  return { tag: 'path', attrs: { d: pathData, ...LINE_ATTRS, ...attrs } }
}

export function createFilledPath(pathData: string): IconSvgElement {
  return { tag: 'path', attrs: { d: pathData, ...SOLID_ATTRS } }
}

export function createIconDescriptor(artworkCredit: string, ...elements: IconSvgElement[]): IconDescriptor {
  return { viewBox: VIEW_BOX, source: artworkCredit, elements }
}

/**
 * Creates an icon from strokes. Each path costs a native view in every row with this icon, so most icons have a single
 * path.
 */
export function createOutlineIcon(artworkCredit: string, ...svgPaths: string[]): IconDescriptor {
  return createIconDescriptor(artworkCredit, ...svgPaths.map(d => createStrokedPath(d)))
}

export function createFilledIcon(artworkCredit: string, ...svgPaths: string[]): IconDescriptor {
  return createIconDescriptor(artworkCredit, ...svgPaths.map(createFilledPath))
}

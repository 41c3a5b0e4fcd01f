// Draws the app's small pictures in one colour, and the marks of brands.
import { createElement, type ElementType, memo } from 'react'
import { Circle, Ellipse, Line, Path, Polygon, Polyline, Rect, Svg } from '@/platform/svg'
import { sizes, useColors } from '../theme/theme'
import { buildElementProps, type IconDescriptor, type IconSvgElement } from './iconDescriptor'
import { type IconName, TARN_ICONS } from './tarnIcons'

export {
  buildElementProps,
  DEFAULT_ICON_STROKE_WIDTH,
  type IconDescriptor,
  type IconSvgElement as GlyphElement,
} from './iconDescriptor'
export { type IconName, TARN_ICONS } from './tarnIcons'

const SHAPES = new Map<string, ElementType>([
  ['path', Path],
  ['circle', Circle],
  ['rect', Rect],
  ['ellipse', Ellipse],
  ['line', Line],
  ['polyline', Polyline],
  ['polygon', Polygon],
])

const OPTICAL_SCALE = 1.14

function drawElements(
  elements: readonly IconSvgElement[],
  propsOf: (element: IconSvgElement) => Record<string, string | number>,
) {
  return elements.map((element, index) => {
    const shape = SHAPES.get(element.tag)
    return shape && createElement(shape, { key: index, ...propsOf(element) })
  })
}

interface GlyphIconProps {
  descriptor: IconDescriptor | undefined
  /** The side of the box it takes in the layout. Default 20. */
  size?: number
  /** Default the palette's ink. */
  color?: string
  /** Default what the picture was drawn with, mostly 1.5. */
  strokeWidth?: number
}

export const GlyphIcon = memo(function GlyphIcon({
  descriptor,
  size = sizes.icon,
  color,
  strokeWidth,
}: GlyphIconProps) {
  const { ink } = useColors()
  if (!descriptor) return null
  const side = Math.round(size * (descriptor.opticalScale ?? OPTICAL_SCALE) * 100) / 100
  // The drawing is larger than its box: it overflows evenly, and doesn't shrink.
  const svgStyle = { position: 'relative', flexShrink: 0, margin: (size - side) / 2 } as const
  return (
    <Svg width={side} height={side} viewBox={descriptor.viewBox} fill="none" style={svgStyle}>
      {drawElements(descriptor.elements, element => buildElementProps(element, color ?? ink, strokeWidth))}
    </Svg>
  )
})

/** Lets a plain text through, as tool steps carry one, but refuses a misspelt literal. */
type CheckedIconName<Name extends string> = string extends Name ? Name : Name extends IconName ? Name : never

interface IconProps<Name extends string = IconName> extends Omit<GlyphIconProps, 'descriptor'> {
  name: CheckedIconName<Name>
}

/** A name that isn't in the table draws nothing. */
export function Icon<Name extends string>({ name, ...iconProps }: IconProps<Name>) {
  return <GlyphIcon descriptor={findIcon(name)} {...iconProps} />
}

function findIcon(name: string): IconDescriptor | undefined {
  return Object.hasOwn(TARN_ICONS, name) ? TARN_ICONS[name as IconName] : undefined
}

interface BrandGlyphIconProps {
  viewBox: string
  elements: readonly IconSvgElement[]
  color: string
  /** Set when the mark has colours of its own beside the given one. */
  multicolor?: boolean
  size?: number
}

export const BrandGlyphIcon = memo(function BrandGlyphIcon({
  viewBox,
  elements,
  color,
  multicolor = false,
  size = 20,
}: BrandGlyphIconProps) {
  return (
    <Svg width={size} height={size} viewBox={viewBox} fill="none">
      {drawElements(elements, ({ attrs }) =>
        multicolor && attrs.fill !== 'currentColor' ? attrs : { ...attrs, fill: color },
      )}
    </Svg>
  )
})

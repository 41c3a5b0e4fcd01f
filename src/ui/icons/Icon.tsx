// Renders the app's icons in a single color, and the logos of brands.
import { createElement, type ElementType, memo } from 'react'
import { Circle, Ellipse, Line, Path, Polygon, Polyline, Rect, Svg } from '@/platform/svg'
import { sizes, useColors } from '../theme/theme'
import { buildElementProps, type IconDescriptor, type IconSvgElement } from './iconDescriptor'
import { type IconName, TARN_ICONS } from './tarnIcons'

export {
  buildElementProps,
  DEFAULT_ICON_STROKE_WIDTH,
  type IconDescriptor,
  type IconSvgElement,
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
  /** Side of the icon's layout box. Default 20. */
  size?: number
  /** Default: the palette's `ink`. */
  color?: string
  /** Default: the stroke width of the original drawing, usually 1.5. */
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
  // The drawing is larger than its layout box. The negative margin keeps it centered, and `flexShrink` prevents it from
  // becoming smaller.
  const svgStyle = { position: 'relative', flexShrink: 0, margin: (size - side) / 2 } as const
  return (
    <Svg width={side} height={side} viewBox={descriptor.viewBox} fill="none" style={svgStyle}>
      {drawElements(descriptor.elements, element => buildElementProps(element, color ?? ink, strokeWidth))}
    </Svg>
  )
})

/**
 * Rejects a misspelled icon name in the code. A value of type `string`, such as the icon name of a tool step, is always
 * accepted.
 */
type CheckedIconName<Name extends string> = string extends Name ? Name : Name extends IconName ? Name : never

interface IconProps<Name extends string = IconName> extends Omit<GlyphIconProps, 'descriptor'> {
  name: CheckedIconName<Name>
}

/** Renders nothing for an unknown name. */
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
  /** True if the artwork also has colors of its own. */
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

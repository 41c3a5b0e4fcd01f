// Renders a parsed diagram at any size.
import { type ComponentType, createElement, memo, type ReactNode } from 'react'
import {
  Circle,
  ClipPath,
  Defs,
  Ellipse,
  G,
  Line,
  LinearGradient,
  Marker,
  Path,
  Pattern,
  Polygon,
  Polyline,
  RadialGradient,
  Rect,
  Stop,
  Svg,
  Symbol as SvgSymbol,
  Text,
  TSpan,
  Use,
} from 'react-native-svg'
import type { SvgNode } from './parseSvg'

/**
 * Keys are case-sensitive SVG tag names. A tag that isn't listed draws nothing, and its content is
 * dropped with it.
 */
const SVG_COMPONENTS = new Map<string, unknown>([
  ['g', G],
  ['defs', Defs],
  ['marker', Marker],
  ['clipPath', ClipPath],
  ['linearGradient', LinearGradient],
  ['radialGradient', RadialGradient],
  ['stop', Stop],
  ['pattern', Pattern],
  ['path', Path],
  ['rect', Rect],
  ['circle', Circle],
  ['ellipse', Ellipse],
  ['line', Line],
  ['polyline', Polyline],
  ['polygon', Polygon],
  ['text', Text],
  ['tspan', TSpan],
  ['use', Use],
  ['symbol', SvgSymbol],
])

export interface DiagramPictureProps {
  drawing: SvgNode
  width: number
  height: number
  testID: string
}

/**
 * `memo` compares props by identity, so a render is skipped only if the caller passes the same
 * `drawing` object again, as the cache in `VurezadBlock` does.
 */
export const DiagramPicture = memo(function DiagramPicture(props: DiagramPictureProps) {
  const { drawing, width, height, testID } = props
  // The root's own size is kept away from the group. The `viewBox` scales the content to the size
  // passed in, and the remaining root props override the group's font defaults.
  const { viewBox, width: _w, height: _h, ...styleProps } = drawing.props
  return (
    <Svg testID={testID} width={width} height={height} viewBox={String(viewBox)}>
      {/* The layout of the diagram was computed for this font. */}
      <G fontSize={16} fontFamily="sans-serif" {...styleProps}>
        {drawing.children.map(renderNode)}
      </G>
    </Svg>
  )
})

/**
 * Walks the tree depth first. The index is enough as a key, because siblings keep their order
 * within a drawing.
 */
function renderNode(child: SvgNode | string, key: number): ReactNode {
  if (typeof child === 'string') return child
  const SvgComponent = SVG_COMPONENTS.get(child.tag) as ComponentType<object> | undefined
  return (
    SvgComponent && createElement(SvgComponent, { key, ...child.props }, ...child.children.map(renderNode))
  )
}

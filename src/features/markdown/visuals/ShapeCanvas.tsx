// A drawing of simple shapes that fills the available width.
import { View } from 'react-native'
import Svg, { Circle, Line, Polyline, Rect, Text } from 'react-native-svg'
import { WEB_FONT_FAMILY } from '@/ui/text/fonts'
import { useVisualColor } from '../charts/chartStyles'
import { type CanvasShape, type VisualNode, visualAspectRatio } from './inlineVisualNode'

/**
 * Shapes keep the coordinates of the drawing, and the view box scales them to the view. A drawing
 * 600 wide in a view 300 wide is halved, including line widths and the font size of labels,
 * provided that the aspect ratio is the drawing's own. Shapes are painted in list order, so later
 * ones cover earlier ones.
 */
export function ShapeCanvas({ node }: { node: Extract<VisualNode, { kind: 'canvas' }> }) {
  const { width, height, shapes } = node
  return (
    <View style={{ width: '100%', aspectRatio: visualAspectRatio(width, height) }}>
      <Svg width="100%" height="100%" viewBox={`0 0 ${width} ${height}`}>
        {shapes.map((shape, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: shapes have no id
          <Shape key={i} shape={shape} />
        ))}
      </Svg>
    </View>
  )
}

function Shape({ shape }: { shape: CanvasShape }) {
  // The hook runs once, ahead of the switch, and the function it returns then resolves the color.
  const color = useVisualColor()(shape.color)
  switch (shape.kind) {
    case 'rect':
      return <Rect x={shape.x} y={shape.y} width={shape.width} height={shape.height} fill={color} />
    case 'circle':
      return <Circle cx={shape.x} cy={shape.y} r={shape.radius} fill={color} />
    case 'line': {
      const { x1, y1, x2, y2, width } = shape
      return <Line x1={x1} y1={y1} x2={x2} y2={y2} stroke={color} strokeWidth={width} />
    }
    case 'polyline':
      // Without `fill="none"`, SVG would fill the area enclosed by the line.
      return <Polyline points={shape.points.join(' ')} stroke={color} strokeWidth={shape.width} fill="none" />
    case 'label':
      // In SVG, `y` is the baseline of the text, not its top edge.
      return (
        <Text x={shape.x} y={shape.y} fontFamily={WEB_FONT_FAMILY} fontSize={12} fill={color}>
          {shape.text}
        </Text>
      )
  }
}

// Line, area and bar charts.
import Svg, { Path, Rect, Text } from 'react-native-svg'
import { useColors, useScheme, withAlpha } from '@/ui/theme/theme'
import { type CartesianInput, drawCartesian, type PlacedText } from './cartesianShape'
import { Cells, Line, Marker, Measured } from './kit'
import { type AxisStyle, SERIES, useAxis, useVisualColor } from './visualColors'

type CartesianProps = Omit<CartesianInput, 'width' | 'colors'>

export function Cartesian(props: CartesianProps) {
  return <Measured height={props.height}>{width => <Drawing {...props} width={width} />}</Measured>
}

function Drawing(props: CartesianProps & { width: number }) {
  const { width, height, series } = props
  const { content } = useColors()
  const washOpacity = useScheme() === 'dark' ? 0.07 : 0.04
  const colorOf = useVisualColor()
  const axis = useAxis()
  const drawing = drawCartesian({
    ...props,
    colors: series.map(({ color }, i) => colorOf(color ?? `series${(i % SERIES) + 1}`)),
  })
  if (!drawing) return null
  const { plot, gridLines, texts, cells, curves, markers, value } = drawing
  return (
    <Svg width={width} height={height}>
      {gridLines.map(y => (
        <Rect
          key={y}
          x={plot.x}
          y={plot.y + y}
          width={plot.width}
          height={1}
          fill={withAlpha(content, 0.07)}
        />
      ))}
      {texts.map(text => (
        <Label key={`${text.x} ${text.y}`} {...text} axis={axis} />
      ))}
      {curves.map(
        ({ wash, color }, i) =>
          wash && (
            <Path
              // biome-ignore lint/suspicious/noArrayIndexKey: a series has no other name
              key={i}
              d={wash}
              transform={`translate(${plot.x} ${plot.y})`}
              fill={color}
              fillOpacity={washOpacity}
            />
          ),
      )}
      <Cells paths={cells} x={plot.x} y={plot.y} />
      {curves.map(({ path, color }, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a series has no other name
        <Line key={i} d={path} color={color} x={plot.x} y={plot.y} width={2} />
      ))}
      {markers.map(({ x, y, color }, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a series has no other name
        <Marker key={i} x={plot.x + x} y={plot.y + y} color={color} />
      ))}
      {value && <Label {...value} axis={{ ...axis, fill: withAlpha(content, 0.9) }} />}
    </Svg>
  )
}

function Label({ x, y, text, anchor, axis }: PlacedText & { axis: AxisStyle }) {
  return (
    <Text {...axis} x={x} y={y} textAnchor={anchor}>
      {text}
    </Text>
  )
}

// Line, area and bar charts.
import Svg, { Path, Rect, Text } from 'react-native-svg'
import { useColors, useScheme, withAlpha } from '@/ui/theme/theme'
import {
  type CartesianChartInput,
  layoutCartesianChart,
  type PositionedChartLabel,
} from './cartesianChartLayout'
import { Cells, Line, Marker, Measured } from './chartElements'
import { type ChartAxisTextStyle, SERIES_COLOR_COUNT, useAxis, useVisualColor } from './chartStyles'

/**
 * Callers can't pass the width or the final colors: the width comes from `Measured`, and the
 * colors are resolved from the theme below.
 */
type CartesianProps = Omit<CartesianChartInput, 'width' | 'colors'>

export function Cartesian(props: CartesianProps) {
  return <Measured height={props.height}>{width => <CartesianSvg {...props} width={width} />}</Measured>
}

/**
 * A separate component, because the layout needs a width, which is known only inside the render
 * function of `Measured`.
 */
function CartesianSvg(props: CartesianProps & { width: number }) {
  const { width, height, series } = props
  const { content } = useColors()
  const areaOpacity = useScheme() === 'dark' ? 0.07 : 0.04
  const colorOf = useVisualColor()
  const axisTextStyle = useAxis()
  // `colors` comes after the spread and has one entry per series, in the same order. A series
  // without its own color gets one by position: the first is `series1`, and after
  // `SERIES_COLOR_COUNT` series the names start over.
  const layout = layoutCartesianChart({
    ...props,
    colors: series.map(({ color }, i) => colorOf(color ?? `series${(i % SERIES_COLOR_COUNT) + 1}`)),
  })
  // Keep this return below the hooks, since React needs them to run in the same order on every
  // render.
  if (!layout) return null
  // Grid lines, cells, curves and markers are relative to the plot and are shifted by `plot.x` and
  // `plot.y` when drawn. `texts` and `valueLabel` are already in the coordinates of the whole
  // drawing, so they must not be shifted again.
  const { plot, gridLines, texts, cells, curves, markers, valueLabel } = layout
  // SVG paints in document order, so areas lie below the cells, lines and markers cover both, and
  // the value label ends up on top.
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
        <ChartLabel key={`${text.x} ${text.y}`} {...text} axis={axisTextStyle} />
      ))}
      {curves.map(
        ({ areaPath, color }, i) =>
          areaPath && (
            <Path
              // biome-ignore lint/suspicious/noArrayIndexKey: series have no id
              key={i}
              d={areaPath}
              transform={`translate(${plot.x} ${plot.y})`}
              fill={color}
              fillOpacity={areaOpacity}
            />
          ),
      )}
      <Cells paths={cells} x={plot.x} y={plot.y} />
      {curves.map(({ path, color }, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: series have no id
        <Line key={i} d={path} color={color} x={plot.x} y={plot.y} width={2} />
      ))}
      {markers.map(({ x, y, color }, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: series have no id
        <Marker key={i} x={plot.x + x} y={plot.y + y} color={color} />
      ))}
      {valueLabel && (
        <ChartLabel {...valueLabel} axis={{ ...axisTextStyle, fill: withAlpha(content, 0.9) }} />
      )}
    </Svg>
  )
}

/**
 * The position and anchor follow the spread style, so they win over equally named properties in
 * `axis`.
 */
function ChartLabel({ x, y, text, anchor, axis }: PositionedChartLabel & { axis: ChartAxisTextStyle }) {
  return (
    <Text {...axis} x={x} y={y} textAnchor={anchor}>
      {text}
    </Text>
  )
}

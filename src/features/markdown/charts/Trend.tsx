// The sparkline below a statistic.
import Svg from 'react-native-svg'
import { Cells, Line, Marker, Measured } from './chartElements'
import { layoutSparkline, SPARKLINE_HEIGHT } from './sparklineLayout'

export function Trend({ values, tint }: { values: readonly number[]; tint: string }) {
  return (
    <Measured height={SPARKLINE_HEIGHT}>
      {width => {
        // Computed inside the render function because the points depend on the measured width.
        const layout = layoutSparkline(values, width, tint)
        // Without a layout nothing is drawn, but `Measured` is still given the same height.
        if (!layout) return null
        // The line is painted over the cells, and the marker at the latest point over both.
        return (
          <Svg width={width} height={SPARKLINE_HEIGHT}>
            <Cells paths={layout.cells} />
            <Line d={layout.path} color={tint} x={0} y={0} width={1.5} />
            <Marker {...layout.end} color={tint} />
          </Svg>
        )
      }}
    </Measured>
  )
}

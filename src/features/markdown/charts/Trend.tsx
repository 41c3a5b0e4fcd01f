// The small line under a figure.
import Svg from 'react-native-svg'
import { Cells, Line, Marker, Measured } from './kit'
import { drawTrend, TREND_HEIGHT } from './trendShape'

export function Trend({ values, tint }: { values: readonly number[]; tint: string }) {
  return (
    <Measured height={TREND_HEIGHT}>
      {width => {
        const drawing = drawTrend(values, width, tint)
        if (!drawing) return null
        return (
          <Svg width={width} height={TREND_HEIGHT}>
            <Cells paths={drawing.cells} />
            <Line d={drawing.path} color={tint} x={0} y={0} width={1.5} />
            <Marker {...drawing.end} color={tint} />
          </Svg>
        )
      }}
    </Measured>
  )
}

// A value on a ring that is open at the bottom.
import Svg, { Text } from 'react-native-svg'
import { BROWSER_FONT } from '@/ui/text/fonts'
import { useColors, weights, withAlpha } from '@/ui/theme/theme'
import { Cells, Measured } from './kit'
import { labelLines, labelWidth } from './labels'
import { GAUGE_SIZE, gaugeCells, gaugeRing } from './ringShapes'
import { figure, percent } from './scale'
import { useAxis } from './visualColors'

interface GaugeProps {
  label: string
  value: number
  min: number
  max: number
  unit?: string
  tint: string
}

/** As high as the largest ring reaches, with room for the two end values. */
const HEIGHT = GAUGE_SIZE / 2 + 109 * Math.SQRT1_2 + 18

const LABEL_SIZE = 12

export function Gauge(props: GaugeProps) {
  return <Measured height={HEIGHT}>{width => <Drawing {...props} width={width} />}</Measured>
}

function Drawing({ label, value, min, max, unit, tint, width }: GaugeProps & { width: number }) {
  const { content } = useColors()
  const axis = useAxis()
  const ring = gaugeRing(width)
  const { size, radius, thickness } = ring
  const left = Math.round((width - size) / 2)
  const middle = left + size / 2
  const filled = Math.min(Math.max((value - min) / (max - min || 1), 0), 1)
  const reach = radius * Math.SQRT1_2
  const ends = size / 2 + reach + thickness / 2 + 15
  const text = gaugeText(value, unit)
  // Within the ring, where its value and label stand.
  const room = Math.max(2 * radius - thickness - 16, 16)
  return (
    <Svg width={width} height={HEIGHT}>
      <Cells paths={gaugeCells(ring, HEIGHT, filled, tint, withAlpha(tint, 0.14))} x={left} />
      <Text
        x={middle}
        y={size / 2 - 4 + 0.05 * size}
        textAnchor="middle"
        fontFamily={BROWSER_FONT}
        fontSize={Math.floor(Math.min(Math.round(0.15 * size), room / labelWidth(text, 1)))}
        fontWeight={weights.title}
        fill={content}
      >
        {text}
      </Text>
      {labelLines(label, 0.9 * room, LABEL_SIZE, 2).map((line, i) => (
        <Text
          // biome-ignore lint/suspicious/noArrayIndexKey: a line has no other name than its place
          key={i}
          x={middle}
          y={size / 2 + 0.1 * size + 10 + 14 * i}
          textAnchor="middle"
          fontFamily={BROWSER_FONT}
          fontSize={LABEL_SIZE}
          fill={withAlpha(content, 0.6)}
        >
          {line}
        </Text>
      ))}
      <Text {...axis} x={middle - reach} y={ends} textAnchor="middle">
        {figure(min)}
      </Text>
      <Text {...axis} x={middle + reach} y={ends} textAnchor="middle">
        {figure(max)}
      </Text>
    </Svg>
  )
}

export function gaugeText(value: number, unit = ''): string {
  if (unit === '%') return percent(value)
  return unit ? `${figure(value)} ${unit}` : figure(value)
}

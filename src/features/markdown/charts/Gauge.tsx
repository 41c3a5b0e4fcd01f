// A gauge: shows a value on a ring that is open at the bottom.
import Svg, { Text } from 'react-native-svg'
import { WEB_FONT_FAMILY } from '@/ui/text/fonts'
import { useColors, weights, withAlpha } from '@/ui/theme/theme'
import { Cells, Measured } from './chartElements'
import { estimateLabelWidth, wrapLabel } from './chartLabels'
import { formatCompactNumber, formatPercent } from './chartScale'
import { useAxis } from './chartStyles'
import { computeGaugeRing, gaugePathsByColor, MAX_GAUGE_SIZE } from './gaugeAndDonutPaths'

interface GaugeProps {
  label: string
  /**
   * May lie outside `min` and `max`: the ring then stops at its end, but the text still shows the
   * real value.
   */
  value: number
  min: number
  max: number
  unit?: string
  /**
   * Colors the filled part; the rest of the ring uses it at 14% opacity.
   */
  tint: string
}

/** Enough for the largest ring and for the labels of the minimum and maximum below it. */
const HEIGHT = MAX_GAUGE_SIZE / 2 + 109 * Math.SQRT1_2 + 18

/**
 * Used both to wrap the label and to draw it. If the two sizes differed, the lines would be broken
 * for the wrong width.
 */
const LABEL_FONT_SIZE = 12

export function Gauge(props: GaugeProps) {
  return <Measured height={HEIGHT}>{width => <GaugeSvg {...props} width={width} />}</Measured>
}

function GaugeSvg({ label, value, min, max, unit, tint, width }: GaugeProps & { width: number }) {
  const { content } = useColors()
  const axisTextStyle = useAxis()
  const ring = computeGaugeRing(width)
  const { size, radius, thickness } = ring
  // Centers the ring on a whole pixel. For a width of 301 and a size of 200, it is 51, so the
  // texts are centered on 151 rather than 150.5 and stay aligned with the ring.
  const left = Math.round((width - size) / 2)
  const centerX = left + size / 2
  // The filled share, from 0 to 1: a value of 30 between 20 and 60 gives 10 / 40 = 0.25. If `min`
  // equals `max`, dividing by 1 avoids a division by zero.
  const filled = Math.min(Math.max((value - min) / (max - min || 1), 0), 1)
  // The ring's ends lie 45° below the horizontal, so the same offset serves both directions: about
  // 70.7 for a radius of 100. The labels for `min` and `max` sit under these ends.
  const endLabelOffset = radius * Math.SQRT1_2
  const endLabelY = size / 2 + endLabelOffset + thickness / 2 + 15
  const text = formatGaugeValue(value, unit)
  // Width available inside the ring for the value and its label.
  const maxTextWidth = Math.max(2 * radius - thickness - 16, 16)
  // The value's font is at most 15% of the ring's size, and smaller if the text would be wider
  // than the space inside.
  return (
    <Svg width={width} height={HEIGHT}>
      <Cells paths={gaugePathsByColor(ring, HEIGHT, filled, tint, withAlpha(tint, 0.14))} x={left} />
      <Text
        x={centerX}
        y={size / 2 - 4 + 0.05 * size}
        textAnchor="middle"
        fontFamily={WEB_FONT_FAMILY}
        fontSize={Math.floor(Math.min(Math.round(0.15 * size), maxTextWidth / estimateLabelWidth(text, 1)))}
        fontWeight={weights.title}
        fill={content}
      >
        {text}
      </Text>
      {wrapLabel(label, 0.9 * maxTextWidth, LABEL_FONT_SIZE, 2).map((line, i) => (
        <Text
          // biome-ignore lint/suspicious/noArrayIndexKey: lines have no id
          key={i}
          x={centerX}
          y={size / 2 + 0.1 * size + 10 + 14 * i}
          textAnchor="middle"
          fontFamily={WEB_FONT_FAMILY}
          fontSize={LABEL_FONT_SIZE}
          fill={withAlpha(content, 0.6)}
        >
          {line}
        </Text>
      ))}
      <Text {...axisTextStyle} x={centerX - endLabelOffset} y={endLabelY} textAnchor="middle">
        {formatCompactNumber(min)}
      </Text>
      <Text {...axisTextStyle} x={centerX + endLabelOffset} y={endLabelY} textAnchor="middle">
        {formatCompactNumber(max)}
      </Text>
    </Svg>
  )
}

export function formatGaugeValue(value: number, unit = ''): string {
  // The percent sign is left to `formatPercent`, and the value isn't scaled: 42 means 42 percent.
  // Other units follow the number after a space.
  if (unit === '%') return formatPercent(value)
  return unit ? `${formatCompactNumber(value)} ${unit}` : formatCompactNumber(value)
}

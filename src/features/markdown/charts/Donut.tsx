// A donut chart with the total in the middle and a legend next to it.
import { View } from 'react-native'
import Svg, { Text } from 'react-native-svg'
import { createNumberFormatter } from '@/i18n/formats'
import { WEB_FONT_FAMILY } from '@/ui/text/fonts'
import { useColors, weights } from '@/ui/theme/theme'
import { ChartText } from './ChartText'
import { Cells } from './chartElements'
import { estimateLabelWidth, truncateLabel } from './chartLabels'
import { formatCompactNumber, formatPercent } from './chartScale'
import { SERIES_COLOR_COUNT, useAxis, useVisualColor } from './chartStyles'
import { DONUT_CENTER, DONUT_INNER_RADIUS, DONUT_SIZE, donutPathsByColor } from './gaugeAndDonutPaths'

interface DonutSlice {
  label: string
  /**
   * A negative value adds nothing to the total.
   */
  value: number
  /** A color role, such as "positive". Default: the next series color. */
  color?: string
}

interface DonutProps {
  slices: readonly DonutSlice[]
  /**
   * Drawn in capitals above the number and cut to the width of the hole. Without it, the number
   * moves up from 12 to 8 below the center.
   */
  label?: string
  /** Shown in the middle instead of the total. */
  value?: string
}

/**
 * The ring and the legend are both built from `slices` in the same order, so a slice finds its
 * color by its index.
 */
export function Donut({ slices, label, value }: DonutProps) {
  const { content } = useColors()
  const colorOf = useVisualColor()
  const axisTextStyle = useAxis()
  // Resolved once for both the ring and the legend squares, so the two can't disagree. A slice
  // without a color takes the series color of its position, starting over after
  // `SERIES_COLOR_COUNT`.
  const colors = slices.map(({ color }, i) => colorOf(color ?? `series${(i % SERIES_COLOR_COUNT) + 1}`))
  const values = slices.map(slice => slice.value)
  // Slices of 30, -10 and 90 give 120, not 110.
  const total = values.reduce((sum, sliceValue) => sum + Math.max(sliceValue, 0), 0)
  const text = value ?? formatDonutTotal(total)
  // Drawing coordinates are fixed by the `viewBox`, so the texts shrink together with the ring.
  // The number's font size is the free width divided by the text's estimated width at size 1, at
  // most 26, so a long number gets smaller instead of touching the ring. The legend wraps below
  // the ring if it can't get 140 pixels beside it.
  return (
    <View style={{ flexDirection: 'row', flexWrap: 'wrap', gap: 24, alignItems: 'center' }}>
      {/* In a narrow column, the ring shrinks instead of being cut off at the side. */}
      <View style={{ width: DONUT_SIZE, maxWidth: '100%', aspectRatio: 1 }}>
        <Svg width="100%" height="100%" viewBox={`0 0 ${DONUT_SIZE} ${DONUT_SIZE}`}>
          <Cells paths={donutPathsByColor(values, colors)} />
          {label && (
            <Text {...axisTextStyle} x={DONUT_CENTER} y={DONUT_CENTER - 12} textAnchor="middle">
              {truncateLabel(label.toUpperCase(), 2 * DONUT_INNER_RADIUS - 10)}
            </Text>
          )}
          <Text
            x={DONUT_CENTER}
            y={DONUT_CENTER + (label ? 12 : 8)}
            textAnchor="middle"
            fontFamily={WEB_FONT_FAMILY}
            fontSize={Math.floor(Math.min(26, (2 * DONUT_INNER_RADIUS - 16) / estimateLabelWidth(text, 1)))}
            fontWeight={weights.title}
            fill={content}
          >
            {text}
          </Text>
        </Svg>
      </View>
      <View style={{ flex: 1, minWidth: 140, gap: 8 }}>
        {slices.map((slice, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two slices may have the same label
          <View key={i} style={{ flexDirection: 'row', alignItems: 'center', gap: 8 }}>
            <View style={{ width: 9, height: 9, backgroundColor: colors[i] }} />
            <ChartText size={12} opacity={0.8} numberOfLines={1} style={{ flex: 1 }}>
              {slice.label}
            </ChartText>
            <ChartText size={12} opacity={0.5} mono>
              {formatSlice(slice.value, total)}
            </ChartText>
          </View>
        ))}
      </View>
    </View>
  )
}

function formatSlice(value: number, total: number): string {
  // A total of 0 yields 0 percent here instead of the NaN of 0 / 0. Otherwise, 30 of 120 becomes
  // 25, since `formatPercent` takes percentages and not fractions.
  return `${formatCompactNumber(value)} · ${formatPercent(total && (value / total) * 100)}`
}

const formatGrouped = createNumberFormatter({ maximumFractionDigits: 0 })

export function formatDonutTotal(total: number): string {
  // From 10,000 on, the total is written out as a grouped whole number; smaller ones use the
  // compact format. The sign doesn't affect the choice, though `Donut` itself never passes a
  // negative total.
  return Math.abs(total) >= 10_000 ? formatGrouped(total) : formatCompactNumber(total)
}

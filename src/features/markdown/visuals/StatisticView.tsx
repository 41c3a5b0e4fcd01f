// A statistic: a label, a value and how the value changed.
import { useState } from 'react'
import { View } from 'react-native'
import { Text } from '@/ui/text/Text'
import { useFontScale } from '@/ui/text/useFontScale'
import { MAX_FONT_SCALE, tabularNums, useColors, weights } from '@/ui/theme/theme'
import { ChartText } from '../charts/ChartText'
import { estimateLabelWidth } from '../charts/chartLabels'
import { useVisualColor } from '../charts/chartStyles'
import { Trend } from '../charts/Trend'
import type { StatisticNode } from './inlineVisualNode'

/** Color roles that are shades of the text color. A trend line in one of them would look like text. */
const TEXT_SHADES = new Set<string | undefined>([undefined, 'ink', 'muted', 'faint'])

export function StatisticView({ node }: { node: StatisticNode }) {
  const { accent } = useColors()
  const colorOf = useVisualColor()
  const { label, value, color, trend = [], lower_is_better: lowerIsBetter = false } = node
  const { change, detail } = splitChange(node)
  const [width, setWidth] = useState(0)
  const scale = useFontScale()
  const formattedChange = change === null ? null : formatStatChange(change, lowerIsBetter)
  return (
    <View style={{ gap: 4 }} onLayout={event => setWidth(event.nativeEvent.layout.width)}>
      <ChartText size={13} opacity={0.6} numberOfLines={1}>
        {label}
      </ChartText>
      <Text
        maxFontSizeMultiplier={MAX_FONT_SCALE}
        // Until the width is known, keep a long number on one line. Otherwise it would briefly wrap, and the layout
        // would jump.
        numberOfLines={width > 0 || /\s/.test(value) ? undefined : 1}
        style={{
          ...tabularNums,
          fontSize: statFontSize(value, width / scale),
          lineHeight: 38,
          fontWeight: weights.title,
          color: colorOf(color ?? 'ink'),
        }}
      >
        {value}
      </Text>
      {(change !== null || detail !== null) && (
        <View style={{ flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 }}>
          {formattedChange && (
            <ChartText size={12} mono style={{ color: colorOf(formattedChange.color) }}>
              {formattedChange.text}
            </ChartText>
          )}
          {detail !== null && (
            <ChartText size={12} opacity={0.55}>
              {detail}
            </ChartText>
          )}
        </View>
      )}
      {trend.length > 1 && (
        <View style={{ marginTop: 4 }}>
          <Trend values={trend} tint={TEXT_SHADES.has(color) ? accent : colorOf(color)} />
        </View>
      )}
    </View>
  )
}

const VALUE_FONT_SIZE = { min: 17, max: 30 }

/**
 * Shrinks the font so that a number never breaks into two lines: "¥12,345,67" above "8" would look like a different
 * amount.
 */
export function statFontSize(value: string, width: number): number {
  const maxWordWidth = value.split(/\s+/).reduce((max, word) => Math.max(max, estimateLabelWidth(word, 1)), 0)
  const fitting = width > 0 && maxWordWidth > 0 ? Math.floor(width / maxWordWidth) : VALUE_FONT_SIZE.max
  return Math.min(Math.max(fitting, VALUE_FONT_SIZE.min), VALUE_FONT_SIZE.max)
}

/** Matches changes such as "+5%", "↓ 3", "up 12%" and "$5", but not "($5)", which may be a rise or a fall. */
const HAS_CLEAR_DIRECTION = /^(?:[-−–+↑↗▲△↓↘▼▽]|(?:up|down)\b|\p{Sc}?[\d.])/iu

/** Formats a change with the app's own arrow, and selects its color. A change of 0 is neither good nor bad. */
export function formatStatChange(change: string, lowerIsBetter: boolean): { text: string; color: string } {
  const text = change.replace(/^[↑↗▲△↓↘▼▽]\s*/, '')
  if (!/[1-9]/.test(text) || !HAS_CLEAR_DIRECTION.test(change)) return { text, color: 'muted' }
  const fell = /^(?:[-−–↓↘▼▽]|down\b)/i.test(change)
  return { text: `${fell ? '▼' : '▲'} ${text}`, color: fell === lowerIsBetter ? 'positive' : 'negative' }
}

/**
 * Separates the change from the detail, because agents may write both in one field: `"+4% vs last week"` → `"+4%"` and
 * `"vs last week"`.
 */
function splitChange({ delta, detail }: Pick<StatisticNode, 'delta' | 'detail'>): {
  change: string | null
  detail: string | null
} {
  if (delta) return { change: delta, detail: detail || null }
  const [, change = null, rest = ''] = /^([+−-]\d\S*)(?:\s+(.*))?$/.exec(detail ?? '') ?? []
  return change === null ? { change, detail: detail || null } : { change, detail: rest || null }
}

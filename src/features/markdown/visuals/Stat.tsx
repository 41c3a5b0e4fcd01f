// One figure: what it is, how much, and how it changed.
import { useState } from 'react'
import { View } from 'react-native'
import { Text } from '@/ui/text/Text'
import { useFontScale } from '@/ui/text/useFontScale'
import { MAX_FONT_SCALE, tabularNums, useColors, weights } from '@/ui/theme/theme'
import { labelWidth } from '../charts/labels'
import { Trend } from '../charts/Trend'
import { VisualText } from '../charts/VisualText'
import { useVisualColor } from '../charts/visualColors'
import type { StatNode } from './tree'

/** Roles that are shades of the ink; a line in them would look like text. */
const SHADES = new Set<string | undefined>([undefined, 'ink', 'muted', 'faint'])

export function Stat({ node }: { node: StatNode }) {
  const { accent } = useColors()
  const colorOf = useVisualColor()
  const { label, value, color, trend = [], lower_is_better: lowerIsBetter = false } = node
  const { change, detail } = statChange(node)
  const [width, setWidth] = useState(0)
  const scale = useFontScale()
  const shown = change === null ? null : readChange(change, lowerIsBetter)
  return (
    <View style={{ gap: 4 }} onLayout={event => setWidth(event.nativeEvent.layout.width)}>
      <VisualText size={13} strength={0.6} numberOfLines={1}>
        {label}
      </VisualText>
      <Text
        maxFontSizeMultiplier={MAX_FONT_SCALE}
        // Before its size is known, a long figure would take a second line and give it back.
        numberOfLines={width > 0 || /\s/.test(value) ? undefined : 1}
        style={{
          ...tabularNums,
          fontSize: valueSize(value, width / scale),
          lineHeight: 38,
          fontWeight: weights.title,
          color: colorOf(color ?? 'ink'),
        }}
      >
        {value}
      </Text>
      {(change !== null || detail !== null) && (
        <View style={{ flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 }}>
          {shown && (
            <VisualText size={12} mono style={{ color: colorOf(shown.color) }}>
              {shown.text}
            </VisualText>
          )}
          {detail !== null && (
            <VisualText size={12} strength={0.55}>
              {detail}
            </VisualText>
          )}
        </View>
      )}
      {trend.length > 1 && (
        <View style={{ marginTop: 4 }}>
          <Trend values={trend} tint={SHADES.has(color) ? accent : colorOf(color)} />
        </View>
      )}
    </View>
  )
}

const VALUE_SIZE = { least: 17, most: 30 }

/** Small enough that no figure breaks in two: "¥12,345,67" above "8" is another sum. */
export function valueSize(value: string, width: number): number {
  const longest = value.split(/\s+/).reduce((most, word) => Math.max(most, labelWidth(word, 1)), 0)
  const fitting = width > 0 && longest > 0 ? Math.floor(width / longest) : VALUE_SIZE.most
  return Math.min(Math.max(fitting, VALUE_SIZE.least), VALUE_SIZE.most)
}

/** Agents write arrows of their own, too. What hasn't changed is neither good nor bad. */
export function readChange(change: string, lowerIsBetter: boolean): { text: string; color: string } {
  const text = change.replace(/^[↑↗▲△↓↘▼▽]\s*/, '')
  if (!/[1-9]/.test(text)) return { text, color: 'muted' }
  const fell = /^[-−–↓↘▼▽]/.test(change)
  return { text: `${fell ? '▼' : '▲'} ${text}`, color: fell === lowerIsBetter ? 'positive' : 'negative' }
}

/** A detail such as "+4% vs last week" begins with the change. */
function statChange({ delta, detail }: Pick<StatNode, 'delta' | 'detail'>): {
  change: string | null
  detail: string | null
} {
  if (delta) return { change: delta, detail: detail || null }
  const [, change = null, rest = ''] = /^([+−-]\d\S*)(?:\s+(.*))?$/.exec(detail ?? '') ?? []
  return change === null ? { change, detail: detail || null } : { change, detail: rest || null }
}

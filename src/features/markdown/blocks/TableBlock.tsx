// A table that fits the phone's width where it can, and else scrolls sideways.
import { use, useState } from 'react'
import { Text, View } from 'react-native'
import { MAX_FONT_SCALE, space, tabularNums, themedStyles, typography } from '@/ui/theme/theme'
import { MarkdownSelectable, type WordFade } from '../contexts'
import { Inlines } from '../inline/Inlines'
import { EMPHASIS } from '../styles'
import { Sideways } from './Sideways'
import { initialTableWidth, type TableRows, tableLayout } from './tableLayout'

/** Measured widths that differ by less are rounding, not another width. */
const JITTER = 2

export function TableBlock({ rows, fade }: { rows: TableRows; fade: WordFade | null }) {
  const styles = useStyles()
  const selectable = use(MarkdownSelectable)
  const [available, setAvailable] = useState(initialTableWidth)
  const { widths, kinds } = tableLayout(rows, available)
  const total = widths.reduce((sum, width) => sum + width, 0)
  const measure = (width: number) => setAvailable(known => (Math.abs(width - known) > JITTER ? width : known))
  return (
    <Sideways
      showsHorizontalScrollIndicator={available > 0 && total > available + JITTER}
      onLayout={event => measure(Math.round(event.nativeEvent.layout.width))}
    >
      <View>
        {/* biome-ignore-start lint/suspicious/noArrayIndexKey: rows and cells have no other name than their place */}
        {rows.map((row, r) => (
          <View key={r} style={[styles.row, r > 0 && styles.laterRow]}>
            {row.map((cell, c) => (
              <Text
                key={c}
                selectable={selectable}
                maxFontSizeMultiplier={MAX_FONT_SCALE}
                style={[
                  styles.cell,
                  { width: widths[c] },
                  kinds[c] === 'numeric' && styles.figure,
                  r === 0 && styles.header,
                ]}
              >
                <Inlines nodes={cell} fade={fade} />
              </Text>
            ))}
          </View>
        ))}
        {/* biome-ignore-end lint/suspicious/noArrayIndexKey: as above */}
      </View>
    </Sideways>
  )
}

const useStyles = themedStyles(colors => ({
  row: { flexDirection: 'row' },
  laterRow: { borderTopWidth: 1, borderTopColor: colors.hairline },
  cell: {
    ...typography.secondary,
    color: colors.ink,
    paddingHorizontal: space.lg,
    paddingVertical: space.md,
  },
  header: { fontWeight: EMPHASIS },
  figure: { ...tabularNums, textAlign: 'right' },
}))

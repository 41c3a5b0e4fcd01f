// A table that fits the phone's width where it can, and else scrolls sideways.
import { memo, use, useState } from 'react'
import { View } from 'react-native'
import { structuralEqual } from '@/tarn/structuralEqual'
import { Text } from '@/ui/text/Text'
import { useFontScale } from '@/ui/text/useFontScale'
import { MAX_FONT_SCALE, space, tabularNums, themedStyles, typography } from '@/ui/theme/theme'
import { MarkdownSelectable, type WordFade } from '../contexts'
import { Inlines } from '../inline/Inlines'
import { EMPHASIS } from '../styles'
import { inlineWordsEnd } from '../text/words'
import { Sideways } from './Sideways'
import { initialTableWidth, type TableLayout, type TableRows, tableLayout } from './tableLayout'

/** Measured widths that differ by less are rounding, not another width. */
const JITTER = 2

export function TableBlock({ rows, fade }: { rows: TableRows; fade: WordFade | null }) {
  const [available, setAvailable] = useState(initialTableWidth)
  const layout = tableLayout(rows, available, useFontScale())
  const total = layout.widths.reduce((sum, width) => sum + width, 0)
  const measure = (width: number) => setAvailable(known => (Math.abs(width - known) > JITTER ? width : known))
  return (
    <Sideways
      showsHorizontalScrollIndicator={available > 0 && total > available + JITTER}
      onLayout={event => measure(Math.round(event.nativeEvent.layout.width))}
    >
      <View>
        {stretchesOf(rows).map((stretch, i) => (
          // In a view of its own, a long table is also laid out again at the cost of its last rows.
          // biome-ignore lint/suspicious/noArrayIndexKey: a row has no other name than its place
          <View key={i}>
            <Rows
              rows={stretch}
              layout={layout}
              hasHeader={i === 0}
              fade={fade && stretch.some(row => fadesIn(row, fade)) ? fade : null}
            />
          </View>
        ))}
      </View>
    </Sideways>
  )
}

/** Rows that are skipped together while nothing in them changes: a long table grows at the cost of its last ones. */
const STRETCH = 32

function stretchesOf(rows: TableRows): TableRows[] {
  return Array.from({ length: Math.ceil(rows.length / STRETCH) }, (_, i) =>
    rows.slice(i * STRETCH, (i + 1) * STRETCH),
  )
}

function fadesIn(row: TableRows[number], fade: WordFade): boolean {
  return row.some(cell => inlineWordsEnd(cell) > fade.from)
}

interface RowsProps {
  rows: TableRows
  layout: TableLayout
  hasHeader: boolean
  fade: WordFade | null
}

const Rows = memo(function Rows({ rows, layout, hasHeader, fade }: RowsProps) {
  return rows.map((cells, i) => (
    <Row
      // biome-ignore lint/suspicious/noArrayIndexKey: a row has no other name than its place
      key={i}
      cells={cells}
      layout={layout}
      isHeader={hasHeader && i === 0}
      fade={fade && fadesIn(cells, fade) ? fade : null}
    />
  ))
}, sameProps)

interface RowProps {
  cells: TableRows[number]
  layout: TableLayout
  isHeader: boolean
  fade: WordFade | null
}

const Row = memo(function Row({ cells, layout: { widths, kinds }, isHeader, fade }: RowProps) {
  const styles = useStyles()
  const selectable = use(MarkdownSelectable)
  return (
    <View style={[styles.row, !isHeader && styles.laterRow]}>
      {cells.map((cell, i) => (
        <Text
          // biome-ignore lint/suspicious/noArrayIndexKey: a cell has no other name than its place
          key={i}
          selectable={selectable}
          maxFontSizeMultiplier={MAX_FONT_SCALE}
          style={[
            styles.cell,
            { width: widths[i] },
            kinds[i] === 'numeric' && styles.figure,
            kinds[i] === 'short' && styles.words,
            isHeader && styles.header,
            isHeader && (kinds[i] === 'numeric' ? styles.headerOfFigures : styles.words),
          ]}
        >
          <Inlines nodes={cell} fade={fade} />
        </Text>
      ))}
    </View>
  )
}, sameProps)

/** A fade is made anew each time it moves, so it is never compared by what it holds. */
function sameProps<Props extends { fade: WordFade | null }>(before: Props, after: Props): boolean {
  return before.fade === after.fade && structuralEqual({ ...before, fade: null }, { ...after, fade: null })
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
  // Columns are as wide as plain text wants them: heavier words and capitals may reach into the gap before the next one.
  words: { paddingRight: space.xxs },
  headerOfFigures: { paddingLeft: space.xxs },
  figure: { ...tabularNums, textAlign: 'right' },
}))

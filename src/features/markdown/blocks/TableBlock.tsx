// A table that fits the phone's width where it can, and else scrolls sideways.
import { memo, use, useState } from 'react'
import { View } from 'react-native'
import { structuralEqual } from '@/tarn/structuralEqual'
import { Text } from '@/ui/text/Text'
import { useFontScale } from '@/ui/text/useFontScale'
import { MAX_FONT_SCALE, space, tabularNums, themedStyles, typography } from '@/ui/theme/theme'
import { Inlines } from '../inline/Inlines'
import { MarkdownSelectable, type WordFadeState } from '../markdownContexts'
import { EMPHASIS_FONT_WEIGHT } from '../markdownTextStyles'
import { wordIndexAfterInlines } from '../text/markdownWords'
import {
  cachedTableLayout,
  initialTableWidth,
  type MarkdownTableLayout,
  type MarkdownTableRows,
} from './tableLayout'
import { WideContentScroll } from './WideContentScroll'

/** Measured widths that differ by less are rounding, not another width. */
const ROUNDING_TOLERANCE = 2

export function TableBlock({ rows, fade }: { rows: MarkdownTableRows; fade: WordFadeState | null }) {
  const [available, setAvailable] = useState(initialTableWidth)
  const layout = cachedTableLayout(rows, available, useFontScale())
  const total = layout.widths.reduce((sum, width) => sum + width, 0)
  const measure = (width: number) =>
    setAvailable(current => (Math.abs(width - current) > ROUNDING_TOLERANCE ? width : current))
  return (
    <WideContentScroll
      showsHorizontalScrollIndicator={available > 0 && total > available + ROUNDING_TOLERANCE}
      onLayout={event => measure(Math.round(event.nativeEvent.layout.width))}
    >
      <View>
        {groupRows(rows).map((group, i) => (
          // In a view of its own, a long table is also laid out again at the cost of its last rows.
          // biome-ignore lint/suspicious/noArrayIndexKey: a row has no other name than its place
          <View key={i}>
            <RowGroup
              rows={group}
              layout={layout}
              hasHeader={i === 0}
              fade={fade && group.some(row => hasFadingWords(row, fade)) ? fade : null}
            />
          </View>
        ))}
      </View>
    </WideContentScroll>
  )
}

/** Rows that are skipped together while nothing in them changes: a long table grows at the cost of its last ones. */
const ROWS_PER_GROUP = 32

function groupRows(rows: MarkdownTableRows): MarkdownTableRows[] {
  return Array.from({ length: Math.ceil(rows.length / ROWS_PER_GROUP) }, (_, i) =>
    rows.slice(i * ROWS_PER_GROUP, (i + 1) * ROWS_PER_GROUP),
  )
}

function hasFadingWords(row: MarkdownTableRows[number], fade: WordFadeState): boolean {
  return row.some(cell => wordIndexAfterInlines(cell) > fade.from)
}

interface RowsProps {
  rows: MarkdownTableRows
  layout: MarkdownTableLayout
  hasHeader: boolean
  fade: WordFadeState | null
}

const RowGroup = memo(function RowGroup({ rows, layout, hasHeader, fade }: RowsProps) {
  return rows.map((cells, i) => (
    <Row
      // biome-ignore lint/suspicious/noArrayIndexKey: a row has no other name than its place
      key={i}
      cells={cells}
      layout={layout}
      isHeader={hasHeader && i === 0}
      fade={fade && hasFadingWords(cells, fade) ? fade : null}
    />
  ))
}, arePropsEqual)

interface RowProps {
  cells: MarkdownTableRows[number]
  layout: MarkdownTableLayout
  isHeader: boolean
  fade: WordFadeState | null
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
}, arePropsEqual)

/** A fade is made anew each time it moves, so it is never compared by what it holds. */
function arePropsEqual<Props extends { fade: WordFadeState | null }>(before: Props, after: Props): boolean {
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
  header: { fontWeight: EMPHASIS_FONT_WEIGHT },
  // Columns are as wide as plain text wants them: heavier words and capitals may reach into the gap before the next one.
  words: { paddingRight: space.xxs },
  headerOfFigures: { paddingLeft: space.xxs },
  figure: { ...tabularNums, textAlign: 'right' },
}))

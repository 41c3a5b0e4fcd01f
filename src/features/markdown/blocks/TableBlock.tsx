// A table. It fits the screen width if possible, and scrolls horizontally otherwise.
import { memo, use, useState } from 'react'
import { View } from 'react-native'
import { structuralEqual } from '@/tarn/structuralEqual'
import { Text } from '@/ui/text/Text'
import { useFontScale } from '@/ui/text/useFontScale'
import { MAX_FONT_SCALE, space, tabularNums, themedStyles, typography } from '@/ui/theme/theme'
import { Inlines } from '../inline/Inlines'
import { MarkdownSelectable, type WordFadeIn } from '../markdownContexts'
import { EMPHASIS_FONT_WEIGHT } from '../markdownTextStyles'
import { wordIndexAfterNodes } from '../text/markdownWords'
import {
  cachedTableLayout,
  initialTableWidth,
  type MarkdownTableLayout,
  type MarkdownTableRows,
} from './tableLayout'
import { WideContentScroll } from './WideContentScroll'

/** Smaller differences between measured widths are rounding errors and don't change the layout. */
const ROUNDING_TOLERANCE = 2

export function TableBlock({ rows, fade }: { rows: MarkdownTableRows; fade: WordFadeIn | null }) {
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
          // Each group of rows has its own view, so that a growing table lays out only its last rows again.
          // biome-ignore lint/suspicious/noArrayIndexKey: groups of rows have no id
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

/** Number of rows in a group. React skips unchanged groups, so a growing table renders only its last rows again. */
const ROWS_PER_GROUP = 32

function groupRows(rows: MarkdownTableRows): MarkdownTableRows[] {
  return Array.from({ length: Math.ceil(rows.length / ROWS_PER_GROUP) }, (_, i) =>
    rows.slice(i * ROWS_PER_GROUP, (i + 1) * ROWS_PER_GROUP),
  )
}

function hasFadingWords(row: MarkdownTableRows[number], fade: WordFadeIn): boolean {
  return row.some(cell => wordIndexAfterNodes(cell) > fade.from)
}

interface RowGroupProps {
  rows: MarkdownTableRows
  layout: MarkdownTableLayout
  hasHeader: boolean
  fade: WordFadeIn | null
}

const RowGroup = memo(function RowGroup({ rows, layout, hasHeader, fade }: RowGroupProps) {
  return rows.map((cells, i) => (
    <Row
      // biome-ignore lint/suspicious/noArrayIndexKey: rows have no id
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
  fade: WordFadeIn | null
}

const Row = memo(function Row({ cells, layout: { widths, kinds }, isHeader, fade }: RowProps) {
  const styles = useStyles()
  const selectable = use(MarkdownSelectable)
  return (
    <View style={[styles.row, !isHeader && styles.laterRow]}>
      {cells.map((cell, i) => (
        <Text
          // biome-ignore lint/suspicious/noArrayIndexKey: cells have no id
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

/** Compares `fade` by identity, because a new object is created for each step of the animation. */
function arePropsEqual<Props extends { fade: WordFadeIn | null }>(before: Props, after: Props): boolean {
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
  // Column widths are estimated for text of normal weight. Wider text, such as bold, may extend into the gap before the
  // next column.
  words: { paddingRight: space.xxs },
  headerOfFigures: { paddingLeft: space.xxs },
  figure: { ...tabularNums, textAlign: 'right' },
}))

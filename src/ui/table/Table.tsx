// A table of any size, which only renders cells near the visible area. Column widths are equal and row heights are
// calculated, so any position can be found without rendering the rows before it.
import { columnsOf } from '@tarn/shared/columns'
import { createContext, memo, type ReactElement, use, useState } from 'react'
import { type RefreshControlProps, View } from 'react-native'
import { List } from '@/ui/lists/List'
import { ScrollView } from '@/ui/lists/ScrollView'
import { AppText } from '@/ui/text/AppText'
import { useFontScale } from '@/ui/text/useFontScale'
import { space, tabularNums, themedStyles } from '@/ui/theme/theme'

export interface TableCellSize {
  columnWidth: number
  /** Minimum height of the rows and the header. */
  minRowHeight: number
  /** Maximum number of lines in a cell. */
  maxLines: number
  maxHeaderLines: number
}

interface TableProps {
  headers: readonly string[]
  rows: readonly (readonly string[])[]
  cellSize: TableCellSize
  /** Number of rows in the first render. Default 20. */
  initialRowCount?: number
  refreshControl?: ReactElement<RefreshControlProps>
}

interface ColumnRange {
  from: number
  to: number
}

const ColumnsContext = createContext<ColumnRange>({ from: 0, to: 0 })

/**
 * Additional columns on both sides of the visible ones, so that they are already rendered when the user scrolls slowly.
 */
const EXTRA_COLUMNS = 1
const CELL_PADDING_X = 2 * space.md
const CELL_PADDING_Y = 16
const LINE_HEIGHT = 19
const FONT_SIZE = 13.5

export function Table({ headers, rows, cellSize, initialRowCount = 20, refreshControl }: TableProps) {
  const [viewport, setViewport] = useState({ width: 0, height: 0 })
  /** The horizontal scroll position. It is only updated when other columns become visible. */
  const [scrollX, setScrollX] = useState(0)
  const fontScale = useFontScale()
  const { columnWidth } = cellSize
  const width = Math.max(headers.length * columnWidth, viewport.width)
  const visibleColumns = visibleColumnRange(scrollX, viewport.width, columnWidth, headers.length)
  const offsets = computeRowOffsets(rows, headers.length, cellSize, fontScale)
  const cells = { count: headers.length, cellSize }
  return (
    <View
      style={{ flex: 1 }}
      onLayout={({ nativeEvent: { layout } }) => {
        setViewport({ width: layout.width, height: layout.height })
        // While the page is hidden, the table has no height and isn't rendered. It then starts at its first column.
        const maxScrollX = layout.height > 0 ? Math.max(0, headers.length * columnWidth - layout.width) : 0
        setScrollX(x => Math.min(x, maxScrollX))
      }}
    >
      {viewport.height > 0 && (
        <ScrollView
          horizontal
          tabIndex={0}
          bounces={false}
          directionalLockEnabled
          scrollEventThrottle={32}
          onScroll={({ nativeEvent: { contentOffset } }) => {
            const now = visibleColumnRange(contentOffset.x, viewport.width, columnWidth, headers.length)
            if (now.from !== visibleColumns.from || now.to !== visibleColumns.to) setScrollX(contentOffset.x)
          }}
        >
          <ColumnsContext value={visibleColumns}>
            <View role="table" style={{ width, height: viewport.height }}>
              <Row texts={headers} {...cells} height={cellSize.minRowHeight * fontScale} isHeader />
              <List
                data={rows}
                keyExtractor={(_, index) => String(index)}
                renderItem={({ item, index }) => (
                  <Row
                    texts={item}
                    {...cells}
                    height={(offsets[index + 1] ?? 0) - (offsets[index] ?? 0)}
                    isTinted={index % 2 === 1}
                  />
                )}
                getItemLayout={(_, index) => ({
                  index,
                  offset: offsets[index] ?? 0,
                  length: (offsets[index + 1] ?? 0) - (offsets[index] ?? 0),
                })}
                initialNumToRender={initialRowCount}
                windowSize={3}
                refreshControl={refreshControl}
                style={{ flex: 1 }}
              />
            </View>
          </ColumnsContext>
        </ScrollView>
      )}
    </View>
  )
}

function visibleColumnRange(x: number, width: number, columnWidth: number, columnCount: number): ColumnRange {
  return {
    from: Math.max(0, Math.floor(x / columnWidth) - EXTRA_COLUMNS),
    to: Math.min(columnCount, Math.ceil((x + width) / columnWidth) + EXTRA_COLUMNS),
  }
}

function computeRowOffsets(
  rows: TableProps['rows'],
  columnCount: number,
  { columnWidth, minRowHeight, maxLines }: TableCellSize,
  fontScale: number,
): number[] {
  // `columnsOf` returns the width of a text in characters. It has nothing to do with the columns of the table.
  const charactersPerLine = (columnWidth - CELL_PADDING_X) / (FONT_SIZE * 0.56 * fontScale)
  const needsMoreLines = (text: string) =>
    text.length * 2 > charactersPerLine && (columnsOf(text) > charactersPerLine || text.includes('\n'))
  const tallHeight = Math.max(minRowHeight, CELL_PADDING_Y + maxLines * LINE_HEIGHT) * fontScale
  let end = 0
  const offsets = [0]
  for (const texts of rows) {
    const isTall = maxLines > 1 && texts.some((text, index) => index < columnCount && needsMoreLines(text))
    end += isTall ? tallHeight : minRowHeight * fontScale
    offsets.push(end)
  }
  return offsets
}

interface RowProps {
  texts: readonly string[]
  count: number
  cellSize: TableCellSize
  height: number
  isHeader?: boolean
  isTinted?: boolean
}

const Row = memo(function Row({
  texts,
  count,
  cellSize,
  height,
  isHeader = false,
  isTinted = false,
}: RowProps) {
  const styles = useStyles()
  const { from, to } = use(ColumnsContext)
  const { columnWidth, maxLines, maxHeaderLines } = cellSize
  const cells: ReactElement[] = []
  for (let column = from; column < Math.min(to, count); column++) {
    cells.push(
      <View
        key={column}
        role={isHeader ? 'columnheader' : 'cell'}
        style={[styles.cell, { width: columnWidth }, column > 0 && styles.beside]}
      >
        <AppText
          selectable={!isHeader}
          variant="secondary"
          numberOfLines={isHeader ? maxHeaderLines : maxLines}
          style={[tabularNums, isHeader && styles.title]}
        >
          {texts[column] ?? ''}
        </AppText>
      </View>,
    )
  }
  return (
    <View
      role="row"
      style={[
        styles.row,
        isHeader ? { minHeight: height } : { height },
        { paddingLeft: from * columnWidth },
        isTinted && styles.tinted,
        isHeader && styles.header,
      ]}
    >
      {cells}
    </View>
  )
})

const useStyles = themedStyles(colors => ({
  row: { flexDirection: 'row', borderBottomWidth: 1, borderBottomColor: colors.hairline },
  tinted: { backgroundColor: colors.fillHover },
  header: { backgroundColor: colors.fillSecondary },
  cell: { justifyContent: 'center', paddingHorizontal: space.md, overflow: 'hidden' },
  beside: { borderLeftWidth: 1, borderLeftColor: colors.hairline },
  title: { fontWeight: '500' },
}))

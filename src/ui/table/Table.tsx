// A table of any size: only the cells around the reader are there. Its columns are equally wide, and how high a row is
// follows from its texts, so that any place of it can be found without drawing what lies before.
import { columnsOf } from '@tarn/shared/columns'
import { createContext, memo, type ReactElement, use, useState } from 'react'
import { type RefreshControlProps, View } from 'react-native'
import { List } from '@/ui/lists/List'
import { ScrollView } from '@/ui/lists/ScrollView'
import { AppText } from '@/ui/text/AppText'
import { useFontScale } from '@/ui/text/useFontScale'
import { space, tabularNums, themedStyles } from '@/ui/theme/theme'

export interface TableMeasures {
  column: number
  /** The least height of a row, and of the header. */
  row: number
  /** How many lines a cell may have. */
  lines: number
  headerLines: number
}

interface TableProps {
  headers: readonly string[]
  rows: readonly (readonly string[])[]
  measures: TableMeasures
  /** Rows drawn with the first frame. Default 20. */
  firstRows?: number
  refreshControl?: ReactElement<RefreshControlProps>
}

interface Columns {
  from: number
  to: number
}

const ColumnsContext = createContext<Columns>({ from: 0, to: 0 })

/** Columns beside those in sight, so that a slow pan finds them there. */
const SPARE = 1
const CELL_SIDES = 2 * space.md
const CELL_ENDS = 16
const LINE = 19
const FONT = 13.5

export function Table({ headers, rows, measures, firstRows = 20, refreshControl }: TableProps) {
  const [room, setRoom] = useState({ width: 0, height: 0 })
  const [columns, setColumns] = useState<Columns | null>(null)
  const scale = useFontScale()
  const { column } = measures
  const width = Math.max(headers.length * column, room.width)
  const shown = columns ?? columnsAt(0, room.width, column, headers.length)
  const offsets = offsetsOf(rows, headers.length, measures, scale)
  const cells = { count: headers.length, measures }
  return (
    <View
      style={{ flex: 1 }}
      onLayout={({ nativeEvent: { layout } }) => {
        setRoom({ width: layout.width, height: layout.height })
        setColumns(null)
      }}
    >
      {room.height > 0 && (
        <ScrollView
          horizontal
          tabIndex={0}
          bounces={false}
          directionalLockEnabled
          scrollEventThrottle={32}
          onScroll={({ nativeEvent: { contentOffset } }) => {
            const now = columnsAt(contentOffset.x, room.width, column, headers.length)
            if (now.from !== shown.from || now.to !== shown.to) setColumns(now)
          }}
        >
          <ColumnsContext value={shown}>
            <View role="table" style={{ width, height: room.height }}>
              <Row texts={headers} {...cells} height={measures.row * scale} isHeader />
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
                initialNumToRender={firstRows}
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

function columnsAt(x: number, width: number, column: number, count: number): Columns {
  return {
    from: Math.max(0, Math.floor(x / column) - SPARE),
    to: Math.min(count, Math.ceil((x + width) / column) + SPARE),
  }
}

function offsetsOf(
  rows: TableProps['rows'],
  columns: number,
  { column, row, lines }: TableMeasures,
  scale: number,
): number[] {
  const characters = (column - CELL_SIDES) / (FONT * 0.56 * scale)
  const needsMore = (text: string) =>
    text.length * 2 > characters && (columnsOf(text) > characters || text.includes('\n'))
  const high = Math.max(row, CELL_ENDS + lines * LINE) * scale
  let end = 0
  const offsets = [0]
  for (const texts of rows) {
    const isHigh = lines > 1 && texts.some((text, index) => index < columns && needsMore(text))
    end += isHigh ? high : row * scale
    offsets.push(end)
  }
  return offsets
}

interface RowProps {
  texts: readonly string[]
  count: number
  measures: TableMeasures
  height: number
  isHeader?: boolean
  isTinted?: boolean
}

const Row = memo(function Row({
  texts,
  count,
  measures,
  height,
  isHeader = false,
  isTinted = false,
}: RowProps) {
  const styles = useStyles()
  const { from, to } = use(ColumnsContext)
  const { column, lines, headerLines } = measures
  const cells: ReactElement[] = []
  for (let place = from; place < Math.min(to, count); place++) {
    cells.push(
      <View
        key={place}
        role={isHeader ? 'columnheader' : 'cell'}
        style={[styles.cell, { width: column }, place > 0 && styles.beside]}
      >
        <AppText
          selectable={!isHeader}
          variant="secondary"
          numberOfLines={isHeader ? headerLines : lines}
          style={[tabularNums, isHeader && styles.title]}
        >
          {texts[place] ?? ''}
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
        { paddingLeft: from * column },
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

// Shows a table, or one sheet of a workbook at a time.
import { useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import type { DocSheet } from '@/tarn/files/docPreview'
import { SpreadsheetTabs } from '@/ui/table/SpreadsheetTabs'
import { Table, type TableCellSize } from '@/ui/table/Table'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { space, tabularNums, themedStyles } from '@/ui/theme/theme'

const CELL_SIZE: TableCellSize = { columnWidth: 148, minRowHeight: 38, maxLines: 2, maxHeaderLines: 1 }

/** The header fades out over this height, so the table starts below it. */
const HEADER_FADE_HEIGHT = 16

interface DataTablePreviewProps {
  headers?: readonly string[]
  rows?: readonly (readonly string[])[]
  /** The sheets of a workbook. Unless empty, they are shown instead of `headers` and `rows`. */
  sheets?: readonly DocSheet[]
  /** The number of rows in the complete file. `rows` may contain fewer. */
  totalRows?: number
  /** The file has more rows, but their number isn't known. */
  truncated?: boolean
  /** Padding at the top and bottom. Default 0. */
  top?: number
  bottom?: number
}

export function DataTablePreview(props: DataTablePreviewProps) {
  const { headers = [], rows = [], totalRows, top = 0, bottom = 0 } = props
  const t = useT()
  const styles = useStyles()
  const [selected, setSelected] = useState(0)
  const sheets: readonly Pick<DataTablePreviewProps, 'headers' | 'rows' | 'totalRows'>[] = props.sheets
    ?.length
    ? props.sheets
    : [{ headers, rows, totalRows }]
  const index = Math.min(selected, sheets.length - 1)
  const {
    rows: sheetRows = [],
    headers: titles = [],
    totalRows: total = sheetRows.length,
  } = sheets[index] ?? {}
  // A sheet may start with a title in a single cell, above much longer rows.
  const columnCount = sheetRows.reduce(
    (max, row) => Math.max(max, row.findLastIndex(cell => cell !== '') + 1),
    titles.length || (sheetRows[0]?.length ?? 0),
  )
  const columns = Array.from(
    { length: columnCount },
    (_, column) => titles[column] ?? (titles.length > 0 ? '' : String(column + 1)),
  )
  const isEmpty = columns.length === 0 && sheetRows.length === 0
  return (
    <View style={{ flex: 1, paddingTop: top && top + HEADER_FADE_HEIGHT, paddingBottom: bottom }}>
      {props.sheets && props.sheets.length > 1 && (
        <SpreadsheetTabs sheets={props.sheets} selected={index} onSelect={setSelected} />
      )}
      {isEmpty ? (
        <View style={styles.empty}>
          <AppText tone="muted" style={CENTERED_TEXT}>
            {t('This spreadsheet is empty.')}
          </AppText>
        </View>
      ) : (
        // The key makes each sheet start at its top.
        <Table key={index} headers={columns} rows={sheetRows} cellSize={CELL_SIZE} initialRowCount={30} />
      )}
      {sheetRows.length > 0 && (
        <View style={styles.footer}>
          <AppText variant="caption" tone="muted" style={tabularNums}>
            {props.truncated
              ? t('The rest of this file is too long to show here.')
              : t('Showing {shown} of {total} rows', { shown: sheetRows.length, total })}
          </AppText>
        </View>
      )}
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  empty: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: space.xxl },
  footer: {
    paddingHorizontal: space.lg,
    paddingVertical: space.md,
    borderTopWidth: 1,
    borderTopColor: colors.hairline,
  },
}))

// Shows a spreadsheet, one table at a time. The header row stays visible while the user scrolls.
import { useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { RefreshControl } from '@/platform/refreshControl'
import type { SheetGrid, Workbook } from '@/tarn/space/sheets/workbook'
import { ScrollView } from '@/ui/lists/ScrollView'
import { SpreadsheetTabs } from '@/ui/table/SpreadsheetTabs'
import { Table, type TableCellSize } from '@/ui/table/Table'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { space, useColors } from '@/ui/theme/theme'

export const SHEET_ROW_HEIGHT = 44
const SHEET_COLUMN_WIDTH = 132
const CELL_SIZE: TableCellSize = {
  columnWidth: SHEET_COLUMN_WIDTH,
  minRowHeight: SHEET_ROW_HEIGHT,
  maxLines: 1,
  maxHeaderLines: 2,
}

interface SheetTableViewProps {
  /** Shown if there is no workbook, or if it has no sheets. */
  sheet: SheetGrid
  workbook?: Workbook
  refreshing: boolean
  onRefresh: () => void
}

export function SheetTableView({ sheet, workbook, refreshing, onRefresh }: SheetTableViewProps) {
  const t = useT()
  const { muted } = useColors()
  const [selected, setSelected] = useState(0)
  const sheets = workbook?.sheets.length ? workbook.sheets : [{ name: 'Sheet1', ...sheet }]
  const index = Math.min(selected, sheets.length - 1)
  const { headers = [], rows = [] } = sheets[index] ?? {}
  const refreshControl = (
    <RefreshControl refreshing={refreshing} onRefresh={onRefresh} tintColor={muted} colors={[muted]} />
  )
  return (
    <View style={{ flex: 1 }}>
      {sheets.length > 1 && <SpreadsheetTabs sheets={sheets} selected={index} onSelect={setSelected} />}
      {headers.length === 0 && rows.length === 0 ? (
        <ScrollView
          refreshControl={refreshControl}
          contentContainerStyle={{ flexGrow: 1, justifyContent: 'center', padding: space.xxl }}
        >
          <AppText tone="muted" style={CENTERED_TEXT}>
            {sheets.length > 1 ? t('Empty sheet') : t('This spreadsheet is empty.')}
          </AppText>
        </ScrollView>
      ) : (
        // Mount a new table for each sheet, so that it starts at the top.
        <Table
          key={index}
          headers={headers}
          rows={rows}
          cellSize={CELL_SIZE}
          refreshControl={refreshControl}
        />
      )}
    </View>
  )
}

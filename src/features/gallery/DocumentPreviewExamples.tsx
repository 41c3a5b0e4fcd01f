/*
 * Shows a small interactive page in the HTML sandbox and a large workbook in the table preview,
 * both in boxes of fixed height. The data is built once, when the module loads.
 */
import { View } from 'react-native'
import { DataTablePreview } from '@/features/files/documents/DataTablePreview'
import { SandboxedHtmlPreview } from '@/features/space/SandboxedHtmlPreview'
import { buildSandboxedAppHtml } from '@/tarn/space/sandboxedHtml'
import { ComponentExample } from './ComponentExample'

const noop = () => {}

const sandboxedPage = buildSandboxedAppHtml(`
  <style>body { font: 18px system-ui; text-align: center } button { font: inherit }</style>
  <p>Nights at sea: <output>0</output></p>
  <button onclick="document.querySelector('output').value++">One more</button>
  <p><a href="https://example.com/">A way out</a></p>`)

const columnNames = Array.from({ length: 60 }, (_, index) => `Column ${index + 1}`)
/**
 * Every seventh column, starting with the fourth, gets long text; other cells hold their position,
 * such as 1.1 for the first.
 */
const rows = Array.from({ length: 500 }, (_, row) =>
  columnNames.map((_, column) =>
    column % 7 === 3 ? `A longer note on row ${row + 1} that needs two lines` : `${row + 1}.${column + 1}`,
  ),
)
/**
 * totalRows exceeds the 500 rows supplied, as in a shortened sheet. The others cover a missing
 * name and no content.
 */
const sheets = [
  { name: 'Long and wide', headers: columnNames, rows, totalRows: 800 },
  { name: '', headers: ['Ship'], rows: [['Maria'], ['Nordstern']] },
  { name: 'Empty', headers: [], rows: [] },
]

export function DocumentPreviewExamples() {
  return (
    <>
      <ComponentExample name="A page of an agent: it counts, and can't leave">
        <View style={{ height: 260 }}>
          {sandboxedPage && <SandboxedHtmlPreview html={sandboxedPage} onBack={noop} />}
        </View>
      </ComponentExample>
      <ComponentExample name="A workbook of 500 × 60 cells">
        <View style={{ height: 420 }}>
          <DataTablePreview sheets={sheets} />
        </View>
      </ComponentExample>
    </>
  )
}

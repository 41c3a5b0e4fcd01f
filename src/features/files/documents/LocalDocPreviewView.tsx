// Shows a document whose content the computer has extracted.
import type { DocPreview } from '@/tarn/files/docPreview'
import { DataTablePreview } from './DataTablePreview'
import type { DocumentPadding } from './DocumentPreviewPage'
import { SlidesPreview } from './SlidesPreview'
import { WordPreview } from './WordPreview'

/**
 * `insets` is what remains of the props, the top and bottom padding, and passes unchanged to the
 * chosen preview, which applies it itself.
 */
export function LocalDocPreviewView({ doc, ...insets }: DocumentPadding & { doc: DocPreview }) {
  const { kind, title, blocks, sheets, slides, headers, rows, totalRows } = doc
  switch (kind) {
    case 'word':
      return <WordPreview title={title} blocks={blocks} {...insets} />
    case 'excel':
      return <DataTablePreview sheets={sheets} {...insets} />
    case 'powerpoint':
      return <SlidesPreview slides={slides} {...insets} />
    // A kind without a case of its own is shown as a single table from the document's own headers
    // and rows, whereas a workbook passes its sheets.
    default:
      return <DataTablePreview headers={headers} rows={rows} totalRows={totalRows} {...insets} />
  }
}

// Shows a CSV file as a table. If the phone has only a part of the text, or none, the computer reads the file instead.
import { parseDelimitedGrid } from '@tarn/shared/delimitedText'
import { useMemo } from 'react'
import { useMediaCommand } from '@/features/media/useMediaCommand'
import { isOnComputerDisk, type MediaFile } from '@/tarn/files/mediaRef'
import { DataTablePreview } from '../documents/DataTablePreview'
import type { DocumentPadding } from '../documents/DocumentPreviewPage'
import { LocalDocPreviewView } from '../documents/LocalDocPreviewView'
import { FilePreviewNotice } from './FilePreviewNotice'
import { PreviewLoader } from './PreviewLoader'

interface CsvFilePreviewProps extends DocumentPadding {
  file: MediaFile
  /** The text, once it has loaded. */
  inlineText?: string
  /** `inlineText` is only the first part of the file. */
  truncated: boolean
  /** Why the text couldn't be loaded. */
  error: string | null
  retry: () => void
}

export function CsvFilePreview(props: CsvFilePreviewProps) {
  const { file, inlineText, truncated, error, retry, ...insets } = props
  const isPartial = truncated || (inlineText === undefined && Boolean(error))
  const completePreview = useMediaCommand(
    'media.localDocPreview',
    isPartial && isOnComputerDisk(file.ref) ? { ref: file.ref } : null,
  )
  const grid = useMemo(() => (inlineText === undefined ? null : parseDelimitedGrid(inlineText)), [inlineText])
  if (completePreview.data) return <LocalDocPreviewView doc={completePreview.data} {...insets} />
  if (completePreview.loading) return <PreviewLoader />
  if (grid) return <DataTablePreview {...grid} truncated={truncated} {...insets} />
  return error ? <FilePreviewNotice message={error} onRetry={retry} /> : <PreviewLoader />
}

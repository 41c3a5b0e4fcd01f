// A table from its text. The computer reads it where the phone has only a part of it, or none.
import { parseDelimitedGrid } from '@tarn/shared/delimitedText'
import { useMemo } from 'react'
import { useMediaCommand } from '@/features/media/useMediaCommand'
import { isOnDisk, type MediaFile } from '@/tarn/files/mediaRef'
import { DataTablePreview } from '../documents/DataTablePreview'
import type { Insets } from '../documents/DocumentPage'
import { LocalDocPreviewView } from '../documents/LocalDocPreviewView'
import { FileNotice } from './FileNotice'
import { PreviewLoader } from './PreviewLoader'

interface CsvFilePreviewProps extends Insets {
  file: MediaFile
  /** The loaded text. */
  inlineText?: string
  /** It was cut short. */
  truncated: boolean
  /** Why there is no text. */
  error: string | null
  retry: () => void
}

export function CsvFilePreview(props: CsvFilePreviewProps) {
  const { file, inlineText, truncated, error, retry, ...insets } = props
  const isPartial = truncated || (inlineText === undefined && Boolean(error))
  const whole = useMediaCommand(
    'media.localDocPreview',
    isPartial && isOnDisk(file.ref) ? { ref: file.ref } : null,
  )
  const grid = useMemo(() => (inlineText === undefined ? null : parseDelimitedGrid(inlineText)), [inlineText])
  if (whole.data) return <LocalDocPreviewView doc={whole.data} {...insets} />
  if (whole.loading) return <PreviewLoader />
  if (grid) return <DataTablePreview {...grid} truncated={truncated} {...insets} />
  return error ? <FileNotice message={error} onRetry={retry} /> : <PreviewLoader />
}

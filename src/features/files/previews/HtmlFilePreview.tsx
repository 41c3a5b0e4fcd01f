// How a page looks: as the computer serves it, or made from its text.
import { useMediaCommand } from '@/features/media/useMediaCommand'
import type { MediaFile } from '@/tarn/files/mediaRef'
import { buildSandboxedAppHtml } from '@/tarn/space/sandboxedHtml'
import { DocumentView } from '../DocumentView'
import { FileSummary } from './FileSummary'
import { PreviewLoader } from './PreviewLoader'

interface HtmlFilePreviewProps {
  file: MediaFile
  /** The file's text, where it is known. */
  inlineHtml?: string
  /** Default 0. */
  top?: number
}

/** Only files of its disk can be served by the computer as pages. */
export const isOnDisk = ({ ref }: Pick<MediaFile, 'ref'>) => 'path' in ref || 'libraryId' in ref

export function HtmlFilePreview({ file, inlineHtml, top }: HtmlFilePreviewProps) {
  const { data, error, loading } = useMediaCommand(
    'media.localHtmlPreview',
    isOnDisk(file) ? { ref: file.ref } : null,
  )
  if (loading) return <PreviewLoader />
  const shown = { title: file.name, top, enableScripts: true }
  if (data) return <DocumentView page={{ uri: data.uri }} {...shown} />
  if (inlineHtml === undefined) return <FileSummary file={file} kind="html" note={error} />
  return <DocumentView page={{ html: buildSandboxedAppHtml(inlineHtml) ?? inlineHtml }} {...shown} />
}

// Shows an HTML file as a web page. Loads the page from the computer, or else uses the file's text.
import { useMediaCommand } from '@/features/media/useMediaCommand'
import { useT } from '@/i18n'
import { isOnComputerDisk, type MediaFile } from '@/tarn/files/mediaRef'
import { buildSandboxedAppHtml } from '@/tarn/space/sandboxedHtml'
import { DocumentView } from '../DocumentView'
import { FileSummary } from './FileSummary'
import { PreviewLoader } from './PreviewLoader'

interface HtmlFilePreviewProps {
  file: MediaFile
  /** The file's text, if it has loaded. */
  inlineHtml?: string
  /** `inlineHtml` is only the first part of the file. Default false. */
  truncated?: boolean
  /** Height of the header. Default 0. */
  top?: number
}

export function HtmlFilePreview({ file, inlineHtml, truncated = false, top }: HtmlFilePreviewProps) {
  const t = useT()
  const { data, error, loading, retry } = useMediaCommand(
    'media.localHtmlPreview',
    isOnComputerDisk(file.ref) ? { ref: file.ref } : null,
  )
  if (loading) return <PreviewLoader />
  const viewProps = { title: file.name, top, enableScripts: true }
  if (data) return <DocumentView page={{ uri: data.uri }} {...viewProps} onRetry={retry} />
  if (inlineHtml === undefined || truncated) {
    // Don't show a part of a page, because it may be blank.
    const note = error ?? (truncated ? t('The rest of this file is too long to show here.') : null)
    return <FileSummary file={file} kind="html" note={note} onRetry={error === null ? undefined : retry} />
  }
  return <DocumentView page={{ html: buildSandboxedAppHtml(inlineHtml) ?? inlineHtml }} {...viewProps} />
}

// Shows an HTML file as a web page. Loads the page from the computer, or else uses the file's text.
import { View } from 'react-native'
import { useMediaCommand } from '@/features/media/useMediaCommand'
import { isOnComputerDisk, type MediaFile } from '@/tarn/files/mediaRef'
import { buildSandboxedAppHtml } from '@/tarn/space/sandboxedHtml'
import { space } from '@/ui/theme/theme'
import { DocumentView } from '../DocumentView'
import { TruncatedNotice } from '../TruncatedNotice'
import { FileSummary } from './FileSummary'
import { PreviewLoader } from './PreviewLoader'

interface HtmlFilePreviewProps {
  file: MediaFile
  /** The file's text, if it has loaded. */
  inlineHtml?: string
  /** `inlineHtml` is only the first part of the file. Default false. */
  truncated?: boolean
  /** Height of the header, and of the system's bar at the bottom. Default 0. */
  top?: number
  bottom?: number
}

export function HtmlFilePreview(props: HtmlFilePreviewProps) {
  const { file, inlineHtml, truncated = false, top, bottom = 0 } = props
  const { data, error, loading, retry } = useMediaCommand(
    'media.localHtmlPreview',
    isOnComputerDisk(file.ref) ? { ref: file.ref } : null,
  )
  if (loading) return <PreviewLoader />
  const viewProps = { title: file.name, top, enableScripts: true }
  if (data) return <DocumentView page={{ uri: data.uri }} {...viewProps} onRetry={retry} />
  if (inlineHtml === undefined) return <FileSummary file={file} kind="html" note={error} onRetry={retry} />
  return (
    <View style={{ flex: 1 }}>
      <DocumentView page={{ html: buildSandboxedAppHtml(inlineHtml) ?? inlineHtml }} {...viewProps} />
      {truncated && (
        <View style={{ paddingHorizontal: 20, paddingBottom: bottom + space.lg }}>
          <TruncatedNotice />
        </View>
      )}
    </View>
  )
}

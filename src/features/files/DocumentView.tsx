// Shows a web page below a header. The page is either HTML text or a URL on the computer. `DocumentScreen` is something
// else: it shows Markdown.
import { useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useRetryDownloadOnReconnect } from '@/features/connection/useRetryOnReconnect'
import { useT } from '@/i18n'
import { WebFrame, type WebFrameContent } from '@/platform/webFrame'
import { PageHiddenWhileTypingNotice } from '@/ui/PageHiddenWhileTypingNotice'
import { FilePreviewNotice } from './previews/FilePreviewNotice'

interface DocumentViewProps {
  page: WebFrameContent
  title: string
  /** Height of the header. Default 0. */
  top?: number
  /** Default false. */
  enableScripts?: boolean
  /** Requests a new URL for `page`. The old one is no longer valid if Tarn was restarted on the computer. */
  onRetry?: () => void
}

export function DocumentView({ page, title, top = 0, enableScripts = false, onRetry }: DocumentViewProps) {
  const t = useT()
  const [loaded, setLoaded] = useState(false)
  const [failed, setFailed] = useState(false)
  const retry = () => {
    setFailed(false)
    onRetry?.()
  }
  useRetryDownloadOnReconnect(failed, retry)
  if (failed) return <FilePreviewNotice message={t("Couldn't load preview.")} onRetry={retry} />
  return (
    // `zIndex` puts the page above the header's fade, which would look like a shadow on the page.
    <View style={{ flex: 1, paddingTop: top, zIndex: 1, pointerEvents: 'box-none' }}>
      <WebFrame
        page={page}
        title={title}
        scripts={enableScripts}
        typingFallback={<PageHiddenWhileTypingNotice />}
        onLoad={() => setLoaded(true)}
        onError={() => setFailed(true)}
        // If the system has ended the page in the background, it is loaded again, and its URL may no longer be valid.
        minErrorStatus={400}
      />
      {!loaded && <PageLoadingSpinner top={top} />}
    </View>
  )
}

export const PageLoadingSpinner = ({ top = 0 }: { top?: number }) => (
  <ActivityIndicator
    // A gray that is visible both on web pages, which are mostly white, and on the app's background.
    color="#8a8a86"
    // Lets touches through, because a page can be usable long before its last image or font has loaded.
    style={{ position: 'absolute', top: top + 24, alignSelf: 'center', pointerEvents: 'none' }}
  />
)

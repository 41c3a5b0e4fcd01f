// A page, given as text or by its address on the computer, in the room below a header.
import { useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useT } from '@/i18n'
import { WebFrame, type WebFrameContent } from '@/platform/webFrame'
import { HiddenWebPageNotice } from '@/ui/HiddenWebPageNotice'
import { FilePreviewNotice } from './previews/FilePreviewNotice'

interface DocumentViewProps {
  page: WebFrameContent
  title: string
  /** The header's height. Default 0. */
  top?: number
  /** Default false. */
  enableScripts?: boolean
}

export function DocumentView({ page, title, top = 0, enableScripts = false }: DocumentViewProps) {
  const t = useT()
  const [loaded, setLoaded] = useState(false)
  const [failed, setFailed] = useState(false)
  if (failed)
    return <FilePreviewNotice message={t("Couldn't load preview.")} onRetry={() => setFailed(false)} />
  return (
    // A header's fade would lie over the page as a shadow.
    <View style={{ flex: 1, paddingTop: top, zIndex: 1, pointerEvents: 'box-none' }}>
      <WebFrame
        page={page}
        title={title}
        scripts={enableScripts}
        typingFallback={<HiddenWebPageNotice />}
        onLoad={() => setLoaded(true)}
        onError={() => setFailed(true)}
      />
      {!loaded && <PageLoadingSpinner top={top} />}
    </View>
  )
}

/** Not in the way of what is there already. */
export const PageLoadingSpinner = ({ top = 0 }: { top?: number }) => (
  <ActivityIndicator
    // Between the colours of pages, which are mostly white, and of the app.
    color="#8a8a86"
    // A page may be in use long before its last picture or font has come.
    style={{ position: 'absolute', top: top + 24, alignSelf: 'center', pointerEvents: 'none' }}
  />
)

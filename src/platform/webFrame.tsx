// A page that somebody else made: by an agent, of a project, or served by the computer. It runs in a view of its own,
// keeps nothing, and can neither leave for another site nor open another app.
import { INNER_GUARD, PAGE_GUARD, pageAround } from '@tarn/shared/pagesOfOthers'
import { type ReactNode, useMemo, useState } from 'react'
import { StyleSheet } from 'react-native'
import { WebView } from 'react-native-webview'

/** The whole page as text, or where on the computer it is. */
export type WebFrameContent = { html: string } | { uri: string }

export interface WebFrameProps {
  /** Null while it is only known that there will be one: what can be made ready is. */
  page: WebFrameContent | null
  /** Names it to screen readers. */
  title: string
  /** Whether the page may run its scripts. Default false. */
  scripts?: boolean
  /** Stands in a browser in the page's place while the user types into a field of the app. */
  typingFallback?: ReactNode
  /** Each time that a page is there whole. */
  onLoad?: () => void
  /** It can't be shown at all, or its server says that there is nothing behind it. */
  onError?: () => void
}

/** From here on it is not the page's own server that answers. */
const BAD_GATEWAY = 502
/** So often it begins anew: it may be the page's own fault. */
const MAX_RESTARTS = 5

export function WebFrame({ page, title, scripts = false, onLoad, onError }: WebFrameProps) {
  const source = useMemo(
    () => (page && 'html' in page && scripts ? { html: pageAround(page.html, title) } : page),
    [page, title, scripts],
  )
  /** How often the system has ended the page to make room, as it does in the background. That leaves an empty view. */
  const [restarts, setRestarts] = useState(0)
  const restart = () => setRestarts(Math.min(restarts + 1, MAX_RESTARTS))
  if (!page || !source) return null
  return (
    <WebView
      key={restarts}
      source={source}
      onContentProcessDidTerminate={restart}
      onRenderProcessGone={restart}
      accessibilityLabel={title}
      // What this list leaves out is handed to other apps, so everything passes it and is judged below.
      originWhitelist={ALL_ORIGINS}
      onShouldStartLoadWithRequest={({ url }) => canWebFrameNavigateTo(page, url)}
      // Into each of its frames too, where the system can do that.
      injectedJavaScriptBeforeContentLoaded={'html' in page ? INNER_GUARD : PAGE_GUARD}
      injectedJavaScriptBeforeContentLoadedForMainFrameOnly={false}
      javaScriptEnabled={scripts}
      domStorageEnabled={false}
      incognito
      thirdPartyCookiesEnabled={false}
      allowFileAccess={false}
      geolocationEnabled={false}
      setSupportMultipleWindows={false}
      javaScriptCanOpenWindowsAutomatically={false}
      allowsLinkPreview={false}
      allowsInlineMediaPlayback
      automaticallyAdjustContentInsets={false}
      onLoadEnd={onLoad}
      onError={onError}
      onHttpError={({ nativeEvent }) => nativeEvent.statusCode >= BAD_GATEWAY && onError?.()}
      style={styles.page}
    />
  )
}

const ALL_ORIGINS = ['*']

/** A page that was given as text has no other address; one of the computer stays with the server that it is from. */
export function canWebFrameNavigateTo(page: WebFrameContent, url: string): boolean {
  if (/^about:/i.test(url)) return true
  return 'uri' in page && originOf(url) !== null && originOf(url) === originOf(page.uri)
}

/** Read by hand: engines differ in what they take for an address. */
function originOf(url: string): string | null {
  return /^https?:\/\/[^/?#\\]+/i.exec(url)?.[0].toLowerCase() ?? null
}

const styles = StyleSheet.create({
  // Pages that choose no colour are made for white.
  page: { flex: 1, backgroundColor: '#ffffff' },
})

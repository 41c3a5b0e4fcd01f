// Shows a page that isn't part of the app, such as one that an agent has made. The page can't store data, open another
// site or start another app.
import { INNER_GUARD, PAGE_GUARD, pageAround } from '@tarn/shared/pagesOfOthers'
import { type ReactNode, useMemo, useState } from 'react'
import { StyleSheet } from 'react-native'
import { WebView } from 'react-native-webview'

/** The HTML of the page, or its address on the computer. */
export type WebFrameContent = { html: string } | { uri: string }

export interface WebFrameProps {
  /** Null while the page isn't known yet. In browsers, the iframe is already prepared during this time. */
  page: WebFrameContent | null
  /** The label for screen readers. */
  title: string
  /** Whether the page may run its scripts. Default false. */
  scripts?: boolean
  /** In a browser, this is shown instead of the page while the user is typing in a text field of the app. */
  typingFallback?: ReactNode
  /** Called each time a page has finished loading, on phones even if it failed. */
  onLoad?: () => void
  /** Called if the page can't be shown, or if its server isn't available. */
  onError?: () => void
  /**
   * On phones, `onError` is also called if the server responds to the URL of `page` with this status or a higher one.
   * Default 502, because development servers have their own pages for other errors.
   */
  minErrorStatus?: number
}

/** A response with this status or a higher one comes from a proxy that can't reach the page's own server. */
const BAD_GATEWAY = 502
/** After this many crashes, the page isn't restarted any more, because it may have caused them itself. */
const MAX_RESTARTS = 5

export function WebFrame({
  page,
  title,
  scripts = false,
  onLoad,
  onError,
  minErrorStatus = BAD_GATEWAY,
}: WebFrameProps) {
  const source = useMemo(
    () => (page && 'html' in page && scripts ? { html: pageAround(page.html, title) } : page),
    [page, title, scripts],
  )
  /**
   * How often the page was restarted. In the background, the system may end it to free memory, and the view would stay
   * empty.
   */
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
      // Allow all origins here, and check the URL in the next prop instead. The phone would open any other origin in
      // another app.
      originWhitelist={ALL_ORIGINS}
      onShouldStartLoadWithRequest={({ url }) => canWebFrameNavigateTo(page, url)}
      // Also runs in the iframes of the page, if the system supports this.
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
      onHttpError={({ nativeEvent: { url, statusCode } }) => {
        // The user may also have followed a link of the page.
        const isFirstPage = 'uri' in page && url === page.uri
        if (statusCode >= (isFirstPage ? minErrorStatus : BAD_GATEWAY)) onError?.()
      }}
      style={styles.page}
    />
  )
}

const ALL_ORIGINS = ['*']

/**
 * Whether the page may open this URL. HTML texts can't open any, and pages from the computer only those of their own
 * server.
 */
export function canWebFrameNavigateTo(page: WebFrameContent, url: string): boolean {
  if (/^about:/i.test(url)) return true
  return 'uri' in page && originOf(url) !== null && originOf(url) === originOf(page.uri)
}

/** Uses a regular expression, because the phones' JavaScript engines parse URLs differently. */
function originOf(url: string): string | null {
  return /^https?:\/\/[^/?#\\]+/i.exec(url)?.[0].toLowerCase() ?? null
}

const styles = StyleSheet.create({
  // Pages without a background color expect a white one.
  page: { flex: 1, backgroundColor: '#ffffff' },
})

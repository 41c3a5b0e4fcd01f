// In a browser, the page is in a sandboxed iframe within `public/frame.html`, which keeps it from opening other sites.
// Directly in the app, the Content Security Policy would block the page's scripts.
import { guardedText } from '@tarn/shared/pagesOfOthers'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { View } from 'react-native'
import { useIsTyping } from './isTyping.web'
import type { WebFrameContent, WebFrameProps } from './webFrame'

/** A response with this status or a higher one comes from a proxy that can't reach the page's own server. */
const BAD_GATEWAY = 502
/**
 * Most browsers don't report that an iframe couldn't be loaded. After this time, check whether the server is available.
 */
const LOAD_TIMEOUT_MS = 5000

export type { WebFrameContent, WebFrameProps } from './webFrame'

export function WebFrame({ page, title, scripts = false, typingFallback, onLoad, onError }: WebFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  const [shown, setShown] = useState({ page, round: 0 })
  // `round` is the number of the iframe. Each new page gets a new one. Only a first page with an address uses the
  // iframe that was prepared before. If the same page is passed again, it isn't reloaded.
  if (!isSamePage(shown.page, page))
    setShown({ page, round: shown.round + (shown.page || isHtmlPage(page) ? 1 : 0) })
  const readyRound = useRef(-1)
  const sendPage = () => {
    if (!shown.page || readyRound.current !== shown.round) return
    const message = 'html' in shown.page ? { html: guardedText(shown.page.html) } : shown.page
    // The iframe has no origin that could be specified instead of "*". At this time, it can only contain our own page.
    frame.current?.contentWindow?.postMessage({ ...message, scripts, title }, '*')
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the iframe accepts only its first page
  useLayoutEffect(sendPage, [shown])

  const [loadedPage, setLoadedPage] = useState<WebFrameContent | null>(null)
  useEffect(() => {
    const onMessage = ({ source, data }: MessageEvent) => {
      if (!frame.current || source !== frame.current.contentWindow || data !== 'loaded') return
      setLoadedPage(shown.page)
      onLoad?.()
    }
    window.addEventListener('message', onMessage)
    return () => window.removeEventListener('message', onMessage)
  }, [shown, onLoad])

  const [timedOutPage, setTimedOutPage] = useState<WebFrameContent | null>(null)
  useEffect(() => {
    const timer = setTimeout(() => setTimedOutPage(shown.page), LOAD_TIMEOUT_MS)
    return () => clearTimeout(timer)
  }, [shown])

  // An iframe doesn't reveal the status of its response, so check it with a separate request. Wait until the page no
  // longer needs the server.
  const isLoaded = loadedPage === shown.page
  const canCheckServer = onError !== undefined && (isLoaded || timedOutPage === shown.page)
  const uri = shown.page && 'uri' in shown.page && canCheckServer ? shown.page.uri : null
  const latestOnError = useRef(onError)
  useEffect(() => {
    latestOnError.current = onError
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: a page that loads late may have failed after the first check
  useEffect(() => {
    if (!uri) return
    const controller = new AbortController()
    // Don't follow redirects, because the app must not send requests to unknown servers.
    fetch(uri, { method: 'HEAD', redirect: 'manual', signal: controller.signal }).then(
      ({ status }) => status >= BAD_GATEWAY && latestOnError.current?.(),
      () => controller.signal.aborted || latestOnError.current?.(),
    )
    return () => controller.abort()
  }, [uri, isLoaded])

  // A page can take the focus at any time, and would then receive what the user types. Browsers can't prevent this, so
  // remove the page while the user is typing.
  const isTyping = useIsTyping()
  return (
    <View style={{ flex: 1, backgroundColor: '#ffffff' }}>
      {isTyping ? (
        typingFallback
      ) : (
        <iframe
          key={shown.round}
          ref={frame}
          title={title}
          // The server of the app blocks all network access of HTML texts. Pages with an address have their own policy.
          src={isHtmlPage(shown.page) ? '/frame.html?text' : '/frame.html'}
          sandbox="allow-scripts allow-forms allow-modals"
          referrerPolicy="no-referrer"
          onLoad={() => {
            readyRound.current = shown.round
            sendPage()
          }}
          style={{ flex: 1, width: '100%', border: 0 }}
        />
      )}
    </View>
  )
}

const isHtmlPage = (page: WebFrameContent | null) => page !== null && 'html' in page

function isSamePage(a: WebFrameContent | null, b: WebFrameContent | null): boolean {
  if (!a || !b) return a === b
  return 'html' in a ? 'html' in b && a.html === b.html : 'uri' in b && a.uri === b.uri
}

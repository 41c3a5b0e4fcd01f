// In a browser the page stands in a sandbox without an origin, held by `public/frame.html`, which keeps it from
// leaving. The app's own policy would forbid its scripts if it stood here directly.
import { guardedText } from '@tarn/shared/pagesOfOthers'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { View } from 'react-native'
import { useIsTyping } from './isTyping.web'
import type { WebFrameContent, WebFrameProps } from './webFrame'

/** From here on it is not the page's own server that answers. */
const BAD_GATEWAY = 502
/** Where a page was lost on its way, most browsers' frames never load: by now that is asked in any case. */
const LOAD_TIMEOUT_MS = 5000

export type { WebFrameContent as WebPage, WebFrameProps } from './webFrame'

export function WebFrame({ page, title, scripts = false, typingFallback, onLoad, onError }: WebFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  const [shown, setShown] = useState({ page, round: 0 })
  // Another page begins in a frame of its own; the same one, given again, is not loaded anew.
  if (!isSamePage(shown.page, page))
    setShown({ page, round: shown.round + (shown.page || isHtmlPage(page) ? 1 : 0) })
  const readyRound = useRef(-1)
  const sendPage = () => {
    if (!shown.page || readyRound.current !== shown.round) return
    const message = 'html' in shown.page ? { html: guardedText(shown.page.html) } : shown.page
    // Without an origin the frame can't be named, but nothing else than our own page can stand in it yet.
    frame.current?.contentWindow?.postMessage({ ...message, scripts, title }, '*')
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the frame takes its first page and no other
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

  // A frame tells nobody how its server answered. That is asked when the page no longer waits for the server.
  const isLoaded = loadedPage === shown.page
  const canCheckServer = onError !== undefined && (isLoaded || timedOutPage === shown.page)
  const uri = shown.page && 'uri' in shown.page && canCheckServer ? shown.page.uri : null
  const latestOnError = useRef(onError)
  useEffect(() => {
    latestOnError.current = onError
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: what loads late may have been lost since it was asked
  useEffect(() => {
    if (!uri) return
    const controller = new AbortController()
    // Where its server would lead this question to is nothing that the app may ask.
    fetch(uri, { method: 'HEAD', redirect: 'manual', signal: controller.signal }).then(
      ({ status }) => status >= BAD_GATEWAY && latestOnError.current?.(),
      () => controller.signal.aborted || latestOnError.current?.(),
    )
    return () => controller.abort()
  }, [uri, isLoaded])

  // A page can take the focus whenever it likes, also one that isn't seen, and would read what is typed from then on.
  // No rule of a browser keeps it from that: as long as the user types, there is no page.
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
          // Whoever serves the app lets a text reach nothing; a page with an address brings its own rules.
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

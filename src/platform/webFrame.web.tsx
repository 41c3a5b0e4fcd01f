// In a browser the page stands in a sandbox without an origin, held by `public/frame.html`, which keeps it from
// leaving. The app's own policy would forbid its scripts if it stood here directly.
import { guardedText } from '@tarn/shared/pagesOfOthers'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { View } from 'react-native'
import { useIsTyping } from './isTyping.web'
import type { WebFrameProps, WebPage } from './webFrame'

/** From here on it is not the page's own server that answers. */
const BAD_GATEWAY = 502
/** Where a page was lost on its way, most browsers' frames never load: by now that is asked in any case. */
const LATE_MS = 5000

export type { WebFrameProps, WebPage } from './webFrame'

export function WebFrame({ page, title, scripts = false, whileTyping, onLoad, onError }: WebFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  const [shown, setShown] = useState({ page, round: 0 })
  // Another page begins in a frame of its own; the same one, given again, is not loaded anew.
  if (!isSame(shown.page, page)) setShown({ page, round: shown.round + (shown.page || isText(page) ? 1 : 0) })
  const readyRound = useRef(-1)
  const give = () => {
    if (!shown.page || readyRound.current !== shown.round) return
    const given = 'html' in shown.page ? { html: guardedText(shown.page.html) } : shown.page
    // Without an origin the frame can't be named, but nothing else than our own page can stand in it yet.
    frame.current?.contentWindow?.postMessage({ ...given, scripts, title }, '*')
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the frame takes its first page and no other
  useLayoutEffect(give, [shown])

  const [loaded, setLoaded] = useState<WebPage | null>(null)
  useEffect(() => {
    const hear = ({ source, data }: MessageEvent) => {
      if (!frame.current || source !== frame.current.contentWindow || data !== 'loaded') return
      setLoaded(shown.page)
      onLoad?.()
    }
    window.addEventListener('message', hear)
    return () => window.removeEventListener('message', hear)
  }, [shown, onLoad])

  const [late, setLate] = useState<WebPage | null>(null)
  useEffect(() => {
    const timer = setTimeout(() => setLate(shown.page), LATE_MS)
    return () => clearTimeout(timer)
  }, [shown])

  // A frame tells nobody how its server answered. That is asked when the page no longer waits for the server.
  const isLoaded = loaded === shown.page
  const isWatched = onError !== undefined && (isLoaded || late === shown.page)
  const uri = shown.page && 'uri' in shown.page && isWatched ? shown.page.uri : null
  const fail = useRef(onError)
  useEffect(() => {
    fail.current = onError
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: what loads late may have been lost since it was asked
  useEffect(() => {
    if (!uri) return
    const question = new AbortController()
    // Where its server would lead this question to is nothing that the app may ask.
    fetch(uri, { method: 'HEAD', redirect: 'manual', signal: question.signal }).then(
      ({ status }) => status >= BAD_GATEWAY && fail.current?.(),
      () => question.signal.aborted || fail.current?.(),
    )
    return () => question.abort()
  }, [uri, isLoaded])

  // A page can take the focus whenever it likes, also one that isn't seen, and would read what is typed from then on.
  // No rule of a browser keeps it from that: as long as the user types, there is no page.
  const isTyping = useIsTyping()
  return (
    <View style={{ flex: 1, backgroundColor: '#ffffff' }}>
      {isTyping ? (
        whileTyping
      ) : (
        <iframe
          key={shown.round}
          ref={frame}
          title={title}
          // Whoever serves the app lets a text reach nothing; a page with an address brings its own rules.
          src={isText(shown.page) ? '/frame.html?text' : '/frame.html'}
          sandbox="allow-scripts allow-forms allow-modals"
          referrerPolicy="no-referrer"
          onLoad={() => {
            readyRound.current = shown.round
            give()
          }}
          style={{ flex: 1, width: '100%', border: 0 }}
        />
      )}
    </View>
  )
}

const isText = (page: WebPage | null) => page !== null && 'html' in page

function isSame(a: WebPage | null, b: WebPage | null): boolean {
  if (!a || !b) return a === b
  return 'html' in a ? 'html' in b && a.html === b.html : 'uri' in b && a.uri === b.uri
}

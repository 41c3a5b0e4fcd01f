// In a browser the page stands in a sandbox without an origin, held by `public/frame.html`, which keeps it from
// leaving. The app's own policy would forbid its scripts if it stood here directly.
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { View } from 'react-native'
import type { WebFrameProps, WebPage } from './webFrame'

/** From here on it is not the page's own server that answers. */
const BAD_GATEWAY = 502

export type { WebFrameProps, WebPage } from './webFrame'

export function WebFrame({ page, title, scripts = false, style, onLoad, onError }: WebFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  const [shown, setShown] = useState({ page, round: 0 })
  // Another page begins in a frame of its own; the same one, given again, is not loaded anew.
  if (!isSame(shown.page, page)) setShown({ page, round: shown.round + (shown.page ? 1 : 0) })
  const readyRound = useRef(-1)
  const given = { ...shown.page, scripts, title }
  const give = () => {
    // Without an origin the frame can't be named, but nothing else than our own page can stand in it yet.
    if (shown.page && readyRound.current === shown.round)
      frame.current?.contentWindow?.postMessage(given, '*')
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

  // A frame tells nobody how its server answered. That is asked when the page no longer waits for the server.
  const isWatched = onError !== undefined && loaded === shown.page
  const uri = shown.page && 'uri' in shown.page && isWatched ? shown.page.uri : null
  const fail = useRef(onError)
  useEffect(() => {
    fail.current = onError
  })
  useEffect(() => {
    if (!uri) return
    const question = new AbortController()
    fetch(uri, { method: 'HEAD', signal: question.signal }).then(
      ({ status }) => status >= BAD_GATEWAY && fail.current?.(),
      () => question.signal.aborted || fail.current?.(),
    )
    return () => question.abort()
  }, [uri])

  return (
    <View style={[{ flex: 1, backgroundColor: '#ffffff' }, style]}>
      <iframe
        key={shown.round}
        ref={frame}
        title={title}
        src="/frame.html"
        sandbox="allow-scripts allow-forms"
        referrerPolicy="no-referrer"
        onLoad={() => {
          readyRound.current = shown.round
          give()
        }}
        style={{ flex: 1, width: '100%', border: 0 }}
      />
    </View>
  )
}

function isSame(a: WebPage | null, b: WebPage | null): boolean {
  if (!a || !b) return a === b
  return 'html' in a ? 'html' in b && a.html === b.html : 'uri' in b && a.uri === b.uri
}

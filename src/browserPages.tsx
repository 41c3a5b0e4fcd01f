// The pages of the app in a browser, which has to read a script to its end before it runs any of it: only what the
// first frame may need comes with the start, all other pages right behind it.
/// <reference types="expo/types/metro-require" />
import { type ComponentType, useEffect, useState } from 'react'
import { ComingChat } from './features/chat/ComingChat'
import { useConnected } from './features/connection/useConnection'
import { TranscriptLoading } from './features/transcript/list/TranscriptLoading'
import { preloadChineseCatalog } from './i18n'
import { afterPaint } from './ui/activity/afterPaint'

interface Page {
  default: ComponentType<object>
}
type Pages = (file: string) => Page

const firstPages = require.context(
  './routes',
  true,
  /^\.\/(index\.|pair\.|\+not-found\.|_layout\.|.*\/_layout\.)/,
)
const isFirst = new Set(firstPages.keys())
/** Known before their code is there: the build lists them. */
const files = (process.env.EXPO_PUBLIC_PAGES ?? '').split('|')

let laterPages: Pages | undefined
let coming: Promise<Pages> | undefined

/** Asks again after a failure: the computer may have been out of reach. */
export function loadLaterPages(): Promise<Pages> {
  const loading =
    coming ??
    import('./laterPages').then(module => {
      laterPages = module.laterPages
      return module.laterPages
    })
  coming = loading
  loading.catch(() => {
    if (coming === loading) coming = undefined
  })
  return loading
}

const CHAT = /^\.\/(project|hub-chat|tarnbot|tarnbot-room)\//
const AGAIN_MS = 2000
const MOST_TRIES = 3

/** Its code is there from the first moments of the app on, unless the computer that it comes from stalls or goes away. */
function LaterPage({ file, ...props }: { file: string }) {
  const [pages, setPages] = useState<Pages | undefined>(() => laterPages)
  const [failures, setFailures] = useState<readonly unknown[]>([])
  const connected = useConnected()
  const tries = failures.length
  useEffect(() => {
    if (pages || (tries > 0 && !connected)) return
    const load = () =>
      loadLaterPages().then(
        loaded => setPages(() => loaded),
        failure => setFailures(before => [...before, failure]),
      )
    if (tries === 0) return void load()
    const timer = setTimeout(load, AGAIN_MS)
    return () => clearTimeout(timer)
  }, [pages, tries, connected])
  // The screen's boundary says so, and its "Try again" asks anew.
  if (connected && tries >= MOST_TRIES) throw failures.at(-1)
  if (pages) {
    const Screen = pages(file).default
    return <Screen {...props} />
  }
  return CHAT.test(file) ? <ComingChat /> : <TranscriptLoading />
}

const made = new Map<string, Page>()

/** The same object each time: the framework takes another component for another screen. */
function pageOf(file: string): Page {
  if (isFirst.has(file)) return firstPages(file)
  const page = made.get(file) ?? { default: props => <LaterPage file={file} {...props} /> }
  made.set(file, page)
  return page
}

/** As the framework asks for the files of `src/routes`. */
export const pages = Object.assign(pageOf, {
  keys: (): string[] => [...firstPages.keys(), ...files.filter(file => !isFirst.has(file))],
  resolve: (file: string): string => file,
  id: 'pages',
})

/** Once the first frame is seen, the other pages come: a tab that is tapped then stands at once. */
export function LaterPages() {
  useEffect(
    () =>
      afterPaint(async () => {
        // Failures are known by the Chinese table too, whatever language they are told in.
        await Promise.allSettled([loadLaterPages(), preloadChineseCatalog()])
        // Who changes the computer often does so because this one is gone.
        await Promise.allSettled([import('./features/root/pairing/ConnectScreen'), import('jsqr')])
      }),
    [],
  )
  return null
}

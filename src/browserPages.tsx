// The pages of the app in a browser, which has to read a script to its end before it runs any of it: only what the
// first frame may need comes with the start, all other pages right behind it.
/// <reference types="expo/types/metro-require" />
import { type ComponentType, useEffect, useState } from 'react'
import { ChatPlaceholder } from './features/chat/ChatPlaceholder'
import { useIsComputerConnected } from './features/connection/useConnection'
import { TranscriptLoading } from './features/transcript/list/TranscriptLoading'
import { preloadChineseCatalog } from './i18n'
import { afterPaint } from './ui/activity/afterPaint'

interface PageModule {
  default: ComponentType<object>
}
type GetPageModule = (file: string) => PageModule

const firstPages = require.context(
  './routes',
  true,
  /^\.\/(index\.|pair\.|\+not-found\.|_layout\.|.*\/_layout\.)/,
)
const firstPageFiles = new Set(firstPages.keys())
/** Known before their code is there: the build lists them. */
const pageFiles = (process.env.EXPO_PUBLIC_PAGES ?? '').split('|')

let laterPages: GetPageModule | undefined
let pendingPages: Promise<GetPageModule> | undefined

/** Asks again after a failure: the computer may have been out of reach. */
export function loadDeferredPages(): Promise<GetPageModule> {
  const loading =
    pendingPages ??
    import('./laterPages').then(module => {
      laterPages = module.lazyLoadedPages
      return module.lazyLoadedPages
    })
  pendingPages = loading
  loading.catch(() => {
    if (pendingPages === loading) pendingPages = undefined
  })
  return loading
}

const CHAT_ROUTE = /^\.\/(project|hub-chat|tarnbot|tarnbot-room)\//
const RETRY_DELAY_MS = 2000
const MAX_TRIES = 3

/** Its code is there from the first moments of the app on, unless the computer that it comes from stalls or goes away. */
function LaterPage({ file, ...props }: { file: string }) {
  const [pages, setPages] = useState<GetPageModule | undefined>(() => laterPages)
  const [failures, setFailures] = useState<readonly unknown[]>([])
  const connected = useIsComputerConnected()
  const tries = failures.length
  useEffect(() => {
    if (pages || (tries > 0 && !connected)) return
    const load = () =>
      loadDeferredPages().then(
        loaded => setPages(() => loaded),
        failure => setFailures(before => [...before, failure]),
      )
    if (tries === 0) return void load()
    const timer = setTimeout(load, RETRY_DELAY_MS)
    return () => clearTimeout(timer)
  }, [pages, tries, connected])
  // The screen's boundary says so, and its "Try again" asks anew.
  if (connected && tries >= MAX_TRIES) throw failures.at(-1)
  if (pages) {
    const Screen = pages(file).default
    return <Screen {...props} />
  }
  return CHAT_ROUTE.test(file) ? <ChatPlaceholder /> : <TranscriptLoading />
}

const laterPageModules = new Map<string, PageModule>()

/** The same object each time: the framework takes another component for another screen. */
function getPageModule(file: string): PageModule {
  if (firstPageFiles.has(file)) return firstPages(file)
  const page = laterPageModules.get(file) ?? { default: props => <LaterPage file={file} {...props} /> }
  laterPageModules.set(file, page)
  return page
}

/** As the framework asks for the files of `src/routes`. */
export const routeContext = Object.assign(getPageModule, {
  keys: (): string[] => [...firstPages.keys(), ...pageFiles.filter(file => !firstPageFiles.has(file))],
  resolve: (file: string): string => file,
  id: 'pages',
})

/** Once the first frame is seen, the other pages come: a tab that is tapped then stands at once. */
export function PreloadDeferredPages() {
  useEffect(
    () =>
      afterPaint(async () => {
        // Failures are known by the Chinese table too, whatever language they are told in.
        await Promise.allSettled([loadDeferredPages(), preloadChineseCatalog()])
        // Who changes the computer often does so because this one is gone.
        await Promise.allSettled([import('./features/root/pairing/ConnectScreen'), import('jsqr')])
      }),
    [],
  )
  return null
}

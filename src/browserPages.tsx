// The pages of the app in browsers. The first script only contains the pages that the first frame may need, because a
// browser can't run a script before it is completely loaded. All others are loaded right after it.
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
/** The paths of all pages. The build provides them, because they are needed before the code of the pages is loaded. */
const pageFiles = (process.env.EXPO_PUBLIC_PAGES ?? '').split('|')

let deferredPages: GetPageModule | undefined
let pendingPages: Promise<GetPageModule> | undefined

/** Loads the pages that aren't part of the first script. Tries again if the last attempt failed. */
export function loadDeferredPages(): Promise<GetPageModule> {
  const loading =
    pendingPages ??
    import('./laterPages').then(module => {
      deferredPages = module.deferredPages
      return module.deferredPages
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

/**
 * Renders a page that isn't part of the first script. Shows a placeholder until the code of the page has been loaded.
 */
function DeferredPage({ file, ...props }: { file: string }) {
  const [pages, setPages] = useState<GetPageModule | undefined>(() => deferredPages)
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
  // The error boundary of the screen shows the failure, and its "Try again" starts over.
  if (connected && tries >= MAX_TRIES) throw failures.at(-1)
  if (pages) {
    const Screen = pages(file).default
    return <Screen {...props} />
  }
  return CHAT_ROUTE.test(file) ? <ChatPlaceholder /> : <TranscriptLoading />
}

const deferredPageModules = new Map<string, PageModule>()

/** Always returns the same object for a file, because Expo Router would treat a new component as another screen. */
function getPageModule(file: string): PageModule {
  if (firstPageFiles.has(file)) return firstPages(file)
  const page = deferredPageModules.get(file) ?? { default: props => <DeferredPage file={file} {...props} /> }
  deferredPageModules.set(file, page)
  return page
}

/** Replaces the `require.context` of `src/routes` that Expo Router expects. */
export const pageRequireContext = Object.assign(getPageModule, {
  keys: (): string[] => [...firstPages.keys(), ...pageFiles.filter(file => !firstPageFiles.has(file))],
  resolve: (file: string): string => file,
  id: 'pages',
})

/** Loads the other pages once the first frame is visible, so that a tapped tab appears immediately. */
export function DeferredPagesPreloader() {
  useEffect(
    () =>
      afterPaint(async () => {
        // Load the Chinese texts in every language, because the app uses them to recognize its own error messages.
        await Promise.allSettled([loadDeferredPages(), preloadChineseCatalog()])
        // Also load the pairing screen and the QR scanner. Users often need them when this computer is no longer
        // reachable.
        await Promise.allSettled([import('./features/root/pairing/ConnectScreen'), import('jsqr')])
      }),
    [],
  )
  return null
}

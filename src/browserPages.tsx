// The pages of the app in a browser, which has to read a script to its end before it runs any of it: only what the
// first frame may need comes with the start, all other pages right behind it.
/// <reference types="expo/types/metro-require" />
import { type ComponentType, useEffect, useState } from 'react'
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

/** Empty until its code is there, which it is from the first moments of the app on. */
function LaterPage({ file, ...props }: { file: string }) {
  const [pages, setPages] = useState<Pages | undefined>(() => laterPages)
  const [error, setError] = useState<unknown>()
  useEffect(() => {
    if (!pages) loadLaterPages().then(loaded => setPages(() => loaded), setError)
  }, [pages])
  // The screen's boundary says so, and its "Try again" asks anew.
  if (error) throw error
  if (!pages) return null
  const Screen = pages(file).default
  return <Screen {...props} />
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
  useEffect(() => {
    // Failures are known by the Chinese table too, whatever language they are told in.
    return afterPaint(() => Promise.all([loadLaterPages(), preloadChineseCatalog()]).catch(() => {}))
  }, [])
  return null
}

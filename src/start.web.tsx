// Where the app begins in a browser. The framework's own beginning draws the first screen in small steps with
// frames between them; nothing can be seen or touched until it is whole, so it is drawn in one go.
import '@expo/metro-runtime'
import './platform/lazyStyles.web'
import { registerRootComponent } from 'expo'
import { ExpoRoot } from 'expo-router/build/ExpoRoot'
import { AppRegistry } from 'react-native'
import { loadDeferredPages, PreloadDeferredPages, routeContext } from './browserPages'
import { preloadTexts } from './i18n'
import { interceptBackNavigation } from './platform/browserBack'
import { listenForPasteAndDrop } from './platform/pasteAndDrop.web'
import { whenFirstFrameTextsLoaded } from './platform/userTextStore.web'

/** What was being written belongs into the first frame, but a slow disk doesn't keep the others from it. */
const MAX_DRAFT_WAIT_MS = 100
/** Without the page's own code there is only its frame, which still is better than nothing at all. */
const MAX_PAGE_WAIT_MS = 1500

function App() {
  return (
    <>
      <ExpoRoot context={routeContext} />
      <PreloadDeferredPages />
    </>
  )
}

interceptBackNavigation()
listenForPasteAndDrop()
const delay = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
// The framework brings what loads a script.
void registerRootComponent
const beginsAtHome = window.location.pathname === '/'
const page = beginsAtHome ? undefined : loadDeferredPages().catch(() => {})
const texts = preloadTexts().catch(() => {})
// Its other modules run meanwhile.
void [App, AppRegistry]
const first = [
  Promise.race([whenFirstFrameTextsLoaded, delay(MAX_DRAFT_WAIT_MS)]),
  Promise.race([page, delay(MAX_PAGE_WAIT_MS)]),
  texts,
]
Promise.all(first).then(() => registerRootComponent(App))

// The app's entry point in browsers. Unlike Expo's own, it waits for what the first screen needs, and then renders the
// complete screen in a single step. Smaller steps would only delay it, and nothing can be used before it is complete.
import '@expo/metro-runtime'
import './platform/lazyStyles.web'
import { registerRootComponent } from 'expo'
import { ExpoRoot } from 'expo-router/build/ExpoRoot'
import { AppRegistry } from 'react-native'
import { DeferredPagesPreloader, loadDeferredPages, pageRequireContext } from './browserPages'
import { preloadTranslations } from './i18n'
import { interceptBackNavigation } from './platform/browserBack'
import { installPasteAndDropListeners } from './platform/pasteAndDrop.web'
import { whenStoredDraftsLoaded } from './platform/userTextStore.web'

/** How long the first frame waits for the user's unsent text, which it should contain. */
const MAX_DRAFT_WAIT_MS = 100
/** How long the first frame waits for the code of its page. After that, it shows only what surrounds the page. */
const MAX_PAGE_WAIT_MS = 1500

function App() {
  return (
    <>
      <ExpoRoot context={pageRequireContext} />
      <DeferredPagesPreloader />
    </>
  )
}

interceptBackNavigation()
installPasteAndDropListeners()
const delay = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
// Using this import evaluates the module `expo`, which is needed for loading further scripts.
void registerRootComponent
// The first script already contains the home page. All other pages have to be loaded.
const beginsAtHome = window.location.pathname === '/'
const whenPageLoaded = beginsAtHome ? undefined : loadDeferredPages().catch(() => {})
const whenTranslationsLoaded = preloadTranslations().catch(() => {})
// Using these imports evaluates the other modules that the first screen needs, while the page's code is loading.
void [App, AppRegistry]
const firstFrameConditions = [
  Promise.race([whenStoredDraftsLoaded, delay(MAX_DRAFT_WAIT_MS)]),
  Promise.race([whenPageLoaded, delay(MAX_PAGE_WAIT_MS)]),
  whenTranslationsLoaded,
]
Promise.all(firstFrameConditions).then(() => registerRootComponent(App))

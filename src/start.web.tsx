// Where the app begins in a browser. The framework's own beginning draws the first screen in small steps with
// frames between them; nothing can be seen or touched until it is whole, so it is drawn in one go.
import '@expo/metro-runtime'
import './platform/stylesWhenUsed.web'
import { registerRootComponent } from 'expo'
import { ExpoRoot } from 'expo-router/build/ExpoRoot'
import { AppRegistry } from 'react-native'
import { LaterPages, loadLaterPages, pages } from './browserPages'
import { preloadTexts } from './i18n'
import { beginBack } from './platform/browserBack'
import { beginTakingFiles } from './platform/givenFiles.web'
import { firstWords } from './platform/words.web'

/** What was being written belongs into the first frame, but a slow disk doesn't keep the others from it. */
const PATIENCE_MS = 100
/** Without the page's own code there is only its frame, which still is better than nothing at all. */
const PAGE_PATIENCE_MS = 1500

function App() {
  return (
    <>
      <ExpoRoot context={pages} />
      <LaterPages />
    </>
  )
}

beginBack()
beginTakingFiles()
const patience = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
// The framework brings what loads a script.
void registerRootComponent
const beginsAtHome = window.location.pathname === '/'
const page = beginsAtHome ? undefined : loadLaterPages().catch(() => {})
const texts = preloadTexts().catch(() => {})
// Its other modules run meanwhile.
void [App, AppRegistry]
const first = [
  Promise.race([firstWords, patience(PATIENCE_MS)]),
  Promise.race([page, patience(PAGE_PATIENCE_MS)]),
  texts,
]
Promise.all(first).then(() => registerRootComponent(App))

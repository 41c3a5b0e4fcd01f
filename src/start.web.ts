// Where the app begins in a browser. The framework's own beginning draws the first screen in small steps with
// frames between them; nothing can be seen or touched until it is whole, so it is drawn in one go.
import '@expo/metro-runtime'
import { registerRootComponent } from 'expo'
import { App } from 'expo-router/build/qualified-entry'
import { AppRegistry } from 'react-native'
import { wordsRead } from './platform/words'

/** What was being written belongs into the first frame, but a slow disk doesn't keep the others from it. */
const PATIENCE_MS = 100

const patience = new Promise(resolve => setTimeout(resolve, PATIENCE_MS))
// The framework's modules run meanwhile.
void [App, AppRegistry]
Promise.race([wordsRead, patience]).then(() => registerRootComponent(App))

// Where the app begins in a browser. The framework's own beginning draws the first screen in small steps with
// frames between them; nothing can be seen or touched until it is whole, so it is drawn in one go.
import '@expo/metro-runtime'
import { registerRootComponent } from 'expo'
import { App } from 'expo-router/build/qualified-entry'

registerRootComponent(App)

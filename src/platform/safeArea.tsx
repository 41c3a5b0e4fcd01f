// Tells screens what the phone's own bars and corners cover.
export { SafeAreaProvider as ScreenEdges } from 'react-native-safe-area-context'

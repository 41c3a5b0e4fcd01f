// Tells screens what the phone's own bars and corners cover.
export { SafeAreaProvider } from 'react-native-safe-area-context'

// Provides the insets that keep content clear of the phone's bars and corners.
export { SafeAreaProvider } from 'react-native-safe-area-context'

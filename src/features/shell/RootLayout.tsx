// The root of every screen: what is mounted here lives as long as the app.
import './start/polyfills'

import './start/warmUp'

import { Stack } from 'expo-router'
import { StyleSheet } from 'react-native'
import { GestureHandlerRootView } from 'react-native-gesture-handler'
import { SafeAreaProvider } from 'react-native-safe-area-context'
import { KeyboardProvider } from '@/platform/keyboard'
import { ConfirmSheetHost } from '@/ui/dialogs/ConfirmSheet'
import { TextPromptHost } from '@/ui/dialogs/TextPrompt'

/**
 * Both hosts are siblings of the stack, so they stay mounted while screens come and go. They
 * follow it in the tree and are therefore drawn later. Gestures need `GestureHandlerRootView` as
 * an ancestor.
 */
export function RootLayout() {
  return (
    <KeyboardProvider>
      <GestureHandlerRootView style={styles.window}>
        <SafeAreaProvider>
          <Stack screenOptions={{ headerShown: false, animation: 'none' }} />
          <TextPromptHost />
          <ConfirmSheetHost />
        </SafeAreaProvider>
      </GestureHandlerRootView>
    </KeyboardProvider>
  )
}

/**
 * The gesture root must fill the window, because the stack takes its space from it.
 */
const styles = StyleSheet.create({ window: { flex: 1 } })

// The root of all screens. Everything that is mounted here stays mounted while the app runs.
import './start/polyfills'

import './start/warmUp'

import { router, ThemeProvider, usePathname } from 'expo-router'
import { useEffect, useLayoutEffect, useState } from 'react'
import { StyleSheet } from 'react-native'
import { ConnectionProvider } from '@/features/connection/ConnectionProvider'
import { useConnection } from '@/features/connection/useConnection'
import { WorkspaceProvider } from '@/features/sessions/WorkspaceProvider'
import { useNavigationLook } from '@/features/shell/stack/screenOptions'
import { IsSwitchingWorkspaceContext } from '@/features/shell/stack/WorkspaceNavigator'
import { AppUpdateProvider } from '@/features/update/AppUpdateProvider'
import { useLanguageRemountKey } from '@/i18n'
import { KeyboardProvider } from '@/platform/keyboard'
import { onAppBroughtToFront } from '@/platform/onAppBroughtToFront'
import { PanGestureRoot } from '@/platform/pan'
import { SafeAreaProvider } from '@/platform/safeArea'
import { TouchInterceptor } from '@/platform/touchInterceptor'
import { accidentalTapFilter, filterTapsOnUnsolicitedPage } from '@/ui/consent/accidentalTapFilter'
import { ConfirmSheetHost } from '@/ui/dialogs/ConfirmSheet'
import { TextPromptHost } from '@/ui/dialogs/TextPromptHost'
import { applySavedAppearance } from '@/ui/theme/colorScheme'
import { GlobalBrowserStyles } from '@/ui/theme/GlobalBrowserStyles'
import { GlobalReducedMotionConfig } from '@/ui/theme/GlobalReducedMotionConfig'
import { LinkedWorkspace } from './LinkedWorkspace'
import { WorkspaceGate } from './pairing/WorkspaceGate'
import { SystemBars } from './SystemBars'

// Must run before the first render, so that the first frame has the chosen colors.
applySavedAppearance()

export function RootLayout() {
  const { navigation } = useNavigationLook()
  return (
    <KeyboardProvider>
      <PanGestureRoot style={[styles.window, { backgroundColor: navigation.colors.background }]}>
        <TouchGuard />
        <TouchInterceptor style={styles.window} handlers={accidentalTapFilter}>
          <ThemeProvider value={navigation}>
            <SafeAreaProvider>
              <ConnectionProvider>
                <SystemBars />
                <GlobalBrowserStyles />
                <GlobalReducedMotionConfig />
                {/* Texts are translated while screens render, so a new language remounts all screens. */}
                <AppUpdateProvider>
                  <WorkspaceShell key={useLanguageRemountKey()} />
                </AppUpdateProvider>
                <TextPromptHost />
                <ConfirmSheetHost />
              </ConnectionProvider>
            </SafeAreaProvider>
          </ThemeProvider>
        </TouchInterceptor>
      </PanGestureRoot>
    </KeyboardProvider>
  )
}

/**
 * Ignores quick touches right after a link or another app has opened this app. Must be mounted before
 * `TouchInterceptor`, because some browsers report the switch only at the first touch.
 */
function TouchGuard() {
  useLayoutEffect(() => onAppBroughtToFront(filterTapsOnUnsolicitedPage), [])
  return null
}

/**
 * Creates a new workspace for each pairing, and when the computer has removed this phone. It opens at the home page,
 * unless the user is just pairing the phone again.
 */
function WorkspaceShell() {
  const { deviceKey, restoring, removed, working, cancelPairing } = useConnection()
  const workspaceKey = removed ? `${deviceKey} removed` : deviceKey
  /**
   * Key of the workspace whose pages are shown, or null until the app knows whether the phone is paired. When the first
   * workspace is found, the current page stays open.
   */
  const [shownWorkspaceKey, setShownWorkspaceKey] = useState(restoring ? null : workspaceKey)
  const path = usePathname()
  const isPairingPage = path === '/pair'
  const canStay = path === '/' || (isPairingPage && removed && working)
  useEffect(() => {
    if (restoring || workspaceKey === shownWorkspaceKey) return
    if (shownWorkspaceKey === null || canStay) setShownWorkspaceKey(workspaceKey)
    else router.dismissTo('/')
  }, [restoring, workspaceKey, shownWorkspaceKey, canStay])
  // Leaving the pairing page cancels the pairing.
  useEffect(() => {
    if (isPairingPage) return cancelPairing
  }, [isPairingPage, cancelPairing])
  return (
    <WorkspaceProvider key={workspaceKey}>
      <WorkspaceGate>
        <IsSwitchingWorkspaceContext
          value={shownWorkspaceKey !== null && workspaceKey !== shownWorkspaceKey && !canStay}
        >
          <LinkedWorkspace />
        </IsSwitchingWorkspaceContext>
      </WorkspaceGate>
    </WorkspaceProvider>
  )
}

const styles = StyleSheet.create({ window: { flex: 1 } })

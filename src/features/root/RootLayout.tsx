// The root of every screen: what is mounted here lives as long as the app.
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
import { useTranslationsVersion } from '@/i18n'
import { KeyboardProvider } from '@/platform/keyboard'
import { onAppBroughtToFront } from '@/platform/onAppBroughtToFront'
import { PanGestureRoot } from '@/platform/pan'
import { SafeAreaProvider } from '@/platform/safeArea'
import { TouchInterceptor } from '@/platform/touchInterceptor'
import { markPageAsNotOpenedByUser, touchHandlers } from '@/ui/consent/touchHandlers'
import { ConfirmSheetHost } from '@/ui/dialogs/ConfirmSheet'
import { TextPromptHost } from '@/ui/dialogs/TextPrompt'
import { ApplyBrowserStyles } from '@/ui/theme/ApplyBrowserStyles'
import { ApplyReducedMotion } from '@/ui/theme/ApplyReducedMotion'
import { applySavedAppearance } from '@/ui/theme/appearance'
import { LinkedWorkspace } from './LinkedWorkspace'
import { WorkspaceGate } from './pairing/WorkspaceGate'
import { SystemBars } from './SystemBars'

// Before anything is drawn: the first frame is already in the chosen colours.
applySavedAppearance()

export function RootLayout() {
  const { navigation } = useNavigationLook()
  return (
    <KeyboardProvider>
      <PanGestureRoot style={[styles.window, { backgroundColor: navigation.colors.background }]}>
        <TouchGuard />
        <TouchInterceptor style={styles.window} handlers={touchHandlers}>
          <ThemeProvider value={navigation}>
            <SafeAreaProvider>
              <ConnectionProvider>
                <SystemBars />
                <ApplyBrowserStyles />
                <ApplyReducedMotion />
                {/* Texts are read as screens are built: another language builds them all anew. */}
                <AppUpdateProvider>
                  <WorkspaceShell key={useTranslationsVersion()} />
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

/** Stands before what hears of touches: the first of them may itself tell that the app came into sight. */
function TouchGuard() {
  useLayoutEffect(() => onAppBroughtToFront(markPageAsNotOpenedByUser), [])
  return null
}

/**
 * Another pairing gets a workspace of its own, and one that ended at the computer shows nothing of before. Each begins at
 * home, whichever page the user was on; only who is just pairing the phone anew stays where he waits.
 */
function WorkspaceShell() {
  const { deviceKey, restoring, removed, working, cancelPairing } = useConnection()
  const workspace = removed ? `${deviceKey} removed` : deviceKey
  /** Null until it is known whether there is a pairing: whose that is has been here before. */
  const [shownWorkspace, setShownWorkspace] = useState(restoring ? null : workspace)
  const path = usePathname()
  const isPairing = path === '/pair'
  const canStay = path === '/' || (isPairing && removed && working)
  useEffect(() => {
    if (restoring || workspace === shownWorkspace) return
    if (shownWorkspace === null || canStay) setShownWorkspace(workspace)
    else router.dismissTo('/')
  }, [restoring, workspace, shownWorkspace, canStay])
  // Whoever leaves the page that waits for a pairing has given it up.
  useEffect(() => {
    if (isPairing) return cancelPairing
  }, [isPairing, cancelPairing])
  return (
    <WorkspaceProvider key={workspace}>
      <WorkspaceGate>
        <IsSwitchingWorkspaceContext
          value={shownWorkspace !== null && workspace !== shownWorkspace && !canStay}
        >
          <LinkedWorkspace />
        </IsSwitchingWorkspaceContext>
      </WorkspaceGate>
    </WorkspaceProvider>
  )
}

const styles = StyleSheet.create({ window: { flex: 1 } })

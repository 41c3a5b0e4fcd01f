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
import { LeadsHome } from '@/features/shell/stack/WorkspaceStack'
import { AppUpdateProvider } from '@/features/update/AppUpdateProvider'
import { useEditionOfTexts } from '@/i18n'
import { onCameIntoSight } from '@/platform/cameIntoSight'
import { EveryTouch } from '@/platform/everyTouch'
import { KeyboardProvider } from '@/platform/keyboard'
import { PanRoot } from '@/platform/pan'
import { ScreenEdges } from '@/platform/safeArea'
import { touchWatch, waitForRest } from '@/ui/consent/touches'
import { ConfirmSheetHost } from '@/ui/dialogs/ConfirmSheet'
import { TextPromptHost } from '@/ui/dialogs/TextPrompt'
import { applySavedAppearance } from '@/ui/theme/appearance'
import { BrowserPage } from '@/ui/theme/BrowserPage'
import { ReducedMotion } from '@/ui/theme/ReducedMotion'
import { LinkedWorkspace } from './LinkedWorkspace'
import { WorkspaceGate } from './pairing/WorkspaceGate'
import { SystemBars } from './SystemBars'

// Before anything is drawn: the first frame is already in the chosen colours.
applySavedAppearance()

export function RootLayout() {
  const { navigation } = useNavigationLook()
  return (
    <KeyboardProvider>
      <PanRoot style={[styles.window, { backgroundColor: navigation.colors.background }]}>
        <Arrival />
        <EveryTouch style={styles.window} watch={touchWatch}>
          <ThemeProvider value={navigation}>
            <ScreenEdges>
              <ConnectionProvider>
                <SystemBars />
                <BrowserPage />
                <ReducedMotion />
                {/* Texts are read as screens are built: another language builds them all anew. */}
                <AppUpdateProvider>
                  <Shell key={useEditionOfTexts()} />
                </AppUpdateProvider>
                <TextPromptHost />
                <ConfirmSheetHost />
              </ConnectionProvider>
            </ScreenEdges>
          </ThemeProvider>
        </EveryTouch>
      </PanRoot>
    </KeyboardProvider>
  )
}

/** Stands before what hears of touches: the first of them may itself tell that the app came into sight. */
function Arrival() {
  useLayoutEffect(() => onCameIntoSight(waitForRest), [])
  return null
}

/**
 * Another pairing gets a workspace of its own, and one that ended at the computer shows nothing of before. Each begins at
 * home, whichever page the user was on; only who is just pairing the phone anew stays where he waits.
 */
function Shell() {
  const { deviceKey, restoring, removed, working, giveUpPairing } = useConnection()
  const workspace = removed ? `${deviceKey} removed` : deviceKey
  /** Null until it is known whether there is a pairing: whose that is has been here before. */
  const [begun, setBegun] = useState(restoring ? null : workspace)
  const path = usePathname()
  const isPairing = path === '/pair'
  const mayStay = path === '/' || (isPairing && removed && working)
  useEffect(() => {
    if (restoring || workspace === begun) return
    if (begun === null || mayStay) setBegun(workspace)
    else router.dismissTo('/')
  }, [restoring, workspace, begun, mayStay])
  // Whoever leaves the page that waits for a pairing has given it up.
  useEffect(() => {
    if (isPairing) return giveUpPairing
  }, [isPairing, giveUpPairing])
  return (
    <WorkspaceProvider key={workspace}>
      <WorkspaceGate>
        <LeadsHome value={begun !== null && workspace !== begun && !mayStay}>
          <LinkedWorkspace />
        </LeadsHome>
      </WorkspaceGate>
    </WorkspaceProvider>
  )
}

const styles = StyleSheet.create({ window: { flex: 1 } })

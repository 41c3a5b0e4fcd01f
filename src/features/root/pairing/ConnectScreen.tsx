// Pairs the phone with a computer: the user scans its code or pastes its link, and sees whether that worked.
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { useTappedNotification } from '@/features/notifications/useTappedNotification'
import { useBackButtonHandler } from '@/features/shell/useBackButtonHandler'
import { tMaybe, useT } from '@/i18n'
import { hiddenWhen } from '@/ui/hiddenViewProps'
import { PairingLinkSheet } from './PairingLinkSheet'
import { QrScanner } from './QrScanner'
import { useQrScanner } from './useQrScanner'
import { type SignInMethod, Welcome } from './Welcome'

export function ConnectScreen({ onCancel }: { onCancel?: () => void }) {
  const t = useT()
  const connection = useConnection()
  const { pair, cancelPairing, signOut, working, needsSignOutRetry, pairingOpen, closePairing, removed } =
    connection
  const [pasting, setPasting] = useState(false)
  // Gives up a running attempt first, so that the pasted link starts from a clean state.
  const paste = () => {
    cancelPairing()
    setPasting(true)
  }
  const scanner = useQrScanner({ onScanned: pair, onPaste: paste })
  const closeScanner = () => {
    cancelPairing()
    scanner.close()
  }

  // Handles the back button only while there is something to leave. The order goes from the top
  // layer down: scanner, sheet, then the screen itself. closePairing is reached only without
  // onCancel.
  useBackButtonHandler(scanner.scanning || pasting || onCancel !== undefined || pairingOpen, () => {
    if (scanner.scanning) closeScanner()
    else if (pasting) setPasting(false)
    else if (onCancel) onCancel()
    else closePairing()
  })

  // The workspace opens the notification's chat as soon as it is shown again.
  useTappedNotification(() => onCancel?.())

  const start = (method: SignInMethod) => {
    // Ignores taps while an attempt is running, so two can't overlap.
    if (working) return
    if (method === 'paste') return paste()
    cancelPairing()
    void scanner.open()
  }
  const error = connection.pairingError && tMaybe(connection.pairingError)
  // Welcome shows this only if there is no pairing error, which takes precedence.
  const cameraRefused = scanner.denied
    ? t('Allow camera access in your phone’s settings to scan the code.')
    : null
  return (
    <View style={styles.screen}>
      <View style={styles.screen} {...hiddenWhen(scanner.scanning)}>
        <Welcome
          error={scanner.scanning ? null : (error ?? cameraRefused)}
          working={working && !scanner.scanning}
          isSigningOut={connection.isSigningOut}
          onStart={start}
          onRetrySignOut={
            needsSignOutRetry
              ? () => {
                  // A rejection is dropped here, because needsSignOutRetry decides whether the
                  // retry is still offered.
                  if (!working) signOut().catch(() => {})
                }
              : undefined
          }
          onCancel={onCancel}
          hasChats={!removed}
        />
      </View>
      <QrScanner
        visible={scanner.scanning}
        working={working}
        error={error}
        onClose={closeScanner}
        onPaste={paste}
        onScanned={async text => {
          // The scanner closes only after success. After a failure it stays open and shows the
          // error, so the user can scan again.
          const paired = await pair(text)
          if (paired) scanner.close()
          return paired
        }}
      />
      <PairingLinkSheet
        isPresented={pasting}
        onDismiss={() => setPasting(false)}
        onConnect={link => {
          // The sheet closes before the result is known, so progress and a possible error appear
          // on the welcome screen.
          setPasting(false)
          void pair(link)
        }}
      />
    </View>
  )
}

const styles = StyleSheet.create({ screen: { flex: 1 } })

// The app's own QR scanner: a full-screen camera, and alternatives in case it doesn't work.
import { useState } from 'react'
import { ActivityIndicator, Pressable, StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useT } from '@/i18n'
import { QrCodeCamera } from '@/platform/qrCodeCamera'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { radii, sizes, themedStyles, useColors } from '@/ui/theme/theme'
import { QrPairingAttempts } from './qrPairingAttempts'

interface QrScannerSurfaceProps {
  /** A pairing attempt is running. */
  working: boolean
  error: string | null
  onClose: () => void
  /**
   * Resolves to whether the pairing succeeded. After false or a rejection, the same code has to
   * wait 3 seconds before it is tried again, while true clears the remembered failure.
   */
  onScanned: (text: string) => Promise<boolean>
  /**
   * Without it, the button for pasting a link isn't shown.
   */
  onPaste?: () => void
}

/**
 * Hiding the scanner unmounts the surface. The flashlight, the zoom, a camera failure and the last
 * failed code are therefore forgotten, and the next opening starts afresh.
 */
export function QrScanner({ visible, ...surface }: QrScannerSurfaceProps & { visible: boolean }) {
  return visible ? <QrScannerSurface {...surface} /> : null
}

/**
 * Codes from the camera go through the attempts object, which drops repeats, and then to
 * onScanned. A successful scan doesn't close the surface: onClose is called by the Cancel and
 * Paste link buttons only, so the caller has to take the scanner away after pairing.
 */
export function QrScannerSurface({ working, error, onClose, onScanned, onPaste }: QrScannerSurfaceProps) {
  const t = useT()
  const styles = useStyles()
  const { muted } = useColors()
  const insets = useSafeAreaInsets()
  // One instance for as long as the surface is mounted. It remembers the running attempt and the
  // last failure, and a new instance on each render would lose both, so a code that stays in view
  // could start several attempts at once.
  const [attempts] = useState(() => new QrPairingAttempts())
  const [torch, setTorch] = useState(false)
  const [zoomed, setZoomed] = useState(false)
  // Stays true until the surface is unmounted, so the camera gets a new chance when the scanner is
  // opened again.
  const [cameraFailed, setCameraFailed] = useState(false)
  // A camera failure takes precedence over a pairing error, because scanning again can't help
  // then. While an attempt is running, the spinner below takes the place of either message.
  const message = cameraFailed ? t("Couldn't open the camera. Paste a link instead.") : error
  return (
    <View style={styles.surface} testID="qr-scanner-overlay" accessibilityViewIsModal>
      <View style={styles.stage}>
        <QrCodeCamera
          torch={torch}
          zoom={zoomed ? 0.25 : 0}
          onCode={code => void attempts.pairWithCode(code, onScanned)}
          onFailure={() => setCameraFailed(true)}
        />
        <View style={styles.reticle} />
        <View style={[styles.pills, { top: insets.top + 12 }]}>
          <Pill label={t('Cancel')} onPress={onClose} />
          <View style={styles.pillGroup}>
            <Pill label={zoomed ? '2x' : '1x'} onPress={() => setZoomed(!zoomed)} />
            <Pill
              label={torch ? t('Flashlight on') : t('Flashlight')}
              isHighlighted={torch}
              onPress={() => setTorch(!torch)}
            />
          </View>
        </View>
      </View>
      <View style={[styles.foot, { paddingBottom: insets.bottom + 20 }]}>
        <AppText variant="uiMedium" style={styles.centered}>
          {t('Point the camera at the code on your computer')}
        </AppText>
        {working ? (
          <ActivityIndicator size="small" color={muted} />
        ) : message ? (
          <AppText variant="secondary" tone="danger" accessibilityRole="alert" style={styles.centered}>
            {message}
          </AppText>
        ) : null}
        <View style={styles.actions}>
          {onPaste && (
            <TextButton
              label={t('Paste link')}
              tone="accent"
              onPress={() => {
                // This surface lies on top of the whole screen, so it is closed before the paste
                // step begins.
                onClose()
                onPaste()
              }}
            />
          )}
          <TextButton label={t('Cancel')} tone="muted" onPress={onClose} />
        </View>
      </View>
    </View>
  )
}

/**
 * The label is both the visible text and the name for screen readers. The flashlight button
 * changes its wording as well as its color, so its state can be heard too.
 */
function Pill({
  label,
  isHighlighted = false,
  onPress,
}: {
  label: string
  isHighlighted?: boolean
  onPress: () => void
}) {
  const styles = useStyles()
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={onPress}
      style={[styles.pill, isHighlighted && styles.lit]}
    >
      <AppText variant="secondary" style={styles.pillLabel}>
        {label}
      </AppText>
    </Pressable>
  )
}

function TextButton({
  label,
  tone,
  onPress,
}: {
  label: string
  tone: 'accent' | 'muted'
  onPress: () => void
}) {
  const styles = useStyles()
  return (
    <Pressable accessibilityRole="button" onPress={onPress} style={styles.action}>
      <AppText variant="uiMedium" tone={tone}>
        {label}
      </AppText>
    </Pressable>
  )
}

/**
 * Only the drawn frame uses this size. The camera component isn't given it, so the frame guides
 * the user's aim and doesn't crop the picture.
 */
const RETICLE_SIZE = 240

// Controls on top of the camera picture have fixed colors, which don't depend on the theme.
const useStyles = themedStyles(colors => ({
  surface: { ...StyleSheet.absoluteFill, zIndex: 100, backgroundColor: colors.background },
  stage: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: '#000000',
    overflow: 'hidden',
  },
  reticle: {
    width: RETICLE_SIZE,
    height: RETICLE_SIZE,
    borderRadius: 18,
    borderWidth: 2,
    borderColor: 'rgba(249, 115, 22, 0.9)',
    pointerEvents: 'none',
  },
  pills: { position: 'absolute', left: 16, right: 16, flexDirection: 'row', justifyContent: 'space-between' },
  pillGroup: { flexDirection: 'row', gap: 8 },
  pill: {
    minHeight: 38,
    justifyContent: 'center',
    paddingHorizontal: 14,
    borderRadius: radii.pill,
    borderWidth: 1,
    borderColor: 'rgba(255, 255, 255, 0.24)',
    backgroundColor: 'rgba(24, 24, 27, 0.72)',
  },
  lit: { borderColor: 'rgba(255, 255, 255, 0.45)', backgroundColor: 'rgba(249, 115, 22, 0.88)' },
  pillLabel: { color: '#FFFFFF', fontWeight: '500' },
  foot: { gap: 6, paddingTop: 22, paddingHorizontal: 28, alignItems: 'center' },
  centered: CENTERED_TEXT,
  actions: { flexDirection: 'row', gap: 16, marginTop: 4 },
  action: { minHeight: sizes.touch, justifyContent: 'center', paddingHorizontal: 8 },
}))

// A short message at the top of the viewer, which disappears after a moment.
import { useEffect, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { type TextKey, useT } from '@/i18n'
import { AppText } from '@/ui/text/AppText'
import { radii, space, VIEWER_COLORS } from '@/ui/theme/theme'
import { VIEWER_PANEL_COLOR } from './ImageViewerPanel'

export const VIEWER_TOAST_MS = 2400

/** An object instead of a string, so that showing the same text again restarts the timer. */
interface ToastMessage {
  text: TextKey
}

export function useImageViewerToast() {
  const [toast, setToast] = useState<ToastMessage | null>(null)
  useEffect(() => {
    const timer = toast && setTimeout(() => setToast(null), VIEWER_TOAST_MS)
    return () => clearTimeout(timer ?? undefined)
  }, [toast])
  return { toast, showToast: (text: TextKey) => setToast({ text }) }
}

export function ImageViewerToast({ toast }: { toast: ToastMessage | null }) {
  const t = useT()
  const { top } = useSafeAreaInsets()
  if (!toast) return null
  return (
    <View style={[styles.toast, { top: top + 56 }]} aria-live="polite">
      <AppText variant="uiMedium" style={{ color: VIEWER_COLORS.content }}>
        {t(toast.text)}
      </AppText>
    </View>
  )
}

const styles = StyleSheet.create({
  toast: {
    position: 'absolute',
    alignSelf: 'center',
    paddingVertical: space.md,
    paddingHorizontal: space.xl,
    borderRadius: radii.pill,
    backgroundColor: VIEWER_PANEL_COLOR,
    pointerEvents: 'none',
  },
})

// A word at the top of the viewer that goes by itself.
import { useEffect, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { type TextKey, useT } from '@/i18n'
import { AppText } from '@/ui/text/AppText'
import { radii, space, VIEWER_COLORS } from '@/ui/theme/theme'
import { GLASS } from './ViewerPanel'

export const VIEWER_TOAST_MS = 2400

/** The same words said twice are two toasts. */
interface ToastWords {
  text: TextKey
}

/**
 * Keeps one toast at a time: a new one replaces the old one, and the cleanup stops the old timer
 * first. The state belongs to the calling component, which passes `toast` on to `ViewerToast`.
 */
export function useToast() {
  const [toast, setToast] = useState<ToastWords | null>(null)
  useEffect(() => {
    const timer = toast && setTimeout(() => setToast(null), VIEWER_TOAST_MS)
    return () => clearTimeout(timer ?? undefined)
  }, [toast])
  // Creates a new object on each call. With the plain text as state, repeating it would change
  // nothing, and the toast would go when the first timer ends.
  return { toast, say: (text: TextKey) => setToast({ text }) }
}

export function ViewerToast({ toast }: { toast: ToastWords | null }) {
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

/**
 * `pointerEvents` lets touches through to what lies under the toast.
 */
const styles = StyleSheet.create({
  toast: {
    position: 'absolute',
    alignSelf: 'center',
    paddingVertical: space.md,
    paddingHorizontal: space.xl,
    borderRadius: radii.pill,
    backgroundColor: GLASS,
    pointerEvents: 'none',
  },
})

// What can be done with the picture on the screen, and how it went.
import { useEffect, useState } from 'react'
import { Pressable, StyleSheet, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useConnection } from '@/features/connection/useConnection'
import { type TextKey, useT } from '@/i18n'
import type { MediaFile } from '@/tarn/files/mediaRef'
import { tell } from '@/ui/dialogs/dialogQueue'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, VIEWER_COLORS } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { openInSystem, shareSource } from '../openInSystem'
import { usePreviewSource } from './usePreviewSource'

export const VIEWER_TOAST_MS = 2400

/** Both open the share sheet, from which a picture is saved as well. */
const ACTIONS: readonly { icon: IconName; label: TextKey; done?: TextKey; failed: TextKey }[] = [
  { icon: 'inbox', label: 'Save', done: 'Saved', failed: "Couldn't save the image" },
  { icon: 'share', label: 'Share', failed: "Couldn't share the image" },
]

export function ViewerBar({ file }: { file: MediaFile }) {
  const t = useT()
  // Needed only for files without a preview source.
  const { command } = useConnection()
  const preview = usePreviewSource(file)
  const { top, bottom } = useSafeAreaInsets()
  // Both buttons share this state, so while one action runs, both are dimmed and marked as
  // disabled.
  const { busy, run } = useOneAtATime()
  // Holds an object, so that a second "Saved" is a new value and restarts the timer. If the toast
  // is set at 0 ms and again at 1000 ms, it goes at 3400 ms, not at 2400 ms.
  const [toast, setToast] = useState<{ text: TextKey } | null>(null)
  useEffect(() => {
    const timer = toast && setTimeout(() => setToast(null), VIEWER_TOAST_MS)
    // Runs before the next toast's effect and on unmount, so an old timer can't remove a newer
    // toast. Without a toast, `timer` is null, and clearing `undefined` does nothing.
    return () => clearTimeout(timer ?? undefined)
  }, [toast])

  // Hands `run` two functions: the first shows a dialog with the action's own error text, the
  // second does the work.
  const handOn = ({ done, failed }: (typeof ACTIONS)[number]) =>
    run(
      () => tell(t(failed), t("Couldn't open the file")),
      async () => {
        // Save and Share take the same path here and differ only in their texts. A preview source
        // is shared directly, otherwise the file is opened through the connection's `command`. The
        // `await` keeps the task pending until that has ended, and passes on its error.
        const shared = await (preview ? shareSource(preview, file) : openInSystem(command, file))
        // A falsy result shows neither toast nor dialog. Share has no `done` text, so it ends
        // without a toast even when it succeeds.
        if (shared && done) setToast({ text: done })
      },
    )
  // A fragment without a container: the toast and the bar are each positioned absolutely in the
  // parent. The bar's bottom padding is the inset, but at least `space.lg` on screens with a small
  // inset or none.
  return (
    <>
      {toast && (
        <View style={[styles.toast, { top: top + 56 }]} aria-live="polite">
          <AppText variant="uiMedium" style={styles.words}>
            {t(toast.text)}
          </AppText>
        </View>
      )}
      <View style={[styles.bar, { paddingBottom: Math.max(bottom, space.lg) }]}>
        {ACTIONS.map(action => (
          <Pressable
            key={action.label}
            role="button"
            aria-disabled={busy}
            onPress={() => handOn(action)}
            style={({ pressed }) => [styles.action, (pressed || busy) && styles.dimmed]}
          >
            <Icon name={action.icon} size={sizes.iconSm} color={VIEWER_COLORS.content} />
            <AppText variant="uiMedium" style={styles.words}>
              {t(action.label)}
            </AppText>
          </Pressable>
        ))}
      </View>
    </>
  )
}

/** Dark in every theme. */
const GLASS = 'rgba(60, 60, 60, 0.85)'

const styles = StyleSheet.create({
  // Over the picture, which stays where it is when the controls go.
  bar: {
    position: 'absolute',
    bottom: 0,
    alignSelf: 'center',
    flexDirection: 'row',
    gap: space.lg,
  },
  action: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: sizes.touch,
    paddingHorizontal: space.xl,
    borderRadius: radii.pill,
    backgroundColor: GLASS,
  },
  dimmed: { opacity: 0.7 },
  words: { color: VIEWER_COLORS.content },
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

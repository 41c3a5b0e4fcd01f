// Shows the name, type and size of a file that the phone can't display, and lets the user open it in another app.
import { ActivityIndicator, Pressable } from 'react-native'
import { FileBadge } from '@/features/media/FileBadge'
import { useMediaInfo } from '@/features/media/useMediaInfo'
import { useT } from '@/i18n'
import { fileCaption } from '@/tarn/files/fileCaption'
import type { FileKind } from '@/tarn/files/fileKind'
import type { MediaFile } from '@/tarn/files/mediaRef'
import { PillButton } from '@/ui/forms/PillButton'
import { Icon } from '@/ui/icons/Icon'
import { ScrollView } from '@/ui/lists/ScrollView'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { useOpenInSystem } from './useOpenInSystem'

interface FileSummaryProps {
  file: MediaFile
  kind: FileKind
  /** Why the file isn't displayed. */
  note?: string | null
  /** Omitted if trying again can't help. */
  onRetry?: () => void
}

/**
 * Combines what the caller knows (`note`, `onRetry`) with what the computer reports about the
 * file. The caller's note decides the text, but the computer's report decides whether any action
 * is offered.
 */
export function FileSummary({ file, kind, note, onRetry }: FileSummaryProps) {
  const t = useT()
  const styles = useStyles()
  const { paper } = useColors()
  // May have no value yet, hence the `?.` below: the caption is drawn without a size first. A MIME
  // type that the file already has is preferred to the reported one.
  const info = useMediaInfo(file)
  // While `opening` is true the button is disabled and dimmed, and a spinner takes the place of
  // its icon.
  const { open, opening } = useOpenInSystem(file)
  // Only a definite report counts. As long as nothing is known, the file is treated as present and
  // can be opened.
  const isMissing = info?.missing === true
  // If a preview has failed, show its error. The other text would be wrong for images, which the computer can send.
  const reason = note ?? (isMissing && t("Your computer can't send this kind of file to the phone."))
  // `reason` is false if there is neither a note nor a missing file, and then no text is drawn. A
  // missing file hides "Try again" as well as "Open in…", since there is nothing to fetch. "Try
  // again" needs both a note and `onRetry`: without a failed preview there is nothing to repeat,
  // even if a callback was passed.
  return (
    <ScrollView alwaysBounceVertical={false} contentContainerStyle={styles.page}>
      <FileBadge kind={kind} size={84} />
      <AppText variant="heading" style={styles.name}>
        {file.name}
      </AppText>
      <AppText variant="secondary" tone="muted" style={tabularNums}>
        {fileCaption({ ...file, mimeType: file.mimeType ?? info?.mimeType }, info?.size)}
      </AppText>
      {reason && (
        <AppText variant="secondary" tone="muted" style={styles.note}>
          {reason}
        </AppText>
      )}
      {!isMissing && (
        <>
          {note && onRetry && <PillButton tall label={t('Try again')} onPress={onRetry} />}
          <Pressable
            role="button"
            disabled={opening}
            aria-busy={opening}
            onPress={open}
            style={({ pressed }) => [styles.button, (pressed || opening) && { opacity: 0.7 }]}
          >
            {opening ? (
              <ActivityIndicator size="small" color={paper} />
            ) : (
              <Icon name="share" size={18} color={paper} />
            )}
            <AppText variant="uiMedium" tone="paper">
              {t('Open in…')}
            </AppText>
          </Pressable>
          <AppText variant="secondary" tone="faint" style={CENTERED_TEXT}>
            {t("Downloads the file to this phone and opens it with the system's viewer or another app.")}
          </AppText>
        </>
      )}
    </ScrollView>
  )
}

/**
 * `flexGrow` makes the content at least as high as the screen, so a short summary is centred while
 * a long one can still scroll. The button's radius is half its height (25 of 50), which gives it
 * round ends.
 */
const useStyles = themedStyles(colors => ({
  page: {
    flexGrow: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    paddingHorizontal: 32,
    paddingVertical: 40,
  },
  name: { ...CENTERED_TEXT, marginTop: 12 },
  note: { ...CENTERED_TEXT, marginTop: 8 },
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    height: 50,
    marginTop: 20,
    paddingLeft: 22,
    paddingRight: 28,
    borderRadius: 25,
    backgroundColor: colors.ink,
  },
}))

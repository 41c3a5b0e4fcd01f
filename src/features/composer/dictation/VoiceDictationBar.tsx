// The bar above the composer during dictation. The app doesn't record speech itself, so the bar refers the user to the
// keyboard's dictation button and closes. No screen uses the bar: `DictationButton` shows a similar hint in a dialog.
import { useEffect, useState } from 'react'
import { Pressable, View } from 'react-native'
import { t } from '@/i18n'
import { RoundButton } from '@/ui/forms/RoundButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { formatElapsedSeconds } from './audioRecording'

interface VoiceDictationBarProps {
  /** Address of the paired computer. */
  origin: string | null
  /** Called when the bar should be closed. */
  onCancel: () => void
  /** Receives an error message for the user. */
  onError: (message: string) => void
}

export function VoiceDictationBar({ origin, onCancel, onError }: VoiceDictationBarProps) {
  const styles = useStyles()
  const { ink } = useColors()
  const [elapsed, setElapsed] = useState(0)
  useEffect(() => {
    const timer = setInterval(() => setElapsed(seconds => seconds + 1), 1000)
    return () => clearInterval(timer)
  }, [])
  const explain = useStableCallback(() => {
    onError(t("Use your keyboard's dictation button to speak into this field."))
    onCancel()
  })
  useEffect(explain, [explain])
  const finish = () => {
    haptics.selection()
    if (!origin) onError(t('Reconnect to your computer to transcribe voice.'))
    onCancel()
  }
  return (
    <View aria-live="polite" style={styles.bar}>
      <Pressable role="button" aria-label={t('Cancel')} hitSlop={12} onPress={onCancel}>
        <Icon name="close" size={sizes.icon} color={ink} />
      </Pressable>
      <View style={styles.dot} />
      <AppText style={{ flex: 1 }}>{`${t('Listening…')} ${formatElapsedSeconds(elapsed)}`}</AppText>
      <RoundButton icon="check" label={t('Done')} onPress={finish} />
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  bar: {
    minHeight: sizes.composerRest,
    marginHorizontal: space.lg,
    marginBottom: space.md,
    paddingLeft: space.xl,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    borderRadius: radii.popover,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: colors.popoverSolid,
  },
  dot: { width: sizes.dot, height: sizes.dot, borderRadius: radii.pill, backgroundColor: colors.danger },
}))

// The paired computer, how the link to it stands, and the way to another one.
import { useRouter } from 'expo-router'
import { Pressable, View } from 'react-native'
import { useComputerName } from '@/features/connection/useComputerName'
import { useConnection } from '@/features/connection/useConnection'
import { isKnownText, tMaybe, useLanguage, useT } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailure'
import { Icon } from '@/ui/icons/Icon'
import { SettingsCard } from '@/ui/settings/SettingsKit'
import { AppText } from '@/ui/text/AppText'
import { space, themedStyles, useColors } from '@/ui/theme/theme'

/**
 * Shows the paired computer with a coloured dot and a status word, and below it the connection
 * error, if there is one. The state comes from `useConnection`, and pressing the row leaves this
 * page and opens pairing. Errors pass through `displayConnectionError`, which decides whether a
 * text can be shown nearly as it is or has to be reworded.
 */
const REMOVED = { en: 'Removed', zh: '已移除' }

export function ComputerCard() {
  const t = useT()
  const styles = useStyles()
  const { ink, inkSecondary, success, warning, danger } = useColors()
  const language = useLanguage()
  const router = useRouter()
  const { connected, removed, error, openPairing } = useConnection()
  // The colour and the word are chosen together so that they can't disagree. `removed` is tested
  // first, so it wins even if `connected` is true as well.
  const [color, status] = removed
    ? [danger, REMOVED[language]]
    : connected
      ? [success, t('Online')]
      : [warning, t('Offline')]
  const changeComputer = () => {
    // Settings are left before pairing opens. Without a page to go back to, for instance when this
    // one is the first in the history, only pairing is opened.
    if (router.canGoBack()) router.back()
    openPairing()
  }
  return (
    <SettingsCard>
      <Pressable role="button" aria-label={t('Change computer')} onPress={changeComputer} style={styles.row}>
        <Icon name={connected ? 'computer' : 'computerOff'} color={connected ? ink : inkSecondary} />
        <View style={styles.texts}>
          <AppText variant="uiMedium" tone="ink" numberOfLines={1}>
            {useComputerName() ?? t('Your computer')}
          </AppText>
          <View style={styles.status}>
            <View style={[styles.dot, { backgroundColor: color }]} />
            <AppText variant="secondary" tone="inkSecondary">
              {status}
            </AppText>
          </View>
        </View>
        <AppText variant="secondary" tone="accent">
          {t('Change computer')}
        </AppText>
      </Pressable>
      {error && (
        <View testID="settings-connection-error" style={[styles.row, styles.status]}>
          <View style={[styles.dot, { backgroundColor: danger }]} />
          <AppText variant="secondary" tone="inkSecondary" style={styles.texts}>
            {displayConnectionError(error)}
          </AppText>
        </View>
      )}
    </SettingsCard>
  )
}

/** As the tables have it, or as it came in Chinese; anything else in plain words. */
function displayConnectionError(error: string): string {
  // The range holds the common Chinese characters, and a single one of them is enough: "错误 500"
  // goes to `tMaybe`, while "Error 500" goes to `plainFailure` unless the tables know it.
  return isKnownText(error) || /[\u4e00-\u9fff]/.test(error) ? tMaybe(error) : plainFailure(error)
}

const useStyles = themedStyles(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: space.lg, paddingVertical: space.md },
  texts: { flex: 1, minWidth: 0 },
  status: { flexDirection: 'row', alignItems: 'center', gap: space.sm },
  dot: { width: 7, height: 7, borderRadius: 4 },
}))

// Shows the paired computer and whether it is online. Pressing the card lets the user pair another computer.

import { useRouter } from 'expo-router'
import { View } from 'react-native'
import { useComputerName } from '@/features/connection/useComputerName'
import { useConnection } from '@/features/connection/useConnection'
import { isComputerUnavailable, useConnectionLine } from '@/features/connection/useConnectionLine'
import { tMaybe, useLanguage, useT } from '@/i18n'
import { joinAccessibilityLabel } from '@/i18n/joinAccessibilityLabel'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { SettingsCard } from '@/ui/settings/SettingsKit'
import { AppText } from '@/ui/text/AppText'
import { type Palette, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { SettingsDetailRow } from './SettingsDetailRow'

/**
 * Draws the paired computer as one pressable row with its name, a status dot and a status word.
 * Connection state, name and notice line come from three hooks. Pressing the row leaves the page
 * and opens pairing. A connection error is added below by `ConnectionError`, but only when
 * `isComputerUnavailable` doesn't hold for the current line.
 */
const REMOVED = { en: 'Removed', zh: '已移除' }

export function PairedComputerCard() {
  const t = useT()
  const { ink, inkSecondary } = useColors()
  const language = useLanguage()
  const router = useRouter()
  const { connected, removed, error, openPairing } = useConnection()
  // Kept in a variable because it is used twice, as the visible title and in the text for screen
  // readers. Both have to fall back to "Your computer" in the same way.
  const name = useComputerName() ?? t('Your computer')
  // If the computer is unavailable, a notice under the page header already gives the reason, so the error isn't shown
  // here.
  const line = useConnectionLine()
  // Holds the name of a palette colour, not the colour, because the row looks it up itself.
  // `removed` comes before `connected`: if both are true, the card says "Removed".
  const [dotColor, status]: [keyof Palette, string] = removed
    ? ['danger', REMOVED[language]]
    : connected
      ? ['success', t('Online')]
      : ['warning', t('Offline')]
  // The button's label is "Change computer", which screen readers read in place of the texts
  // inside. Name and status are therefore joined into a value. The same object goes to the button
  // and to the row within it.
  const accessibility = useAccessibilityValue(joinAccessibilityLabel(t, name, status))
  const changeComputer = () => {
    // Going back comes first, so that pairing doesn't open on top of this page. The check keeps
    // `back` from being called when there is no history.
    if (router.canGoBack()) router.back()
    openPairing()
  }
  return (
    <SettingsCard>
      <RowButton
        role="button"
        aria-label={t('Change computer')}
        {...accessibility.rowProps}
        onPress={changeComputer}
      >
        <SettingsDetailRow
          icon={<Icon name={connected ? 'computer' : 'computerOff'} color={connected ? ink : inkSecondary} />}
          title={name}
          dotColor={dotColor}
          detail={status}
          accessibilityValue={accessibility}
        >
          <AppText variant="secondary" tone="accent">
            {t('Change computer')}
          </AppText>
        </SettingsDetailRow>
      </RowButton>
      {error && !isComputerUnavailable(line) && <ConnectionError error={error} />}
    </SettingsCard>
  )
}

/**
 * Expects an error that is there; the card checks that before it renders this. The text takes the
 * remaining width and wraps beside the dot, since it has no line limit.
 */
function ConnectionError({ error }: { error: string }) {
  const styles = useStyles()
  return (
    <View testID="settings-connection-error" style={styles.error}>
      <View style={styles.dot} />
      <AppText variant="secondary" tone="inkSecondary" style={{ flex: 1 }}>
        {tMaybe(error)}
      </AppText>
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  error: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    paddingHorizontal: space.xl,
    paddingVertical: space.lg,
  },
  dot: { width: sizes.dot, height: sizes.dot, borderRadius: sizes.dot / 2, backgroundColor: colors.danger },
}))

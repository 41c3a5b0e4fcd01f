// Last step of the wizard. Shows that the Tarnbot is being created, then its greeting or an error.
import { ActivityIndicator, View } from 'react-native'
import { useT } from '@/i18n'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { AppText } from '@/ui/text/AppText'
import { panelBoxStyle, radii, space, themedStyles, useColors } from '@/ui/theme/theme'
import type { TarnbotCreationState } from './useTarnbotCreation'
import { WizardStepHeading } from './WizardStepHeading'

interface CreateTarnbotStepProps {
  creation: TarnbotCreationState
  name: string
  onStart: () => void
  onBack: () => void
}

/**
 * Chooses between three views by the creation state, with no state of its own: an id shows the
 * greeting, no id and no failure shows the spinner, and no id with a failure shows the error with
 * its two buttons.
 */
export function CreateTarnbotStep({ creation, name, onStart, onBack }: CreateTarnbotStepProps) {
  const t = useT()
  const styles = useStyles()
  const { muted } = useColors()
  const { tarnbotId, failure, busy, createTarnbot } = creation
  // The id is tested before the failure, so once there is a Tarnbot the greeting shows whatever
  // the other fields hold.
  if (tarnbotId) {
    return (
      <>
        <WizardStepHeading title={t('All set')} />
        <View style={styles.card}>
          <AppText tone="ink">
            {t('Hi, I’m {name}. Tell me what you’d like to get done, and I’ll take it from there.', { name })}
          </AppText>
        </View>
        <View style={styles.actions}>
          <View style={styles.wide}>
            <PrimaryButton label={t('Start chatting')} onPress={onStart} />
          </View>
        </View>
      </>
    )
  }
  // This tests `failure` and not `busy`, so a state in which nothing has been requested yet also
  // shows the spinner instead of an empty step.
  if (failure === null) {
    return (
      <>
        <WizardStepHeading title={t('Getting ready')} />
        <View style={styles.running}>
          <ActivityIndicator color={muted} />
          <AppText tone="inkSecondary">{t('Setting up its workspace…')}</AppText>
        </View>
      </>
    )
  }
  // Both buttons follow `busy`, so the user can neither send a second request nor go back to the
  // questions while one is still running.
  return (
    <>
      <WizardStepHeading title={t('Setup didn’t finish')} />
      <View style={styles.card} role="alert">
        <AppText tone="danger">{failure}</AppText>
      </View>
      <View style={styles.actions}>
        <View style={{ minWidth: 104 }}>
          <PrimaryButton quiet label={t('Back')} disabled={busy} onPress={onBack} />
        </View>
        <View style={styles.wide}>
          <PrimaryButton label={t('Try again')} disabled={busy} onPress={createTarnbot} />
        </View>
      </View>
    </>
  )
}

/**
 * `wide` takes the width that is left in a row of actions: all of it for a single button, or what
 * remains beside "Back".
 */
const useStyles = themedStyles(colors => ({
  card: { alignSelf: 'stretch', padding: space.xl, ...panelBoxStyle(colors, radii.cardGroup) },
  running: { flexDirection: 'row', alignItems: 'center', gap: space.lg },
  actions: { flexDirection: 'row', alignSelf: 'stretch', gap: space.lg },
  wide: { flex: 1 },
}))

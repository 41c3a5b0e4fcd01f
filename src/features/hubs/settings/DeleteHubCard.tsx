// Deletes a hub permanently. To confirm, the user types its name.
import { useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { FormField } from '@/ui/forms/FormField'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, space, themedStyles } from '@/ui/theme/theme'
import { isHubNameTyped, useDeleteHub } from '../useDeleteHub'
import type { HubAdvancedSettingsTabProps } from './HubAdvancedSettingsTab'

/**
 * The button stays disabled until the typed name is accepted. The deletion then goes through the
 * shared `run`, under the key `delete`.
 */
export function DeleteHubCard({
  data: { hubId: id, coordinatorThreadId, saidAt, name },
  actions: { running, run },
  onClose,
  onUpdated,
  onDeleted,
}: HubAdvancedSettingsTabProps) {
  const t = useT()
  const styles = useStyles()
  const deleteHub = useDeleteHub()
  const [typedName, setTypedName] = useState('')
  // Worked out anew in each render from the current `name`, so if the hub is renamed meanwhile,
  // the typed text is compared with the new name.
  const isConfirmed = isHubNameTyped(typedName, name)
  // Must be the same key that `remove` passes to `run`, or the button would never show that it is
  // busy.
  const isRunning = running.has('delete')
  const remove = () => {
    // Created before the request, since the page to compare with is the one where the user tapped.
    const ifStillHere = guardNavigation()
    return run('delete', t('Couldn’t delete project'), async () => {
      // `onUpdated` is handed over instead of being called here. If the deletion fails, the lines
      // below are skipped, so the card stays open with the typed name.
      await deleteHub({ id, name, coordinatorThreadId, saidAt }, onUpdated)
      haptics.success()
      // Both callbacks go through the guard, so a late response doesn't close a page that the user
      // has opened since.
      ifStillHere(() => {
        onClose()
        // Optional, and called after `onClose`, so the settings are told to close before the
        // caller reacts to the loss of the hub.
        onDeleted?.()
      })
    })
  }
  return (
    <View style={styles.card}>
      <View style={{ gap: 2 }}>
        <AppText variant="uiMedium" tone="danger">
          {t('Delete project')}
        </AppText>
        <AppText variant="secondary" tone="inkSecondary">
          {t('Type “{name}” to permanently delete this project.', { name })}
        </AppText>
      </View>
      <FormField
        label={t('Project name')}
        title=""
        value={typedName}
        onChangeText={setTypedName}
        placeholder={name}
      />
      <PillButton
        tall
        variant="destructive"
        label={t(isRunning ? 'Deleting…' : 'Delete permanently')}
        busy={isRunning}
        disabled={!isConfirmed}
        onPress={() => void remove()}
        style={!isConfirmed && { opacity: 0.45 }}
      />
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  card: {
    gap: space.lg,
    padding: space.xl,
    borderWidth: 1,
    borderColor: colors.danger,
    borderRadius: radii.cardGroup,
    backgroundColor: colors.panel,
    ...RADIUS_CURVE,
  },
}))

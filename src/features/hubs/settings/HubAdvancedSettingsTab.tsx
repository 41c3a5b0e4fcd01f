// Settings tab to pause, restart, archive or delete a hub.
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { useT } from '@/i18n'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RowButton } from '@/ui/choices/RowButton'
import { ask, type ConfirmationQuestion } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { SETTINGS_ROW_ICON_STYLE } from '@/ui/settings/SettingsKit'
import { space, useColors } from '@/ui/theme/theme'
import { DeleteHubCard } from './DeleteHubCard'
import { TitleAndHint, TWO_LINE_ROW_STYLE } from './TitleAndHint'
import type { ProjectSettingsData } from './toProjectSettingsData'
import type { HubSettingsActionRunner } from './useHubSettingsActionRunner'

/**
 * Shows rows that pause or resume, restart, and archive or unarchive a hub, with the card for
 * deleting it below. A press goes through `runControl`, which asks a question if the row has one,
 * sends the command inside `actions.run` and then waits for `onUpdated`. The timestamps in `data`
 * decide which row of a pair is shown, so the rows change when new data arrives and not at the
 * press. `actions.running` is shared by the rows: while anything runs, they are all disabled.
 */
export interface HubAdvancedSettingsTabProps {
  data: ProjectSettingsData
  actions: HubSettingsActionRunner
  onClose: () => void
  onUpdated: () => Promise<void>
  onDeleted?: () => void
}

/**
 * Each value is used twice: as the key of the running action, and as the last part of a command
 * name. `'pause'` is sent as `projectHubs.pause`, so renaming a value here also changes what is
 * sent to the computer.
 */
type ControlAction = 'pause' | 'resume' | 'restart' | 'archive' | 'unarchive'

export function HubAdvancedSettingsTab(props: HubAdvancedSettingsTabProps) {
  const { data, actions, onClose, onUpdated } = props
  const { hubId, pausedAt, archivedAt } = data
  const t = useT()
  const { command } = useConnection()
  // Without a question the action starts at once, as for pause and resume. With one, a declined
  // question returns before `actions.run`, so no row becomes busy and nothing is sent.
  const runControl = async (action: ControlAction, question?: ConfirmationQuestion) => {
    if (question && !(await ask(question))) return
    // Created before the command and the refresh are awaited, because the user may have gone
    // elsewhere by the time they finish. `onClose` is therefore handed to this guard below instead
    // of being called directly.
    const ifStillHere = guardNavigation()
    await actions.run(action, t('Action failed'), async () => {
      // The order matters: if the command rejects, the success haptics, the refresh and the
      // closing are all skipped, and the error passes to `actions.run`, which was given the title
      // for it.
      await command(`projectHubs.${action}`, { hubId })
      haptics.success()
      await onUpdated()
      // Pause, resume and restart leave the sheet open, so that the user sees the refreshed rows.
      if (action === 'archive' || action === 'unarchive') ifStillHere(onClose)
    })
  }
  // Passes one `action` both to the row, which looks it up in `running`, and to the press handler.
  // This way the spinner can't appear on a different row than the one whose command was sent.
  const renderRow = (
    action: ControlAction,
    labels: Omit<ControlRowProps, 'actions' | 'action' | 'onPress'>,
    question?: ConfirmationQuestion,
  ) => (
    <ControlRow
      {...labels}
      action={action}
      actions={actions}
      onPress={() => void runControl(action, question)}
    />
  )
  // An unset `pausedAt` offers Pause, a set one offers Resume; `archivedAt` chooses between the
  // archive rows in the same way. `DeleteHubCard` receives the whole `props`, which is how
  // `onDeleted` reaches it.
  return (
    <>
      <ChoiceCard inset={space.xl + SETTINGS_ROW_ICON_STYLE.width + space.lg}>
        {pausedAt
          ? renderRow('resume', {
              icon: 'sunrise',
              title: t('Resume coordinator'),
              hint: t('Allow automatic background work and runs again.'),
            })
          : renderRow('pause', {
              icon: 'pause',
              title: t('Pause coordinator'),
              hint: t('Stop automatic background runs without archiving the project.'),
            })}
        {renderRow(
          'restart',
          {
            icon: 'refresh',
            title: t('Restart coordinator'),
            hint: t('Start a fresh coordinator process while keeping all project files.'),
          },
          {
            title: t('Restart coordinator?'),
            message: t('This refreshes the coordinator runtime with its saved goal and instructions.'),
            confirm: t('Restart'),
          },
        )}
        {archivedAt
          ? renderRow(
              'unarchive',
              { icon: 'archive', title: t('Unarchive project') },
              {
                title: t('Unarchive project?'),
                message: t('Return this project to your active projects list.'),
                confirm: t('Unarchive'),
              },
            )
          : renderRow(
              'archive',
              { icon: 'archive', title: t('Archive project') },
              {
                title: t('Archive project?'),
                message: t('Move this project to Archived. You can restore it anytime.'),
                confirm: t('Archive'),
                destructive: true,
              },
            )}
      </ChoiceCard>
      <DeleteHubCard {...props} />
    </>
  )
}

interface ControlRowProps {
  action: ControlAction
  actions: HubSettingsActionRunner
  icon: IconName
  title: string
  hint?: string
  onPress: () => void
}

function ControlRow({ action, actions: { running }, icon, title, hint, onPress }: ControlRowProps) {
  const { ink, muted } = useColors()
  // Example: while `running` holds just `'restart'`, its size is 1 and every row is disabled. The
  // restart row shows a spinner at full opacity, and the others are dimmed because `isDisabled &&
  // !isRunning` holds for them.
  const isDisabled = running.size > 0
  const isRunning = running.has(action)
  // The `aria-label` of the row replaces the texts inside it for a screen reader, so the hint
  // needs a way of its own. The result is used in two places: `rowProps` on the button here, and
  // the rest in `TitleAndHint`, on the hint text.
  const accessibility = useAccessibilityValue(hint)
  return (
    <RowButton
      role="button"
      aria-label={title}
      {...accessibility.rowProps}
      aria-busy={isRunning}
      aria-disabled={isDisabled}
      disabled={isDisabled}
      onPress={onPress}
      style={[TWO_LINE_ROW_STYLE, isDisabled && !isRunning && styles.waiting]}
    >
      <View style={SETTINGS_ROW_ICON_STYLE}>
        {isRunning ? (
          <ActivityIndicator size="small" color={muted} />
        ) : (
          <Icon name={icon} size={18} color={ink} />
        )}
      </View>
      <TitleAndHint title={title} hint={hint} hintAccessibilityValue={accessibility} />
    </RowButton>
  )
}

const styles = StyleSheet.create({ waiting: { opacity: 0.5 } })

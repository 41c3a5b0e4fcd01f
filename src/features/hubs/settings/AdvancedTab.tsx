// Lets a hub rest, begin afresh, be put away, or go for good.
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { useT } from '@/i18n'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RowButton } from '@/ui/choices/RowButton'
import { ask, type Question } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { fromHere } from '@/ui/navigation/fromHere'
import { ROW_ICON } from '@/ui/settings/SettingsKit'
import { useSpokenValue } from '@/ui/spokenValue'
import { space, useColors } from '@/ui/theme/theme'
import { DeleteCard } from './DeleteCard'
import { RowWords, TWO_LINE_ROW } from './RowWords'
import type { ProjectSettingsData } from './settingsData'
import type { HubActions } from './useHubActions'

export interface AdvancedTabProps {
  data: ProjectSettingsData
  actions: HubActions
  onClose: () => void
  /**
   * Awaited after a successful command and before the tab may close, so the caller can load the
   * new state first.
   */
  onUpdated: () => Promise<void>
  onDeleted?: () => void
}

/**
 * Each value completes the name of a command, as in `projectHubs.pause`, and also identifies the
 * running action. Renaming one changes the request that is sent.
 */
type Control = 'pause' | 'resume' | 'restart' | 'archive' | 'unarchive'

export function AdvancedTab(props: AdvancedTabProps) {
  const { data, actions, onClose, onUpdated } = props
  const { hubId, pausedAt, archivedAt } = data
  const t = useT()
  const { command } = useConnection()
  // Runs one action from question to closing. A declined question ends it before anything is sent.
  // If the command fails, the rest of the callback is skipped: no haptic feedback, no update and
  // no closing.
  const control = async (action: Control, question?: Question) => {
    if (question && !(await ask(question))) return
    // Taken after the dialog but before the request, so it belongs to the page as it was when the
    // user confirmed, not to wherever the user is when the response arrives.
    const goOn = fromHere()
    await actions.run(action, t('Action failed'), async () => {
      await command(`projectHubs.${action}`, { hubId })
      haptics.success()
      await onUpdated()
      // Archiving and unarchiving close the settings. After the other three actions the tab stays
      // open, and its rows follow the updated `data`.
      if (action === 'archive' || action === 'unarchive') goOn(onClose)
    })
  }
  // Joins what the rows have in common. Without a `question` a tap acts at once, as for pausing
  // and resuming; restarting, archiving and unarchiving pass one.
  const row = (
    action: Control,
    words: Omit<ControlRowProps, 'actions' | 'action' | 'onPress'>,
    question?: Question,
  ) => (
    <ControlRow {...words} action={action} actions={actions} onPress={() => void control(action, question)} />
  )
  // `pausedAt` and `archivedAt` each choose one of two opposite rows, so three rows are shown in
  // any state. A hub that is paused but not archived offers resume, restart and archive.
  return (
    <>
      <ChoiceCard inset={space.xl + ROW_ICON.width + space.lg}>
        {pausedAt
          ? row('resume', {
              icon: 'sunrise',
              title: t('Resume coordinator'),
              hint: t('Allow automatic background work and runs again.'),
            })
          : row('pause', {
              icon: 'pause',
              title: t('Pause coordinator'),
              hint: t('Stop automatic background runs without archiving the project.'),
            })}
        {row(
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
          ? row(
              'unarchive',
              { icon: 'archive', title: t('Unarchive project') },
              {
                title: t('Unarchive project?'),
                message: t('Return this project to your active projects list.'),
                confirm: t('Unarchive'),
              },
            )
          : row(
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
      <DeleteCard {...props} />
    </>
  )
}

interface ControlRowProps {
  action: Control
  actions: HubActions
  icon: IconName
  title: string
  /**
   * Absent for archiving and unarchiving, whose rows consist of a title alone.
   */
  hint?: string
  onPress: () => void
}

function ControlRow({ action, actions: { running }, icon, title, hint, onPress }: ControlRowProps) {
  const { ink, muted } = useColors()
  // One running action disables all the rows, because `running` is shared. This keeps a second
  // action from being started here before the first has ended.
  const isWaiting = running.size > 0
  // Tells the row that was tapped from those that merely wait. While `restart` runs, its row shows
  // the spinner at full opacity, and the other two are disabled at half opacity.
  const isRunning = running.has(action)
  // Both halves are needed: `spoken.row` goes to the button, and the whole value goes to
  // `RowWords`, which shows the hint.
  const spoken = useSpokenValue(hint)
  return (
    <RowButton
      role="button"
      aria-label={title}
      {...spoken.row}
      aria-busy={isRunning}
      aria-disabled={isWaiting}
      disabled={isWaiting}
      onPress={onPress}
      style={[TWO_LINE_ROW, isWaiting && !isRunning && styles.waiting]}
    >
      <View style={ROW_ICON}>
        {isRunning ? (
          <ActivityIndicator size="small" color={muted} />
        ) : (
          <Icon name={icon} size={18} color={ink} />
        )}
      </View>
      <RowWords title={title} hint={hint} spoken={spoken} />
    </RowButton>
  )
}

/**
 * Applied to the waiting rows, not to the one that is running.
 */
const styles = StyleSheet.create({ waiting: { opacity: 0.5 } })

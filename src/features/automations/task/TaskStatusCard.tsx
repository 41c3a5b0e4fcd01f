// Top of a task's page: its schedule, its status, and the actions that are possible now.
import type { AutomationRun, AutomationTask } from '@tarn/shared/automations/task'
import { useEffect, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { stopButtonLabel, usePendingStopRequestState } from '@/features/stopping/pendingStopStatus'
import { useT } from '@/i18n'
import { markInvisibleCharacters } from '@/i18n/invisibleCharacters'
import { stopRequestKey } from '@/tarn/adapter/pendingStops'
import { canPause, taskState } from '@/tarn/live/automationTasks'
import type { AutomationUsage, TaskTarget } from '@/tarn/methods/automationMethods'
import { scheduleWords } from '@/tarn/words/formatScheduledTasks'
import { MIN_USER_REACTION_MS } from '@/ui/consent/accidentalTapFilter'
import { useCanAnswer } from '@/ui/consent/useCanAnswer'
import { PillButton } from '@/ui/forms/PillButton'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { AppText } from '@/ui/text/AppText'
import { ExpandableText } from '@/ui/text/ExpandableText'
import { panelBoxStyle, radii, space, themedStyles } from '@/ui/theme/theme'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { taskStatusText, weeklyTaskUsageText } from './taskTexts'

/**
 * Shows one of three sets of actions: accept or dismiss a suggested task, stop the active run, or
 * start a run. A suggestion takes precedence over an active run, and the card itself changes
 * nothing: each tap goes to the parent through a callback. Since the buttons replace each other in
 * the same place, two delays guard against taps meant for what was there before: one after the
 * action changes, and one after the content of a suggestion changes.
 */
export interface TaskStatusCardProps {
  task: AutomationTask
  /**
   * While this is undefined, the target doesn't count as archived, so the actions are shown.
   */
  target: TaskTarget | undefined
  /** The newest run that is still in progress. */
  activeRun: AutomationRun | undefined
  /**
   * Null leaves out the line about usage.
   */
  usage: AutomationUsage | null
  /**
   * Disables "Run now", "Dismiss" and "Add". Stopping a run and the switch stay available.
   */
  busy: boolean
  onSwitch: (on: boolean) => void
  onRun: () => void
  onStop: (run: AutomationRun) => void
  /**
   * Called with true for "Add" and with false for "Dismiss".
   */
  onDecide: (accept: boolean) => void
}

export function TaskStatusCard({
  task,
  target,
  activeRun,
  usage,
  busy,
  onSwitch,
  onRun,
  onStop,
  onDecide,
}: TaskStatusCardProps) {
  // Without an active run there is no key. The hook is still called, to keep the order of hooks
  // the same.
  const stopState = usePendingStopRequestState(activeRun && stopRequestKey('run', activeRun.id))
  const t = useT()
  const styles = useStyles()
  const now = useComputerTime()
  const isSuggested = taskState(task) === 'suggested'
  // Uses the same precedence as the buttons below, so that the name changes exactly when other
  // buttons appear. If the two got out of step, a new button could be tapped without the delay.
  const hasJustChanged = useHasJustChanged(isSuggested ? 'decide' : activeRun ? 'stop' : 'run')
  const failureCount = task.consecutiveFailureCount ?? 0
  // An archived Tarnbot can't run tasks.
  const hasActions = isSuggested || activeRun !== undefined || target?.inactiveReason !== 'archived'
  return (
    <View style={styles.card}>
      <View style={styles.head}>
        <View style={styles.texts}>
          <AppText variant="hero" tone="ink">
            {scheduleWords(task.schedule)}
          </AppText>
          <AppText tone="inkSecondary">{taskStatusText(task, now, target)}</AppText>
        </View>
        {canPause(task) && !isSuggested && (
          <TarnSwitch accessibilityLabel={t('On')} value={task.enabled} onValueChange={onSwitch} />
        )}
      </View>
      {failureCount > 0 && (
        <AppText variant="secondary" tone="deletions">
          {t('{count} consecutive failures', { count: failureCount })}
        </AppText>
      )}
      {isSuggested && (
        <View style={{ marginTop: space.md }}>
          <ExpandableText text={markInvisibleCharacters(task.prompt.trim())} lines={COLLAPSED_PROMPT_LINES} />
        </View>
      )}
      {usage && !isSuggested && (
        <AppText variant="secondary" tone="inkSecondary">
          {weeklyTaskUsageText(usage)}
        </AppText>
      )}
      {hasActions && (
        <View style={styles.actions}>
          {isSuggested ? (
            <ProposalButtons task={task} busy={busy} onDecide={onDecide} />
          ) : activeRun ? (
            <PillButton
              tall
              icon="close"
              label={stopState ? stopButtonLabel(stopState) : t('Stop this run')}
              onPress={() => onStop(activeRun)}
              style={styles.action}
            />
          ) : (
            <PillButton
              tall
              variant="strong"
              icon="automation"
              label={t('Run now')}
              disabled={busy || hasJustChanged}
              onPress={onRun}
              style={styles.action}
            />
          )}
        </View>
      )}
    </View>
  )
}

/**
 * Returns true for a moment after the button has changed, so that a tap meant for "Stop this run" or "Dismiss" doesn't
 * start a run.
 */
function useHasJustChanged(action: string): boolean {
  // Starts out equal to the current action, so the button isn't held back when the card first
  // appears.
  const [settledAction, setSettledAction] = useState(action)
  useEffect(() => {
    const timer = setTimeout(() => setSettledAction(action), MIN_USER_REACTION_MS)
    // Cancels the timer if the action changes again or the card goes away, so that an outdated
    // action never becomes the settled one.
    return () => clearTimeout(timer)
  }, [action])
  // Compared during rendering, so the button is already disabled in the first render after a
  // change, before the effect has run. When "stop" becomes "run", the settled action is still
  // "stop" and this is true until the timer fires.
  return settledAction !== action
}

/**
 * Limits how much of a suggested prompt shows at first, so that a long one doesn't push the
 * buttons far down. The rest can be expanded.
 */
const COLLAPSED_PROMPT_LINES = 8

/**
 * Buttons for a task that an agent has suggested. They are disabled until the user has had a moment to read the current
 * version, because the agent may still be changing it.
 */
function ProposalButtons({ task, busy, onDecide }: Pick<TaskStatusCardProps, 'task' | 'busy' | 'onDecide'>) {
  const t = useT()
  const styles = useStyles()
  // What the user agrees to by tapping "Add". A field that should make the user look again when it
  // changes has to be added here and to the key below.
  const { name, prompt, schedule, projectId } = task
  // A string compares by content, so a new `task` object with the same four values gives the same
  // key, while a changed prompt gives a new one.
  const canAnswer = useCanAnswer(JSON.stringify([name, prompt, schedule, projectId]))
  const isLocked = busy || !canAnswer
  return (
    <>
      <PillButton
        tall
        label={t('Dismiss')}
        disabled={isLocked}
        onPress={() => onDecide(false)}
        style={styles.action}
      />
      <PillButton
        tall
        variant="strong"
        label={t('Add')}
        disabled={isLocked}
        onPress={() => onDecide(true)}
        style={styles.action}
      />
    </>
  )
}

/**
 * Both the text column and each button take the free width with `flex: 1`, so "Dismiss" and "Add"
 * are equally wide and a single button fills the row.
 */
const useStyles = themedStyles(colors => ({
  card: {
    gap: space.xs,
    padding: space.xl,
    ...panelBoxStyle(colors, radii.cardGroup),
    borderWidth: StyleSheet.hairlineWidth,
  },
  head: { flexDirection: 'row', alignItems: 'center', gap: space.lg },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  actions: { flexDirection: 'row', gap: space.lg, marginTop: space.lg },
  action: { flex: 1 },
}))

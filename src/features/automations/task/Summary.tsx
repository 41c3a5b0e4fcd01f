// The head of a task's page: when it runs, how it stands, and what can be done with it right now.
import type { AutomationRun, AutomationTask } from '@tarn/shared/automations/task'
import { useEffect, useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { stoppingText, usePressedStop } from '@/features/stopping/pressedStops'
import { useT } from '@/i18n'
import { visibleText } from '@/i18n/visibleText'
import { stopKey } from '@/tarn/adapter/stops'
import { canPause, taskState } from '@/tarn/live/tasks'
import type { AutomationUsage, TaskTarget } from '@/tarn/methods/automations'
import { scheduleWords } from '@/tarn/words/tasks'
import { QUICK_MS } from '@/ui/consent/touches'
import { useStoodStill } from '@/ui/consent/useStoodStill'
import { PillButton } from '@/ui/forms/PillButton'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { AppText } from '@/ui/text/AppText'
import { FoldedText } from '@/ui/text/FoldedText'
import { panel, radii, space, themedStyles } from '@/ui/theme/theme'
import { useMinute } from '@/ui/time/useMinute'
import { statusWords, usageWords } from './taskWords'

/**
 * Shows a task's schedule and status and offers the one action that fits its state: decide on a
 * suggestion, stop the active run, or start a run. A suggestion takes precedence over an active
 * run, and an active run over starting a new one. The component sends nothing itself but calls
 * back to the page. Since the buttons replace each other in the same place, two delays protect
 * against taps meant for what was there a moment ago: one after the action changes, the other
 * after a suggestion's content changes.
 */
export interface SummaryProps {
  task: AutomationTask
  target: TaskTarget | undefined
  /** The newest that is still under way. */
  active: AutomationRun | undefined
  usage: AutomationUsage | null
  busy: boolean
  onSwitch: (on: boolean) => void
  onRun: () => void
  onStop: (run: AutomationRun) => void
  onDecide: (accept: boolean) => void
}

/**
 * The stop button ignores busy, so that a run can be stopped while another action is still under
 * way.
 */
export function Summary({
  task,
  target,
  active,
  usage,
  busy,
  onSwitch,
  onRun,
  onStop,
  onDecide,
}: SummaryProps) {
  // Without an active run there is no key to look up. Once a stop has been pressed, the button's
  // label tells how it is going.
  const pressed = usePressedStop(active && stopKey('run', active.id))
  const t = useT()
  const styles = useStyles()
  // Gives the status text a current time, as it may depend on how long it is until the next run.
  const now = useMinute()
  const isSuggested = taskState(task) === 'suggested'
  // These names follow the same precedence as the buttons below. If the two ever differ, the delay
  // would start at the wrong moment.
  const hasJustCome = useHasJustCome(isSuggested ? 'decide' : active ? 'stop' : 'run')
  // A task without a count is treated as having no failures, which hides the line.
  const failures = task.consecutiveFailureCount ?? 0
  // An archived Tarnbot runs nothing.
  const hasActions = isSuggested || active !== undefined || target?.rests !== 'archived'
  return (
    <View style={styles.card}>
      <View style={styles.head}>
        <View style={styles.texts}>
          <AppText variant="hero" tone="ink">
            {scheduleWords(task.schedule)}
          </AppText>
          <AppText tone="inkSecondary">{statusWords(task, now, target)}</AppText>
        </View>
        {canPause(task) && !isSuggested && (
          <TarnSwitch accessibilityLabel={t('On')} value={task.enabled} onValueChange={onSwitch} />
        )}
      </View>
      {failures > 0 && (
        <AppText variant="secondary" tone="deletions">
          {t('{count} consecutive failures', { count: failures })}
        </AppText>
      )}
      {isSuggested && (
        <View style={{ marginTop: space.md }}>
          <FoldedText text={visibleText(task.prompt.trim())} lines={SUGGESTED_LINES} />
        </View>
      )}
      {usage && !isSuggested && (
        <AppText variant="secondary" tone="inkSecondary">
          {usageWords(usage)}
        </AppText>
      )}
      {hasActions && (
        <View style={styles.actions}>
          {isSuggested ? (
            <Decisions task={task} busy={busy} onDecide={onDecide} />
          ) : active ? (
            <PillButton
              tall
              icon="close"
              label={pressed ? stoppingText(pressed) : t('Stop this run')}
              onPress={() => onStop(active)}
              style={styles.action}
            />
          ) : (
            <PillButton
              tall
              look="strong"
              icon="automation"
              label={t('Run now')}
              disabled={busy || hasJustCome}
              onPress={onRun}
              style={styles.action}
            />
          )}
        </View>
      )}
    </View>
  )
}

/** A finger that was on its way to "Stop this run" or "Dismiss" must not begin a run. */
function useHasJustCome(action: string): boolean {
  // Starts with the current action, so a button that is there from the beginning can be pressed at
  // once.
  const [seen, setSeen] = useState(action)
  // Catches up with the action after the delay. If the action changes again before that, the old
  // timer is cancelled and a new one starts.
  useEffect(() => {
    const timer = setTimeout(() => setSeen(action), QUICK_MS)
    return () => clearTimeout(timer)
  }, [action])
  // Compared while rendering, so the lock already holds in the first render with the new action.
  // When a run ends, "stop" becomes "run": seen is still "stop", and "Run now" stays disabled
  // until the timer fires.
  return seen !== action
}

/**
 * Lines of a suggested prompt given to the folded text, so that a long one does not push the
 * buttons far down.
 */
const SUGGESTED_LINES = 8

/** An agent suggested it, and may still be changing it: "Add" lets it run by itself from then on. */
function Decisions({ task, busy, onDecide }: Pick<SummaryProps, 'task' | 'busy' | 'onDecide'>) {
  const t = useT()
  const styles = useStyles()
  const { name, prompt, schedule, projectId } = task
  // Turned into a string so that it is compared by content: a new task object with the same four
  // values does not count as a change. A new prompt or schedule does, and locks both buttons
  // again.
  const isStill = useStoodStill(JSON.stringify([name, prompt, schedule, projectId]))
  const isLocked = busy || !isStill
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
        look="strong"
        label={t('Add')}
        disabled={isLocked}
        onPress={() => onDecide(true)}
        style={styles.action}
      />
    </>
  )
}

/**
 * The shared flex value gives "Dismiss" and "Add" equal widths, and lets a single button fill the
 * whole row.
 */
const useStyles = themedStyles(colors => ({
  card: {
    gap: space.xs,
    padding: space.xl,
    ...panel(colors, radii.cardGroup),
    borderWidth: StyleSheet.hairlineWidth,
  },
  head: { flexDirection: 'row', alignItems: 'center', gap: space.lg },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  actions: { flexDirection: 'row', gap: space.lg, marginTop: space.lg },
  action: { flex: 1 },
}))

// Row of a scheduled task, with its schedule, its last run and a switch.

import type { AutomationRun, AutomationTask } from '@tarn/shared/automations/task'
import { memo } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { canPause } from '@/tarn/live/automationTasks'
import { runStatusLabel, runTone, runWhen } from '@/tarn/words/formatScheduledTasks'
import { combineAccessibilityValues, useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { RunDot } from '../RunRow'

/**
 * Draws one task as a wide button with the task's name, its schedule text and its last run, next
 * to either a switch or a chevron. The row keeps no state of its own: everything shown comes from
 * the props, and a press or a flick of the switch goes back to the list through the two callbacks
 * together with the task. The three texts that describe the task are also prepared as
 * accessibility values, which are combined on the button, because its label is just the name.
 */
interface TaskRowProps {
  task: AutomationTask
  /**
   * The schedule, and the next run or the task's status. The list passes a new text every minute, because the time
   * until the next run changes.
   */
  detail: string
  latestRun: AutomationRun | undefined
  hasUnreadRun: boolean
  /** Name of the project or Tarnbot. Absent if the list shows only the tasks of one Tarnbot. */
  targetName?: string
  onOpen: (task: AutomationTask) => void
  onSwitch: (task: AutomationTask, on: boolean) => void
}

/**
 * memo compares the props shallowly, so a row renders again when its task, texts or callbacks
 * change. The callbacks take the task as an argument so that a list can hand the same two
 * functions to its rows; a new closure per row and render would defeat the memo.
 */
export const TaskRow = memo(function TaskRow(props: TaskRowProps) {
  const { task, detail, latestRun, hasUnreadRun, targetName, onOpen, onSwitch } = props
  const t = useT()
  const styles = useStyles()
  const { inkHint } = useColors()
  // Status and time of the latest run, joined by a middle dot. Without a run there is nothing to
  // format, so a fixed sentence takes its place, and the dot beside it gets no tone.
  const lastRunText = latestRun
    ? `${runStatusLabel(latestRun.status)} · ${runWhen(latestRun)}`
    : t('Has not run yet')
  // The target goes last, as in "status · time · target". A missing or empty name also drops its
  // separator.
  const lastRunAndTarget = targetName ? `${lastRunText} · ${targetName}` : lastRunText
  // Undefined without an unread run, in step with the accent dot, which is drawn under the same
  // condition.
  const newResultAccessibility = useAccessibilityValue(hasUnreadRun ? t('New result') : undefined)
  const detailAccessibility = useAccessibilityValue(detail)
  const runAccessibility = useAccessibilityValue(lastRunAndTarget)
  // A pending proposal has not been accepted yet, so it gets no switch even if the task could be
  // paused. Such a row shows the chevron instead. The switch sits beside the button and not inside
  // it, so that using it does not also open the task.
  const hasSwitch = canPause(task) && task.proposalState !== 'pending'
  return (
    <View testID="task-row" style={styles.row}>
      <RowButton
        role="button"
        aria-label={task.name}
        {...combineAccessibilityValues(t, newResultAccessibility, detailAccessibility, runAccessibility)}
        onPress={() => onOpen(task)}
        style={styles.open}
      >
        <View style={styles.texts}>
          <View style={styles.title}>
            <AppText variant="uiMedium" tone="ink" numberOfLines={1} style={styles.name}>
              {task.name}
            </AppText>
            {hasUnreadRun && (
              <View
                {...newResultAccessibility.valueProps}
                role="img"
                aria-label={t('New result')}
                style={styles.news}
              />
            )}
          </View>
          <AppText
            {...detailAccessibility.valueProps}
            variant="secondary"
            tone="inkSecondary"
            numberOfLines={1}
          >
            {detail}
          </AppText>
          <View style={styles.run}>
            <RunDot size={7} {...(latestRun && { tone: runTone(latestRun) })} />
            <AppText
              {...runAccessibility.valueProps}
              variant="caption"
              tone="inkSecondary"
              numberOfLines={1}
              style={[tabularNums, styles.name]}
            >
              {lastRunAndTarget}
            </AppText>
          </View>
        </View>
        {!hasSwitch && <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />}
      </RowButton>
      {hasSwitch && (
        <View style={styles.switch}>
          <TarnSwitch
            accessibilityLabel={t('{name}, on', { name: task.name })}
            value={task.enabled}
            onValueChange={on => onSwitch(task, on)}
          />
        </View>
      )}
    </View>
  )
})

/**
 * The zero minimum width and the shrinking name let a long text be cut off on its one line instead
 * of pushing the unread dot or the switch out of the row.
 */
const useStyles = themedStyles(colors => ({
  row: { flexDirection: 'row', alignItems: 'stretch' },
  open: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    paddingHorizontal: space.xl,
    paddingVertical: space.lg,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  title: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  name: { flexShrink: 1 },
  news: { width: sizes.dot, height: sizes.dot, borderRadius: radii.pill, backgroundColor: colors.accent },
  run: { flexDirection: 'row', alignItems: 'center', gap: space.sm, marginTop: 2 },
  switch: { justifyContent: 'center', paddingRight: space.xl },
}))

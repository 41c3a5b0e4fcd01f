// Row of one run of a scheduled task, and the colored dot that shows its status.
import type { AutomationRun } from '@tarn/shared/automations/task'
import { memo } from 'react'
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import { isRunUnread } from '@/tarn/live/automationTasks'
import {
  type RunStatusTone,
  runStatusLabel,
  runSummary,
  runTone,
  runWhen,
} from '@/tarn/words/formatScheduledTasks'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon } from '@/ui/icons/Icon'
import { longPressProps } from '@/ui/menus/longPressProps'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import {
  centeredSquareStyle,
  type Palette,
  radii,
  sizes,
  space,
  tabularNums,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'

/**
 * Draws one run as a row with two buttons side by side: the wide one opens the run, and the small
 * one does the same as a long press. The texts and the tone are derived from the run on each
 * render, so the row keeps no state of its own. The tone leads through this table to a palette
 * key, and from there to a color of the current theme. The `Record` type makes the compiler demand
 * an entry for each tone.
 */
const COLOR_BY_TONE: Readonly<Record<RunStatusTone, keyof Palette>> = {
  good: 'additions',
  bad: 'deletions',
  caution: 'caution',
  busy: 'accent',
  muted: 'faint',
}

/**
 * Shows the status of a run. Without a tone, the dot is faint: the task hasn't run yet. A second dot with the tone
 * "busy" marks an unread run.
 */
export function RunDot({ tone = 'muted', size = 9 }: { tone?: RunStatusTone; size?: number }) {
  const colors = useColors()
  return (
    <View
      style={{
        width: size,
        height: size,
        borderRadius: radii.pill,
        backgroundColor: colors[COLOR_BY_TONE[tone]],
      }}
    />
  )
}

export interface RunRowProps {
  run: AutomationRun
  /**
   * Receives the run, so a list can pass the same function to all its rows instead of creating one
   * per row.
   */
  onPress: (run: AutomationRun) => void
  /** Also called by the "Hide" button in the row. */
  onLongPress: (run: AutomationRun) => void
}

/**
 * Memoized: when its parent renders, the row renders again only if `run` or one of the callbacks
 * is a different object. A parent that creates new callbacks on each render loses this benefit.
 */
export const RunRow = memo(function RunRow({ run, onPress, onLongPress }: RunRowProps) {
  const t = useT()
  const styles = useStyles()
  const { inkHint, muted } = useColors()
  // Shown twice, by the heavier status text and by the second dot, so that it doesn't depend on
  // color alone.
  const isUnread = isRunUnread(run)
  const status = runStatusLabel(run.status)
  const summary = runSummary(run)
  const when = runWhen(run)
  // A summary that equals the status label adds nothing. It is then left out here and in the row
  // below, so the same words aren't shown or announced twice.
  const accessibility = useAccessibilityValue(summary === status ? undefined : summary)
  return (
    <View style={styles.row}>
      <RowButton
        role="button"
        aria-label={`${status} · ${when}`}
        {...accessibility.rowProps}
        onPress={() => onPress(run)}
        {...longPressProps(() => onLongPress(run))}
        style={styles.open}
      >
        <View style={styles.dot}>
          <RunDot tone={runTone(run)} />
        </View>
        <View style={styles.texts}>
          <View style={styles.line}>
            <AppText variant={isUnread ? 'uiMedium' : 'ui'} tone="ink" numberOfLines={1}>
              {status}
            </AppText>
            <AppText
              variant="caption"
              tone="inkSecondary"
              numberOfLines={1}
              style={[tabularNums, styles.when]}
            >
              {run.trigger.type === 'manual' ? `${when} · ${t('by hand')}` : when}
            </AppText>
          </View>
          {summary !== status && (
            <AppText {...accessibility.valueProps} variant="secondary" tone="inkSecondary" numberOfLines={3}>
              {summary}
            </AppText>
          )}
        </View>
        {isUnread && <RunDot tone="busy" />}
      </RowButton>
      <Pressable
        role="button"
        aria-label={t('Hide')}
        hitSlop={space.md}
        onPress={() => onLongPress(run)}
        style={({ pressed }) => [styles.hide, pressed && PRESSED_STYLE]}
      >
        <Icon name="more" size={sizes.iconSm} color={muted} />
      </Pressable>
      <View style={styles.chevron}>
        {run.threadId ? <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} /> : null}
      </View>
    </View>
  )
})

/**
 * `minWidth: 0` lets the button and its texts shrink below the width of their content, so a long
 * text is cut off instead of pushing the "Hide" button out of the row. The chevron's box keeps its
 * width when it is empty, so the buttons line up between runs with and without a thread.
 */
const useStyles = themedStyles(() => ({
  row: { flexDirection: 'row', alignItems: 'center', paddingRight: space.lg },
  open: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: sizes.row,
    paddingLeft: space.xl,
    paddingRight: space.md,
    paddingVertical: 10,
  },
  // Aligned with the first line of text, however many lines there are.
  dot: { width: 14, alignSelf: 'flex-start', marginTop: 6 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  line: { flexDirection: 'row', alignItems: 'baseline', gap: space.md },
  when: { flexShrink: 1 },
  hide: centeredSquareStyle(32),
  chevron: { width: sizes.iconSm },
}))

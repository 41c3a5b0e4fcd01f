// Offers to import the scheduled tasks that agents' command-line tools have on the computer.
import { StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import type { ExternalCliTask } from '@/tarn/methods/automationMethods'
import { externalCliSourceLabel } from '@/tarn/words/formatScheduledTasks'
import { combineAccessibilityValues, useAccessibilityValue } from '@/ui/accessibilityValue'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RowButton } from '@/ui/choices/RowButton'
import { useCanAnswer } from '@/ui/consent/useCanAnswer'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { AppText } from '@/ui/text/AppText'
import { panelBoxStyle, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import type { ImportableTasksState } from './useImportableTasks'

/**
 * Renders both steps of an import: a banner that says how many tasks were found, and a sheet that
 * lists them and imports one or all. The sheet receives the found tasks, the progress flag and the
 * import function as one state object from its parent and passes it on to the header button and
 * the list, so both work on the same data. The banner only gets a count and a callback; opening
 * and closing the sheet is up to the parent. Imports go through the same function, which takes an
 * array even for a single task.
 */
export function ImportTasksBanner({ count, onPress }: { count: number; onPress: () => void }) {
  const t = useT()
  const styles = useStyles()
  const { ink } = useColors()
  const foundText = t('Found {count} external CLI scheduled tasks', { count })
  // The row's `aria-label` names only the action, so the count is passed on as a separate value.
  // `rowProps` belong on the button and `valueProps` on the text that shows the value.
  const accessibility = useAccessibilityValue(foundText)
  return (
    <View style={styles.banner}>
      <RowButton
        role="button"
        aria-label={t('Import from CLI')}
        {...accessibility.rowProps}
        onPress={() => {
          haptics.selection()
          onPress()
        }}
        style={styles.offer}
      >
        <Icon name="terminal" size={sizes.icon} color={ink} />
        <View style={styles.texts}>
          <AppText {...accessibility.valueProps} variant="uiMedium" tone="ink">
            {foundText}
          </AppText>
          <AppText variant="secondary" tone="inkSecondary">
            {t('Import tasks from Claude, Codex, OpenCode, or Gemini into Tarn.')}
          </AppText>
          <AppText variant="secondary" tone="accent" style={styles.way}>
            {t('Import from CLI')}
          </AppText>
        </View>
      </RowButton>
    </View>
  )
}

interface ImportTasksSheetProps {
  open: boolean
  onClose: () => void
  importableTasks: ImportableTasksState
}

/**
 * The sheet can also open with nothing found, for example from the screen's menu. It then shows
 * only the "none found" text, without the header button and the list. As both depend on the length
 * of `foundTasks`, they appear as soon as a later render brings tasks.
 */
export function ImportTasksSheet({ open, onClose, importableTasks }: ImportTasksSheetProps) {
  const t = useT()
  const { foundTasks } = importableTasks
  return (
    <ScrollableSheet
      open={open}
      onClose={onClose}
      title={t('Import from CLI')}
      maxHeight="78%"
      headerRight={foundTasks.length > 0 && <ImportAllButton {...importableTasks} />}
    >
      <AppText variant="secondary" tone="inkSecondary">
        {foundTasks.length > 0
          ? t('Import tasks from Claude, Codex, OpenCode, or Gemini into Tarn.')
          : t('No external CLI tasks found.')}
      </AppText>
      {foundTasks.length > 0 && <ExternalTaskList {...importableTasks} />}
    </ScrollableSheet>
  )
}

/**
 * Imported tasks run by themselves. The buttons are therefore disabled until the user has had a moment to read the
 * list.
 */
const useCanImport = (foundTasks: readonly ExternalCliTask[]) => useCanAnswer(JSON.stringify(foundTasks))

/**
 * Imports the whole list as it was last rendered. `isImporting` is shared with the rows, so the
 * button also looks busy while a single task is being imported.
 */
function ImportAllButton({ foundTasks, isImporting, importTasks }: ImportableTasksState) {
  const t = useT()
  // The key is the serialized list, not the array itself. A new array with the same content gives
  // the same key, while an added, removed or changed task gives a different one.
  const canImport = useCanImport(foundTasks)
  return (
    <PillButton
      label={t('Import all')}
      busy={isImporting}
      disabled={!canImport}
      onPress={() => void importTasks(foundTasks)}
    />
  )
}

/**
 * Each row imports an array that contains just its own task. `externalId` is the React key and
 * must therefore be unique within the list.
 */
function ExternalTaskList({ foundTasks, isImporting, importTasks }: ImportableTasksState) {
  // This is the same key as for the "Import all" button, because both get the same `foundTasks`.
  // An import in progress also disables every row, so no second one can be started from the list
  // meanwhile.
  const canImport = useCanImport(foundTasks)
  return (
    <ChoiceCard>
      {foundTasks.map(task => (
        <ExternalTaskRow
          key={task.externalId}
          task={task}
          disabled={isImporting || !canImport}
          onPress={() => void importTasks([task])}
        />
      ))}
    </ChoiceCard>
  )
}

/**
 * `disabled` doesn't tell the reason: either an import is running or the user hasn't had the list
 * in view long enough.
 */
interface ExternalTaskRowProps {
  task: ExternalCliTask
  disabled: boolean
  onPress: () => void
}

/**
 * The whole row is the button, and the plus icon is only a hint. Because `aria-label` contains
 * just the name, the tool and the schedule are passed on as accessibility values.
 */
function ExternalTaskRow({ task, disabled, onPress }: ExternalTaskRowProps) {
  const t = useT()
  const styles = useStyles()
  const { accent } = useColors()
  const { name, source, scheduleHint, sourcePath } = task
  // A source without a label leads to an empty text instead of null or undefined.
  const tool = externalCliSourceLabel(source) ?? ''
  // `||` also skips an empty hint: with `scheduleHint` set to "Daily" the row shows "Daily", and
  // with an empty string it shows `sourcePath`.
  const detail = scheduleHint || sourcePath
  const toolAccessibility = useAccessibilityValue(tool)
  const detailAccessibility = useAccessibilityValue(detail)
  return (
    <RowButton
      role="button"
      aria-label={name}
      {...combineAccessibilityValues(t, toolAccessibility, detailAccessibility)}
      disabled={disabled}
      onPress={onPress}
      style={[styles.found, disabled && styles.disabled]}
    >
      <View style={styles.texts}>
        <View style={styles.title}>
          <AppText tone="ink" numberOfLines={1} style={styles.name}>
            {name}
          </AppText>
          <AppText
            {...toolAccessibility.valueProps}
            variant="caption"
            tone="inkSecondary"
            style={styles.badge}
          >
            {tool}
          </AppText>
        </View>
        <AppText
          {...detailAccessibility.valueProps}
          variant="secondary"
          tone="inkSecondary"
          numberOfLines={1}
        >
          {detail}
        </AppText>
      </View>
      <Icon name="add" size={sizes.icon} color={accent} />
    </RowButton>
  )
}

/**
 * Only `name` may shrink, so a long task name is cut off with an ellipsis while the badge beside
 * it keeps its full width. `overflow: 'hidden'` clips the banner's content, such as a pressed row,
 * and the badge's background to their rounded corners.
 */
const useStyles = themedStyles(colors => ({
  banner: {
    overflow: 'hidden',
    marginBottom: space.xl,
    ...panelBoxStyle(colors, radii.cardGroup),
    borderWidth: StyleSheet.hairlineWidth,
  },
  offer: { flexDirection: 'row', gap: space.lg, padding: space.xl },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  way: { marginTop: space.xs },
  found: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: sizes.rowTwo,
    paddingHorizontal: space.xl,
    paddingVertical: 10,
  },
  disabled: { opacity: 0.5 },
  title: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  name: { flexShrink: 1 },
  badge: {
    overflow: 'hidden',
    paddingHorizontal: space.sm,
    borderRadius: radii.inline,
    backgroundColor: colors.fillSecondary,
  },
}))

// The work of a finished turn: texts from the agent, its plan, and a line for each group of tool calls.
import { useState } from 'react'
import { Pressable, StyleSheet, View } from 'react-native'
import { Markdown } from '@/features/markdown/Markdown'
import { useLanguage, useT } from '@/i18n'
import { joinAccessibilityLabel } from '@/i18n/joinAccessibilityLabel'
import type {
  ToolCallGroup,
  TurnHeaderItem,
  WorkEntry,
  WorkLogItem,
} from '@/tarn/conversation/conversationTypes'
import { resolveTodoPlanPresentation, type TaskListTask, turnWorkMessage } from '@/tarn/words/agentProgress'
import { failedStepLabel, stepText } from '@/tarn/words/stepTexts'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { LazyRows } from '@/ui/lists/LazyRows'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { MountOnFirstOpen } from '@/ui/sheets/MountOnFirstOpen'
import { AppText } from '@/ui/text/AppText'
import { VerbatimText } from '@/ui/text/Text'
import { radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { MessageSheet } from '../sheets/MessageSheet'
import { useCollapsedToolCalls, visibleWorkEntries } from './collapseToolCallsPreference'
import { RunSheet } from './RunSheet'
import { StepLineCounts, sumLineCounts } from './StepLineCounts'

/**
 * The preference for collapsed tool calls decides which entries are visible. Keys are entry ids,
 * so an expanded plan or an open sheet stays with its entry when others appear or disappear.
 */
export function WorkLines({ item }: { item: TurnHeaderItem | WorkLogItem }) {
  const [collapsed] = useCollapsedToolCalls()
  return (
    <View style={layout.lines}>
      {visibleWorkEntries(item, collapsed).map(entry => (
        <WorkLine key={entry.id} entry={entry} />
      ))}
    </View>
  )
}

/**
 * There is no default case, so a new entry type needs its own case here to be shown.
 */
function WorkLine({ entry }: { entry: WorkEntry }) {
  switch (entry.type) {
    case 'prose':
      return <Markdown text={entry.text} />
    case 'narration':
      return <NarrationRow line={entry.line} />
    case 'todo':
      return <TodoRow tasks={entry.tasks} />
    case 'phase':
      return <RunLine phase={entry} />
  }
}

/**
 * The line is cut off after two rows of text, and pressing it does nothing.
 */
export function NarrationRow({ line }: { line: string }) {
  const { inkHint } = useColors()
  return (
    <View style={layout.narration}>
      <Icon name="bookOpen" size={sizes.iconSm} color={inkHint} />
      <AppText variant="secondary" tone="inkSecondary" numberOfLines={2} style={layout.text}>
        {line}
      </AppText>
    </View>
  )
}

/** The agent's own plan. It has nothing to do with the user's to-dos. */
export function TodoRow({ tasks }: { tasks: readonly TaskListTask[] }) {
  const t = useT()
  const language = useLanguage()
  const { ink, inkHint } = useColors()
  const [expanded, setExpanded] = useState(false)
  // Only the progress line is derived from this summary. The expanded list below shows `tasks`
  // directly.
  const plan = resolveTodoPlanPresentation(tasks)
  // Without a plan to present, the row takes no space. The check comes after the hooks, which must
  // run in the same order on every render.
  if (!plan) return null
  const { stepNumber, stepCount, isComplete } = plan
  // Used both as the visible text and as the accessibility label, so the two can't differ.
  const progress = turnWorkMessage(language, 'chat.todoPlan.pillProgress', { stepNumber, stepCount })
  const toggle = () => {
    haptics.selection()
    setExpanded(!expanded)
  }
  // In the expanded list, only completed and current tasks announce a status. Any other task is
  // read out by its text alone, and has the same circle as the current one in a fainter colour.
  return (
    <View>
      <Pressable
        role="button"
        aria-label={progress}
        aria-expanded={expanded}
        hitSlop={{ top: 7, bottom: 7, left: 4, right: 4 }}
        onPress={toggle}
        style={({ pressed }) => [layout.plan, pressed && PRESSED_STYLE]}
      >
        <Icon name={isComplete ? 'check' : 'circle'} size={sizes.iconSm} color={inkHint} />
        <AppText variant="secondary" tone="inkSecondary" numberOfLines={1}>
          {progress}
        </AppText>
      </Pressable>
      {expanded && (
        <LazyRows>
          {tasks.map(({ task, status }, i) => (
            <View
              // biome-ignore lint/suspicious/noArrayIndexKey: a plan can contain the same task twice
              key={`${i}:${task}`}
              accessible
              role="group"
              aria-label={joinAccessibilityLabel(
                t,
                task,
                status === 'completed' && t('Done'),
                status === 'inProgress' && t('In progress'),
              )}
              style={layout.task}
            >
              <Icon
                name={status === 'completed' ? 'check' : 'circle'}
                size={sizes.iconSm}
                color={status === 'inProgress' ? ink : inkHint}
              />
              <AppText
                variant="secondary"
                tone={status === 'inProgress' ? 'ink' : 'inkSecondary'}
                numberOfLines={2}
                style={layout.text}
              >
                {task}
              </AppText>
            </View>
          ))}
        </LazyRows>
      )}
    </View>
  )
}

/**
 * A group of tool calls. Pressing the line opens the steps, or the message if the only step is one from another chat.
 */
export function RunLine({ phase }: { phase: ToolCallGroup }) {
  // Whether the sheet is open is local state, so each line opens its own sheet.
  const styles = useStyles()
  const { inkHint } = useColors()
  const [open, setOpen] = useState(false)
  const { steps } = phase
  // Label and failure are kept apart because they are drawn differently: the label can be
  // shortened, while the failure is red and keeps its full width.
  const { label, failed } = runLabel(phase)
  // The joined text names the line for screen readers and is the title of the sheet. The failure
  // brings its own separator, so " · Failed" after "Read a.ts" gives "Read a.ts · Failed".
  const title = label + (failed ?? '')
  // Steps without counts add 0. One step with +3 −1 and another with only +2 give 5 additions and
  // 1 deletion.
  const lineCounts = sumLineCounts(steps)
  const { additions, deletions } = lineCounts
  // Decides three things at once: whether the counts are shown, whether they are announced, and
  // whether the sheet offers the button for the changes.
  const hasChanges = additions + deletions > 0
  // The accessibility label of the line doesn't contain the counts, so they are supplied as a
  // separate value. The hook runs even without changes and then gets undefined.
  const accessibility = useAccessibilityValue(hasChanges ? `+${additions} -${deletions}` : undefined)
  // Only a group with exactly one step can skip the list. In a larger group, a message opens from
  // its row in `RunSheet`. For an empty group this is undefined too, and the sheet shows an empty
  // list.
  const message = steps.length === 1 ? steps[0]?.message : undefined
  const close = () => setOpen(false)
  return (
    <>
      <Pressable
        testID="run-line"
        role="button"
        aria-label={title}
        {...accessibility.rowProps}
        onPress={() => {
          haptics.selection()
          setOpen(true)
        }}
        style={({ pressed }) => [layout.run, pressed && styles.pressed]}
      >
        <View style={layout.label}>
          <AppText variant="secondary" tone="inkHint" numberOfLines={1} style={layout.text}>
            {label}
          </AppText>
          {failed && (
            <AppText variant="secondary" tone="danger" numberOfLines={1} style={layout.failed}>
              {/* Browsers drop an ordinary space at the start of a text. */}
              <VerbatimText>{failed.replace(/^ /, '\u00a0')}</VerbatimText>
            </AppText>
          )}
        </View>
        {hasChanges && (
          <View {...accessibility.valueProps} style={layout.changed}>
            <StepLineCounts {...lineCounts} />
          </View>
        )}
        <Icon name="chevronRight" size={12} color={inkHint} />
      </Pressable>
      <MountOnFirstOpen open={open}>
        {() =>
          message ? (
            <MessageSheet open={open} sender={message.sender} body={message.body} onClose={close} />
          ) : (
            <RunSheet open={open} title={title} steps={steps} hasEdits={hasChanges} onClose={close} />
          )
        }
      </MountOnFirstOpen>
    </>
  )
}

/** If a group contains only one tool call, its label describes this call. Thoughts don't count as calls. */
function runLabel({ steps, summary }: ToolCallGroup): { label: string; failed?: string } {
  // A ready summary is used unchanged, including its failure text. The rest applies only to groups
  // without one.
  if (summary) return summary
  // With one thought and one file read, a single call remains, and the label describes the read
  // even if the thought came first.
  const calls = steps.filter(({ action }) => action !== 'think')
  // With several calls, or with nothing but thoughts, the first step of the group provides the
  // label.
  const step = calls.length === 1 ? calls[0] : steps[0]
  // Reached only if the group has no steps at all.
  if (!step) return { label: '' }
  // Describes the chosen step only. A failure in another step of the group doesn't appear in this
  // label.
  const failure = failedStepLabel(step)
  // The leading space separates the failure from the label in the joined title. `RunLine` replaces
  // it with a no-break space when it draws the failure as a text of its own. Without a failure,
  // the spread adds nothing and `failed` stays undefined.
  return { label: stepText(step), ...(failure && { failed: ` · ${failure}` }) }
}

/**
 * In `run`, the negative margin cancels the padding. The pressed background therefore extends past
 * the text on both sides, while the text stays aligned with the other lines.
 */
const layout = StyleSheet.create({
  lines: { gap: space.sm, paddingHorizontal: sizes.screenPadding },
  text: { flexShrink: 1 },
  // A long label is cut off, so that the failure next to it stays visible.
  label: { flexDirection: 'row', flexShrink: 1 },
  failed: { flexShrink: 0 },
  changed: { flexDirection: 'row', alignItems: 'center', gap: space.sm },
  narration: { flexDirection: 'row', alignItems: 'center', gap: space.md, minHeight: 30 },
  plan: { flexDirection: 'row', alignItems: 'center', alignSelf: 'flex-start', gap: space.md, minHeight: 30 },
  task: { flexDirection: 'row', gap: space.md, paddingVertical: space.xs },
  run: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    maxWidth: '100%',
    minHeight: sizes.touch,
    gap: space.sm,
    marginHorizontal: -space.sm,
    paddingHorizontal: space.sm,
    borderRadius: radii.row,
  },
})

/**
 * Only the pressed colour depends on the theme, so it is kept apart from the fixed layout.
 */
const useStyles = themedStyles(colors => ({ pressed: { backgroundColor: colors.fillHover } }))

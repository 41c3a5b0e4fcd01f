// Lists an agent's steps as a timeline: those of a complete turn, or of one group of tool calls. The details of a step
// open in the same sheet.
import { use, useRef, useState } from 'react'
import { type NativeScrollEvent, type NativeSyntheticEvent, Pressable, StyleSheet, View } from 'react-native'
import { useLanguage } from '@/i18n'
import type { WorkStep } from '@/tarn/conversation/conversationTypes'
import { stepIcon } from '@/tarn/words/stepAndGroupIcons'
import { stepRowParts, stepText } from '@/tarn/words/stepTexts'
import { toolGroupMessage } from '@/tarn/words/toolGroupSummaries'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { List, type ListHandle } from '@/ui/lists/List'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { MountOnFirstOpen } from '@/ui/sheets/MountOnFirstOpen'
import { AppText } from '@/ui/text/AppText'
import { MONO_FONT } from '@/ui/text/fonts'
import { radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { MessageSheet } from '../sheets/MessageSheet'
import { WorkStepContent } from '../sheets/StepSheet'
import { StepSheetHeader } from '../sheets/StepSheetHeader'
import { resolveStepSheetTitle, stepStatusLabel } from '../sheets/workStepDetails'
import { TranscriptViewChanges } from '../transcriptContexts'
import { StepLineCounts } from './StepLineCounts'

/**
 * `FoldLine` passes `follows` and leaves `hasEdits` unset, while `RunLine` does the opposite. Both
 * therefore have defaults.
 */
interface RunSheetProps {
  open: boolean
  title: string
  steps: readonly WorkStep[]
  /** Shows a button that opens the changes in the project. */
  hasEdits?: boolean
  /** True for a running turn. The sheet then opens at the newest step, and follows new steps. */
  follows?: boolean
  /**
   * Also called before the changes are opened, so it has to close the sheet in the caller's state.
   */
  onClose: () => void
}

/**
 * `isAtEnd` is stored next to `y` because it can't be recomputed from `y` alone: it also depends
 * on what the user did before.
 */
interface ScrollPosition {
  y: number
  isAtEnd: boolean
}

/**
 * `open` is a copy of the prop from the last render. Comparing the two shows when the sheet was
 * opened or closed.
 */
interface StepSelection {
  open: boolean
  id?: string
  /** Position of the list when the user selected the step. The list returns there afterwards. */
  scrollPosition?: ScrollPosition
}

/**
 * Switches between three views: the timeline, the details of a step in the same sheet, and a
 * separate sheet for a step that carries a message. All three depend on the selected id.
 */
export function RunSheet({ open, title, steps, hasEdits = false, follows = false, onClose }: RunSheetProps) {
  // Stores only the id of the step, because a running step still changes. When the sheet opens, no step is selected.
  const [selection, setSelection] = useState<StepSelection>({ open })
  // Updates state during rendering, so React renders again before the user sees an outdated
  // selection. The comparison is what stops this from looping. Opening clears the id and the saved
  // position; closing keeps the id, so that the details don't change back to the list while the
  // sheet is closing.
  if (selection.open !== open) setSelection({ open, id: open ? undefined : selection.id })
  // Keeps `scrollPosition`, which the timeline needs when it is mounted again.
  const returnToSteps = () => setSelection({ ...selection, id: undefined })
  // Looks the step up again on each render, so the details show its current state. Without a
  // selection, or if the id is no longer in `steps`, the result is undefined and the timeline is
  // shown.
  const step = steps.find(({ id }) => id === selection.id)
  // A message closes the bottom sheet and opens the message sheet instead. Closing the message
  // clears the id, which opens the bottom sheet again as long as `open` is still true.
  const message = step?.message
  return (
    <>
      <BottomSheet
        open={open && !message}
        onClose={onClose}
        testID="run-sheet"
        header={
          step && !message ? (
            <StepSheetHeader
              hasBackButton
              title={resolveStepSheetTitle(step, stepText(step))}
              status={stepStatusLabel(step)}
              failed={step.failed}
              onPressLeft={returnToSteps}
            />
          ) : (
            <StepSheetHeader title={title} onPressLeft={onClose} testID="run-sheet" />
          )
        }
      >
        {step && !message ? (
          <WorkStepContent step={step} onClose={onClose} />
        ) : (
          <Timeline
            {...{ steps, hasEdits, follows, onClose }}
            initialPosition={selection.scrollPosition}
            onChoose={(id, scrollPosition) => setSelection({ open, id, scrollPosition })}
          />
        )}
      </BottomSheet>
      <MountOnFirstOpen open={open && message !== undefined}>
        {() => (
          <MessageSheet
            open={open && message !== undefined}
            sender={message?.sender ?? ''}
            body={message?.body ?? ''}
            onClose={returnToSteps}
          />
        )}
      </MountOnFirstOpen>
    </>
  )
}

interface TimelineProps {
  steps: readonly WorkStep[]
  hasEdits: boolean
  follows: boolean
  /** Default: the start of the list, or its end if it follows new steps. */
  initialPosition?: ScrollPosition
  /**
   * The position is handed to `RunSheet` because the details take the place of the timeline, and
   * its refs are lost when it unmounts.
   */
  onChoose: (id: string, scrollPosition: ScrollPosition) => void
  onClose: () => void
}

/** More steps than fit on any screen. With fewer, the last visible steps would appear later than the others. */
const INITIAL_STEPS = 24

/**
 * Keeps the scroll state in refs, because scroll events arrive often and nothing that is rendered
 * depends on them.
 */
function Timeline({ steps, hasEdits, follows, initialPosition, onChoose, onClose }: TimelineProps) {
  const list = useRef<ListHandle<WorkStep>>(null)
  /** The last known scroll position. The list follows new steps until the user scrolls up. */
  const scrollPosition = useRef(initialPosition ?? { y: 0, isAtEnd: true })
  // Makes sure that the starting offset is applied once only. Later size changes must not pull the
  // user back to it.
  const isPositioned = useRef(false)
  // Positioning waits for this event, because the list can't scroll to an offset before it has
  // content. It runs again whenever steps are added.
  const onContentSizeChange = () => {
    const { y, isAtEnd } = scrollPosition.current
    // A following list jumps to the end on every size change until the user scrolls up. Otherwise
    // the first call restores the saved offset, and later calls leave the list where it is.
    if (follows && isAtEnd) list.current?.scrollToEnd({ animated: false })
    else if (!isPositioned.current) list.current?.scrollToOffset({ offset: y, animated: false })
    isPositioned.current = true
  }
  const onScroll = ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
    const { contentOffset, contentSize, layoutMeasurement } = nativeEvent
    const { y } = contentOffset
    // The last row's height is the tolerance. With content of 2000 and a viewport of 600, the
    // exact end is at 1400, and any `y` less than `sizes.touch` short of that still counts as the
    // end.
    const isAtEnd = y + layoutMeasurement.height > contentSize.height - sizes.touch
    // New steps can make the content taller before the list has scrolled, which looks like a
    // distance from the end. If `y` stays at 1400 while the content grows by several rows, the
    // list still counts as being at the end. Only a smaller `y` outside the tolerance stops the
    // following, and reaching the end again resumes it.
    scrollPosition.current = {
      y,
      isAtEnd: isAtEnd || (scrollPosition.current.isAtEnd && y >= scrollPosition.current.y),
    }
  }
  // Without a value from this context, the footer button isn't shown, even if there are edits.
  const viewChanges = use(TranscriptViewChanges)
  // Closes the sheet first, so that it doesn't stay open over the changes.
  const openChanges = () => {
    haptics.selection()
    onClose()
    viewChanges?.()
  }
  return (
    <List
      ref={list}
      onScroll={onScroll}
      scrollEventThrottle={16}
      onContentSizeChange={onContentSizeChange}
      // All rows have the same height. The list can then scroll to steps that it hasn't rendered yet.
      getItemLayout={(_, index) => ({ length: sizes.touch, offset: sizes.touch * index, index })}
      style={layout.list}
      contentContainerStyle={layout.steps}
      showsVerticalScrollIndicator={false}
      initialNumToRender={INITIAL_STEPS}
      data={steps}
      keyExtractor={({ id }) => id}
      renderItem={({ item, index }) => (
        <StepRow
          step={item}
          isLast={index === steps.length - 1}
          onChoose={id => onChoose(id, scrollPosition.current)}
        />
      )}
      ListFooterComponent={hasEdits && viewChanges ? <ViewChangesButton onPress={openChanges} /> : undefined}
    />
  )
}

interface StepRowProps {
  step: WorkStep
  isLast: boolean
  onChoose: (id: string) => void
}

/**
 * The object is nested in the text of the verb, so that both share one line and are cut off
 * together. The space between them is added only if there is an object.
 */
function StepRow({ step, isLast, onChoose }: StepRowProps) {
  const styles = useStyles()
  const { danger, inkSecondary } = useColors()
  const { verb, object, mono } = stepRowParts(step)
  // The value 'tarn' selects the artwork instead of a named icon. The artwork gets no colour, so
  // for such a step only the text shows a failure.
  const icon = stepIcon(step)
  const press = () => {
    haptics.selection()
    onChoose(step.id)
  }
  return (
    <View style={layout.row}>
      <View style={layout.rail}>
        <View style={layout.icon}>
          {icon === 'tarn' ? (
            <TarnMark size={sizes.iconSm} />
          ) : (
            <Icon name={icon} size={sizes.iconSm} color={step.failed ? danger : inkSecondary} />
          )}
        </View>
        {!isLast && <View style={styles.line} />}
      </View>
      <RowButton role="button" onPress={press} style={layout.step}>
        <AppText
          variant="secondary"
          tone={step.failed ? 'danger' : 'ink'}
          numberOfLines={1}
          style={layout.words}
        >
          {object ? `${verb} ` : verb}
          {object && (
            <AppText
              variant="secondary"
              tone={step.failed ? 'danger' : 'inkSecondary'}
              style={mono && { fontFamily: MONO_FONT }}
            >
              {object}
            </AppText>
          )}
        </AppText>
        <StepLineCounts {...step} />
      </RowButton>
    </View>
  )
}

function ViewChangesButton({ onPress }: { onPress: () => void }) {
  const styles = useStyles()
  const { inkHint } = useColors()
  return (
    <Pressable
      role="button"
      testID="run-sheet-view-changes"
      onPress={onPress}
      style={({ pressed }) => [styles.changes, pressed && styles.pressed]}
    >
      <AppText variant="secondary">{toolGroupMessage(useLanguage(), 'chat.toolGroup.viewChanges')}</AppText>
      <Icon name="chevronRight" size={14} color={inkHint} />
    </Pressable>
  )
}

/**
 * Slightly wider than the icon. The rail centres its content, so icons and connecting lines share
 * one axis.
 */
const RAIL_WIDTH = sizes.iconSm + 4

/**
 * `getItemLayout` assumes that each row is exactly `sizes.touch` high and that the first starts at
 * 0. Top padding, a gap between rows or taller content would make the list scroll to the wrong
 * place.
 */
const layout = StyleSheet.create({
  list: { flexGrow: 0, flexShrink: 1 },
  steps: { paddingHorizontal: space.xl, paddingBottom: space.xxl },
  row: { flexDirection: 'row', gap: space.md },
  rail: { width: RAIL_WIDTH, alignItems: 'center' },
  icon: { height: sizes.touch, justifyContent: 'center' },
  step: {
    flex: 1,
    minWidth: 0,
    minHeight: sizes.touch,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    paddingHorizontal: space.sm,
    borderRadius: radii.row,
  },
  words: { flexShrink: 1 },
})

/**
 * Space between an icon and the ends of the connecting line. The line starts below its own icon
 * and, through the negative `bottom`, reaches into the next row. If `touch` were 44 and `iconSm`
 * 16, the icon would end at 30 and the line would run from 34 to 54, with the next icon starting
 * at 58.
 */
const GAP = 4

const useStyles = themedStyles(colors => ({
  pressed: { backgroundColor: colors.fillHover },
  line: {
    position: 'absolute',
    top: (sizes.touch + sizes.iconSm) / 2 + GAP,
    bottom: -(sizes.touch - sizes.iconSm) / 2 + GAP,
    width: 2 * StyleSheet.hairlineWidth,
    backgroundColor: colors.hairline,
  },
  changes: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.xs,
    minHeight: sizes.touch,
    marginTop: space.md,
    borderRadius: radii.card,
    backgroundColor: colors.fillSecondary,
  },
}))

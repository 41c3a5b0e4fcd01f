// Shows the work of a turn. While the turn is running, this is a status line, followed by a line for each background
// task.
import { useState } from 'react'
import { Pressable, StyleSheet, View } from 'react-native'
import { createMessageFormatter, useLanguage, useT } from '@/i18n'
import type {
  LiveTurnHeaderItem,
  Turn,
  TurnHeaderItem,
  WorkLogItem,
} from '@/tarn/conversation/conversationTypes'
import { workSteps } from '@/tarn/words/stepAndGroupIcons'
import { stepText } from '@/tarn/words/stepTexts'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { LazyRows } from '@/ui/lists/LazyRows'
import { MountOnFirstOpen } from '@/ui/sheets/MountOnFirstOpen'
import { Shimmer } from '@/ui/shimmer/Shimmer'
import { AppText } from '@/ui/text/AppText'
import {
  radii,
  sizes,
  space,
  tabularNums,
  themedStyles,
  typography,
  useColors,
  weights,
} from '@/ui/theme/theme'
import { StallNotice } from '../cards/StallNotice'
import { OrbitalDotsSpinner } from './OrbitalDotsSpinner'
import { RunSheet } from './RunSheet'
import { useWorkStatusLabel } from './useWorkStatusLabel'
import { WorkLines } from './WorkLines'

// "Running" describes the complete turn here. The shared translation describes a single step, for which Chinese uses a
// different word.
const getLabel = createMessageFormatter({ running: { en: 'Running', zh: '正在运行' } })

export const COLLAPSED_WORK_LINE_HEIGHT = 32

interface FoldLineProps {
  item: TurnHeaderItem | WorkLogItem
  /** If set, the sheet shows all steps of this turn, not only those of `item`. */
  turn?: Turn
}

export function FoldLine({ item, turn }: FoldLineProps) {
  const [open, setOpen] = useState(false)
  const openSheet = () => {
    haptics.selection()
    setOpen(true)
  }
  return (
    <>
      {item.live ? (
        <LiveWork item={item as LiveTurnHeaderItem | WorkLogItem} openSheet={openSheet} />
      ) : (
        <WorkLines item={item} />
      )}
      {/* The sheet stays open when the turn ends, so that the user can continue reading. */}
      <MountOnFirstOpen open={open}>
        {() => <TurnStepsSheet item={item} turn={turn} open={open} onClose={() => setOpen(false)} />}
      </MountOnFirstOpen>
    </>
  )
}

const stepsOf = (item: TurnHeaderItem | WorkLogItem) =>
  workSteps(item.type === 'work' ? item.phases : item.entries)

interface LiveWorkProps {
  item: LiveTurnHeaderItem | WorkLogItem
  openSheet: () => void
}

function LiveWork({ item, openSheet }: LiveWorkProps) {
  const styles = useStyles()
  const steps = stepsOf(item)
  const runningSteps = steps.filter(step => step.running)
  const backgroundTasks = runningSteps.filter(step => step.taskId)
  return (
    <View>
      <View style={layout.gutter}>
        <StatusRow
          item={item}
          hasSteps={steps.length > 0}
          runningCount={runningSteps.length}
          onPress={openSheet}
        />
      </View>
      {item.type === 'header' && <StallNotice item={item} />}
      {backgroundTasks.length > 0 && (
        <View style={layout.tasks}>
          <LazyRows>
            {backgroundTasks.map(step => (
              <Pressable
                key={step.id}
                role="button"
                onPress={openSheet}
                style={({ pressed }) => [layout.task, pressed && styles.pressed]}
              >
                <AppText variant="secondary" tone="inkHint" numberOfLines={1}>
                  {stepText(step)}
                </AppText>
              </Pressable>
            ))}
          </LazyRows>
        </View>
      )}
    </View>
  )
}

interface StatusRowProps {
  item: LiveTurnHeaderItem | WorkLogItem
  hasSteps: boolean
  runningCount: number
  onPress: () => void
}

/** The status line of a running turn. It is a separate component, because it renders again every second. */
function StatusRow({ item, hasSteps, runningCount, onPress }: StatusRowProps) {
  const t = useT()
  const styles = useStyles()
  const { inkHint, caution } = useColors()
  const label = useWorkStatusLabel(item)
  const isWaiting = item.type === 'header' && item.waitingFor !== undefined
  const runningText = getLabel(useLanguage(), 'running')
  const chevron = hasSteps && <Icon name="chevronRight" size={12} color={inkHint} />
  return (
    <Pressable
      testID="fold-line"
      role={hasSteps ? 'button' : 'group'}
      aria-label={label}
      disabled={!hasSteps}
      onPress={onPress}
      style={({ pressed }) => [layout.fold, pressed && styles.pressed]}
    >
      {isWaiting ? (
        <>
          <Icon name="raisedHand" size={14} color={caution} />
          <AppText variant="secondary" numberOfLines={1} style={styles.label}>
            {label}
          </AppText>
          {chevron}
        </>
      ) : (
        <>
          <OrbitalDotsSpinner />
          <AppText variant="secondary" numberOfLines={1} style={layout.heading}>
            {runningText}
          </AppText>
          {chevron}
          <Shimmer duration={1} style={styles.label}>
            {label}
          </Shimmer>
          {runningCount > 0 && (
            <AppText variant="caption" tone="inkHint" numberOfLines={1} style={layout.running}>
              {`· ${t('{n} running', { n: runningCount })}`}
            </AppText>
          )}
        </>
      )}
    </Pressable>
  )
}

interface TurnStepsSheetProps extends FoldLineProps {
  open: boolean
  onClose: () => void
}

function TurnStepsSheet({ item, turn, ...sheet }: TurnStepsSheetProps) {
  const workItems = turn?.items.filter(each => each.type === 'header') ?? [item]
  const steps = workItems.flatMap(stepsOf)
  return <RunSheet {...sheet} title={useWorkStatusLabel(item)} steps={steps} follows={item.live} />
}

const layout = StyleSheet.create({
  // The row has its own padding, for the background that it gets while it is pressed. Subtract this padding here, so
  // that the text is aligned with the other rows.
  gutter: { paddingHorizontal: sizes.screenPadding - space.sm },
  fold: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    maxWidth: '100%',
    minHeight: COLLAPSED_WORK_LINE_HEIGHT,
    gap: space.sm,
    paddingHorizontal: space.sm,
    borderRadius: radii.row,
  },
  heading: { flexShrink: 0, fontWeight: weights.medium },
  running: { ...tabularNums, flexShrink: 0 },
  tasks: { paddingLeft: sizes.screenPadding + space.md, paddingRight: sizes.screenPadding },
  task: { minHeight: sizes.touch, justifyContent: 'center', borderRadius: radii.row },
})

const useStyles = themedStyles(colors => ({
  pressed: { backgroundColor: colors.fillHover },
  label: { ...typography.secondary, ...tabularNums, color: colors.inkSecondary, flexShrink: 1 },
}))

// The work of a running turn in one line, and a line for each background task that still runs.
import { useState } from 'react'
import { Pressable, StyleSheet, View } from 'react-native'
import { messagesFrom, useLanguage, useT } from '@/i18n'
import type { HeaderItem, LiveHeaderItem, Turn, WorkItem } from '@/tarn/conversation/types'
import { workSteps } from '@/tarn/words/stepIcons'
import { stepText } from '@/tarn/words/steps'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { Rows } from '@/ui/lists/Rows'
import { FromFirstOpening } from '@/ui/sheets/FromFirstOpening'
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
import { useStatusLabel } from './useStatusLabel'
import { WorkLines } from './WorkLines'

// "Running" elsewhere is the state of one step, which Chinese says differently.
const heading = messagesFrom({ running: { en: 'Running', zh: '正在运行' } })

export const FOLD_LINE_HEIGHT = 32

interface FoldLineProps {
  item: HeaderItem | WorkItem
  /** Once it is over, answers on the way may part its work in several. Default: the item alone. */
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
        <LiveWork item={item as LiveHeaderItem | WorkItem} openSheet={openSheet} />
      ) : (
        <WorkLines item={item} />
      )}
      {/* Who reads the steps goes on reading when the turn ends. */}
      <FromFirstOpening open={open}>
        {() => <TurnSheet item={item} turn={turn} open={open} onClose={() => setOpen(false)} />}
      </FromFirstOpening>
    </>
  )
}

const stepsOf = (item: HeaderItem | WorkItem) => workSteps(item.type === 'work' ? item.phases : item.entries)

interface LiveWorkProps {
  item: LiveHeaderItem | WorkItem
  openSheet: () => void
}

function LiveWork({ item, openSheet }: LiveWorkProps) {
  const styles = useStyles()
  const steps = stepsOf(item)
  const running = steps.filter(step => step.running)
  const tasks = running.filter(step => step.taskId)
  return (
    <View>
      <View style={layout.gutter}>
        <FoldRow item={item} hasSteps={steps.length > 0} running={running.length} onPress={openSheet} />
      </View>
      {item.type === 'header' && <StallNotice item={item} />}
      {tasks.length > 0 && (
        <View style={layout.tasks}>
          <Rows>
            {tasks.map(step => (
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
          </Rows>
        </View>
      )}
    </View>
  )
}

interface FoldRowProps {
  item: LiveHeaderItem | WorkItem
  hasSteps: boolean
  running: number
  onPress: () => void
}

/** All that is drawn again as time passes. */
function FoldRow({ item, hasSteps, running, onPress }: FoldRowProps) {
  const t = useT()
  const styles = useStyles()
  const { inkHint, caution } = useColors()
  const label = useStatusLabel(item)
  const waits = item.type === 'header' && item.waitingFor !== undefined
  const words = heading(useLanguage(), 'running')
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
      {waits ? (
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
            {words}
          </AppText>
          {chevron}
          <Shimmer duration={1} style={styles.label}>
            {label}
          </Shimmer>
          {running > 0 && (
            <AppText variant="caption" tone="inkHint" numberOfLines={1} style={layout.running}>
              {`· ${t('{n} running', { n: running })}`}
            </AppText>
          )}
        </>
      )}
    </Pressable>
  )
}

interface TurnSheetProps extends FoldLineProps {
  open: boolean
  onClose: () => void
}

function TurnSheet({ item, turn, ...sheet }: TurnSheetProps) {
  const work = turn?.items.filter(each => each.type === 'header') ?? [item]
  const steps = work.flatMap(stepsOf)
  return <RunSheet {...sheet} title={useStatusLabel(item)} steps={steps} follows={item.live} />
}

const layout = StyleSheet.create({
  // The row's own padding, which shows when it is pressed, stands outside the text's edge.
  gutter: { paddingHorizontal: sizes.screenPadding - space.sm },
  fold: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    maxWidth: '100%',
    minHeight: FOLD_LINE_HEIGHT,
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

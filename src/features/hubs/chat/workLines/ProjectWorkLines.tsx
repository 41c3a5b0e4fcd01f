// The workers that a user message has started, listed below that message. Each line shows what the worker is doing and
// opens its chat.
import { createContext, use, useState, useSyncExternalStore } from 'react'
import { Pressable, StyleSheet, View } from 'react-native'
import { type TextKey, useT } from '@/i18n'
import type { HubWorkLine, HubWorkState } from '@/tarn/hubs/hubWorkerRows'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { LazyRows } from '@/ui/lists/LazyRows'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { type Palette, space, themedStyles, useColors } from '@/ui/theme/theme'
import type { HubWorkerAgentStore } from './hubWorkerAgentStore'

/**
 * Both members go on to `MessageWorkerLines`. `open` receives the whole line, and is only called
 * for lines that have a `workerThreadId`.
 */
interface ProjectWorkLinesContextValue {
  workerStore: HubWorkerAgentStore
  open: (line: HubWorkLine) => void
}

/**
 * Null outside the chat with a hub's coordinator. The value doesn't change with the lines, so that only the affected
 * messages re-render.
 */
export const ProjectWorkLinesContext = createContext<ProjectWorkLinesContextValue | null>(null)

interface ProjectWorkLinesProps {
  messageId: string
  /** Horizontal margin of the transcript. */
  gutter: number
}

/**
 * Returns null without a context. The hooks that need a store are in `MessageWorkerLines`, which
 * is mounted only if there is one, so this component can be used as a message footer in any chat.
 */
export function ProjectWorkLines(props: ProjectWorkLinesProps) {
  const context = use(ProjectWorkLinesContext)
  return context && <MessageWorkerLines {...props} {...context} />
}

function MessageWorkerLines({
  messageId,
  gutter,
  workerStore,
  open,
}: ProjectWorkLinesProps & ProjectWorkLinesContextValue) {
  const t = useT()
  const styles = useStyles()
  // This state is kept while the lines change, because the component stays mounted even when it
  // renders nothing. An expanded list therefore doesn't collapse when a worker's state changes.
  const [expanded, setExpanded] = useState(false)
  // `useSyncExternalStore` compares results by identity, so this must return the same array until
  // the lines change. The store keeps equal arrays across reloads and returns one shared empty
  // array for unknown messages. A new `[]` in each call would make React render again and again.
  const getLines = () => workerStore.workersStartedBy(messageId)
  const lines = useSyncExternalStore(workerStore.subscribe, getLines, getLines)
  if (lines.length === 0) return null
  // A single line is shown directly. With two or more, a button such as '2 threads' comes first
  // and the lines follow only once it is pressed. If two lines shrink to one, the button goes and
  // the remaining line shows, whatever `expanded` says.
  return (
    <View style={[layout.block, { paddingHorizontal: gutter }]}>
      {lines.length > 1 && (
        <Pressable
          role="button"
          aria-expanded={expanded}
          hitSlop={space.xs}
          onPress={() => setExpanded(!expanded)}
          style={({ pressed }) => [layout.row, pressed && PRESSED_STYLE]}
        >
          <View style={styles.corner} />
          <AppText variant="secondary" tone="inkSecondary">
            {t('{n} threads', { n: lines.length })}
          </AppText>
        </Pressable>
      )}
      {(lines.length === 1 || expanded) && (
        <LazyRows>
          {lines.map(line => (
            <WorkerLine key={line.id} line={line} open={open} />
          ))}
        </LazyRows>
      )}
    </View>
  )
}

/**
 * `label` is missing for unknown states, and then the line shows only its icon and title.
 */
interface StateStyle {
  icon: IconName
  tone: keyof Palette
  label?: TextKey
}

/**
 * The `Record` type makes the compiler demand an entry for each `HubWorkState`, so a state added
 * there must get its style here.
 */
const STATE_STYLES: Readonly<Record<HubWorkState, StateStyle>> = {
  queued: { label: 'Queued', icon: 'chat', tone: 'accent' },
  starting: { label: 'Starting', icon: 'chat', tone: 'accent' },
  working: { label: 'In progress', icon: 'chat', tone: 'accent' },
  waiting: { label: 'Waiting on you', icon: 'raisedHand', tone: 'warning' },
  idle: { label: 'Idle', icon: 'chat', tone: 'inkSecondary' },
  completed: { label: 'Completed', icon: 'check', tone: 'success' },
  failed: { label: 'Failed', icon: 'close', tone: 'danger' },
  cancelled: { label: 'Cancelled', icon: 'chat', tone: 'inkSecondary' },
}
/** Style for states that this version doesn't know. Older computers send some of them. */
const UNKNOWN_STATE_STYLE: StateStyle = { icon: 'chat', tone: 'inkSecondary' }

/**
 * `hasOwn` is needed because `state` can be any text: a plain lookup of 'constructor' would find
 * the inherited function instead of falling back. A state like 'in orbit' gets the gray chat icon
 * and no label.
 */
const stateStyle = (state: string) =>
  Object.hasOwn(STATE_STYLES, state) ? STATE_STYLES[state as HubWorkState] : UNKNOWN_STATE_STYLE

/**
 * A line without a `workerThreadId`, which includes an empty one, is still listed but can't be
 * pressed, as there is no chat to open.
 */
function WorkerLine({ line, open }: { line: HubWorkLine; open: ProjectWorkLinesContextValue['open'] }) {
  const t = useT()
  const colors = useColors()
  const { label, icon, tone } = stateStyle(line.state)
  const state = label && t(label)
  const accessibility = useAccessibilityValue(state)
  return (
    <Pressable
      role="link"
      aria-label={line.title}
      {...accessibility.rowProps}
      disabled={!line.workerThreadId}
      hitSlop={space.xs}
      onPress={() => {
        haptics.selection()
        open(line)
      }}
      style={({ pressed }) => [layout.row, pressed && PRESSED_STYLE]}
    >
      <Icon name={icon} size={14} color={colors[tone]} />
      <AppText variant="secondary" tone="accent" numberOfLines={1} style={layout.title}>
        {line.title}
      </AppText>
      {state && (
        <AppText {...accessibility.valueProps} variant="secondary" tone={tone} numberOfLines={1}>
          {state}
        </AppText>
      )}
    </Pressable>
  )
}

/**
 * `maxWidth` keeps a row inside the block, whose `flex-start` would otherwise let it grow with its
 * text. Only the title may shrink, so a long title is cut off while the state beside it stays
 * readable.
 */
const layout = StyleSheet.create({
  block: { alignItems: 'flex-start', gap: space.sm, paddingTop: space.md, paddingBottom: space.lg },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.sm, maxWidth: '100%' },
  title: { flexShrink: 1, textDecorationLine: 'underline' },
})

/**
 * The top and left borders with one rounded corner draw a small elbow that leads from the message
 * to the button. It is separate from `layout` because its color depends on the theme.
 */
const useStyles = themedStyles(colors => ({
  corner: {
    width: 10,
    height: 8,
    marginTop: 4,
    borderTopWidth: 1.5,
    borderLeftWidth: 1.5,
    borderTopLeftRadius: 6,
    borderColor: colors.inkHint,
  },
}))

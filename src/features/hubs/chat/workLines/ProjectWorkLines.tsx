// The workers that a message of the user set to work, under that message: how each stands, and the way to its chat.
import { createContext, use, useState, useSyncExternalStore } from 'react'
import { Pressable, StyleSheet, View } from 'react-native'
import { type TextKey, useT } from '@/i18n'
import type { HubWorkLine, WorkState } from '@/tarn/hubs/workLines'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { Rows } from '@/ui/lists/Rows'
import { PRESSED } from '@/ui/pressed'
import { useSpokenValue } from '@/ui/spokenValue'
import { AppText } from '@/ui/text/AppText'
import { type Palette, space, themedStyles, useColors } from '@/ui/theme/theme'
import type { KnownLines } from './knownLines'

interface WorkOfChat {
  lines: KnownLines
  open: (line: HubWorkLine) => void
}

/** Null outside a hub's own chat. It stays the same object while lines change. */
export const ProjectWorkLinesContext = createContext<WorkOfChat | null>(null)

interface ProjectWorkLinesProps {
  messageId: string
  /** The transcript's margin at both sides. */
  gutter: number
}

export function ProjectWorkLines(props: ProjectWorkLinesProps) {
  const work = use(ProjectWorkLinesContext)
  return work && <LinesOfMessage {...props} {...work} />
}

function LinesOfMessage({ messageId, gutter, lines: known, open }: ProjectWorkLinesProps & WorkOfChat) {
  const t = useT()
  const styles = useStyles()
  const [expanded, setExpanded] = useState(false)
  const read = () => known.of(messageId)
  const lines = useSyncExternalStore(known.subscribe, read, read)
  if (lines.length === 0) return null
  return (
    <View style={[layout.block, { paddingHorizontal: gutter }]}>
      {lines.length > 1 && (
        <Pressable
          role="button"
          aria-expanded={expanded}
          hitSlop={space.xs}
          onPress={() => setExpanded(!expanded)}
          style={({ pressed }) => [layout.row, pressed && PRESSED]}
        >
          <View style={styles.corner} />
          <AppText variant="secondary" tone="inkSecondary">
            {t('{n} threads', { n: lines.length })}
          </AppText>
        </Pressable>
      )}
      {(lines.length === 1 || expanded) && (
        <Rows>
          {lines.map(line => (
            <WorkLine key={line.id} line={line} open={open} />
          ))}
        </Rows>
      )}
    </View>
  )
}

interface StateLook {
  icon: IconName
  tone: keyof Palette
  word?: TextKey
}

const LOOKS: Readonly<Record<WorkState, StateLook>> = {
  queued: { word: 'Queued', icon: 'chat', tone: 'accent' },
  starting: { word: 'Starting', icon: 'chat', tone: 'accent' },
  working: { word: 'In progress', icon: 'chat', tone: 'accent' },
  waiting: { word: 'Waiting on you', icon: 'raisedHand', tone: 'warning' },
  idle: { word: 'Idle', icon: 'chat', tone: 'inkSecondary' },
  completed: { word: 'Completed', icon: 'check', tone: 'success' },
  failed: { word: 'Failed', icon: 'close', tone: 'danger' },
  cancelled: { word: 'Cancelled', icon: 'chat', tone: 'inkSecondary' },
}
/** A word of an older computer that says nothing here. */
const UNKNOWN: StateLook = { icon: 'chat', tone: 'inkSecondary' }

const lookOf = (state: string) => (Object.hasOwn(LOOKS, state) ? LOOKS[state as WorkState] : UNKNOWN)

function WorkLine({ line, open }: { line: HubWorkLine; open: WorkOfChat['open'] }) {
  const t = useT()
  const colors = useColors()
  const { word, icon, tone } = lookOf(line.state)
  const state = word && t(word)
  const spoken = useSpokenValue(state)
  return (
    <Pressable
      role="link"
      aria-label={line.title}
      {...spoken.row}
      disabled={!line.workerThreadId}
      hitSlop={space.xs}
      onPress={() => {
        haptics.selection()
        open(line)
      }}
      style={({ pressed }) => [layout.row, pressed && PRESSED]}
    >
      <Icon name={icon} size={14} color={colors[tone]} />
      <AppText variant="secondary" tone="accent" numberOfLines={1} style={layout.title}>
        {line.title}
      </AppText>
      {state && (
        <AppText {...spoken.value} variant="secondary" tone={tone} numberOfLines={1}>
          {state}
        </AppText>
      )}
    </Pressable>
  )
}

const layout = StyleSheet.create({
  block: { alignItems: 'flex-start', gap: space.sm, paddingTop: space.md, paddingBottom: space.lg },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.sm, maxWidth: '100%' },
  title: { flexShrink: 1, textDecorationLine: 'underline' },
})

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

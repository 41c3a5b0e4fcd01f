// Numbered lines of code: of a file, or of what was changed in one. Long lines wrap, or the code is panned beside
// numbers that stay.
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { memo, type ReactElement, use, useEffect, useRef } from 'react'
import { Text, useWindowDimensions, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { CODE_PALETTE, type CodeRun, LIGHT_TWIN } from '@/features/code/codeHighlight'
import type { RowTone } from '@/features/code/diffTheme'
import { isSelectable, MarkedCode } from '@/features/code/MarkedCode'
import { useContentWidth } from '@/features/shell/drawer/contentPane'
import Animated, {
  type SharedValue,
  useAnimatedScrollHandler,
  useAnimatedStyle,
  useSharedValue,
} from '@/platform/motion'
import { List, type ListHandle } from '@/ui/lists/List'
import { MONO_FONT } from '@/ui/text/fonts'
import { MAX_FONT_SCALE, themedStyles, useScheme } from '@/ui/theme/theme'
import { codeColumns } from './codeColumns'

export interface CodeRow {
  /** Null on a line that has none. */
  number: number | null
  text: string
  runs?: readonly CodeRun[]
  /** Of a changed file: a line that came, went or stayed. */
  sign?: '+' | '−' | ' '
  tone?: RowTone
  /** The head of a changed stretch. */
  hunk?: boolean
}

interface CodeViewProps {
  rows: readonly CodeRow[]
  wrap: boolean
  /** Another file begins at its left edge. */
  resetKey: string
  focusLine?: number
  footer?: ReactElement
}

const LINE = 20
const HUNK = 26
const NUMBER = 44
const SIGN = 20
const CODE_LEFT = 4
const CODE_RIGHT = 20
const CHARACTER = 7.23
/** A longer line is cut, or it would make the page as wide as itself. */
const WIDEST = 1000
const ROWS_ABOVE_FOCUS = 4
/** Where the header's fade ends. */
const BELOW_HEADER = 16
const END_ROOM = 40

export function CodeView({ rows, wrap, resetKey, focusLine, footer }: CodeViewProps) {
  const header = use(HeaderHeightContext) ?? 0
  const { bottom } = useSafeAreaInsets()
  const hasSigns = rows.some(({ sign }) => sign !== undefined)
  const scale = useCodeScale()
  const offsets = offsetsOf(rows, scale)
  const list = useRef<ListHandle<CodeRow>>(null)
  const focusIndex = focusLine ? rows.findIndex(({ number }) => number === focusLine) : -1
  const focusAt = focusIndex < 0 ? null : (offsets[Math.max(0, focusIndex - ROWS_ABOVE_FOCUS)] ?? 0)
  useEffect(() => {
    if (focusAt === null) return
    const timer = setTimeout(() => list.current?.scrollToOffset({ offset: focusAt, animated: false }), 50)
    return () => clearTimeout(timer)
  }, [focusAt])

  const pan = useSharedValue(0)
  const lines = (
    <List
      ref={list}
      data={rows}
      keyExtractor={(_, index) => String(index)}
      renderItem={({ item }) => <CodeLine row={item} wrap={wrap} hasSigns={hasSigns} pan={pan} />}
      // Wrapped lines are as high as they need.
      getItemLayout={
        wrap
          ? undefined
          : (_, index) => ({ index, offset: offsets[index] ?? 0, length: heightOf(rows[index], scale) })
      }
      initialNumToRender={60}
      maxToRenderPerBatch={60}
      windowSize={12}
      bounces={false}
      contentContainerStyle={{ paddingTop: header + BELOW_HEADER, paddingBottom: END_ROOM + bottom }}
      ListFooterComponent={footer}
      style={{ flex: 1 }}
    />
  )
  return wrap ? (
    lines
  ) : (
    <Panned key={resetKey} pan={pan} width={widthOf(rows, hasSigns) * scale}>
      {lines}
    </Panned>
  )
}

/** How much larger than designed the system's text size makes code: lines that don't wrap have to know their height. */
function useCodeScale(): number {
  return Math.min(useWindowDimensions().fontScale, MAX_FONT_SCALE)
}

function heightOf(row: CodeRow | undefined, scale: number): number {
  return (row?.hunk ? HUNK : LINE) * scale
}

function Panned(props: { pan: SharedValue<number>; width: number; children: ReactElement }) {
  const { pan, width, children } = props
  const least = useContentWidth()
  const onScroll = useAnimatedScrollHandler(({ contentOffset }) => {
    pan.value = contentOffset.x
  })
  return (
    <Animated.ScrollView
      horizontal
      tabIndex={0}
      bounces={false}
      directionalLockEnabled
      showsHorizontalScrollIndicator={false}
      scrollEventThrottle={16}
      onScroll={onScroll}
      contentContainerStyle={{ width: Math.max(least, width) }}
    >
      {children}
    </Animated.ScrollView>
  )
}

interface CodeLineProps {
  row: CodeRow
  wrap: boolean
  hasSigns: boolean
  pan: SharedValue<number>
}

const CodeLine = memo(function CodeLine({ row, wrap, hasSigns, pan }: CodeLineProps) {
  const styles = useStyles()
  // The numbers stay where they are while the code beside them is panned.
  const pinned = useAnimatedStyle(() => ({ transform: [{ translateX: wrap ? 0 : pan.value }] }))
  const { number, sign, tone, hunk, text } = row
  const scale = useCodeScale()
  const height = heightOf(row, scale)
  if (hunk) {
    return (
      <View style={[styles.hunk, { height }]}>
        <Animated.Text
          numberOfLines={1}
          maxFontSizeMultiplier={MAX_FONT_SCALE}
          style={[styles.hunkText, pinned]}
        >
          {text}
        </Animated.Text>
      </View>
    )
  }
  return (
    <View style={[styles.line, !wrap && [styles.single, { height }], tone && { backgroundColor: tone.row }]}>
      <Animated.View style={[styles.gutter, pinned]}>
        <View style={[styles.cells, tone && { backgroundColor: tone.gutter }]}>
          <Text
            maxFontSizeMultiplier={MAX_FONT_SCALE}
            style={[styles.number, { width: NUMBER * scale }, tone && { color: tone.fg }]}
          >
            {number}
          </Text>
          {hasSigns && (
            <Text maxFontSizeMultiplier={MAX_FONT_SCALE} style={[styles.sign, tone && { color: tone.fg }]}>
              {tone && sign}
            </Text>
          )}
        </View>
      </Animated.View>
      <Text
        selectable={isSelectable(text)}
        maxFontSizeMultiplier={MAX_FONT_SCALE}
        style={[styles.code, wrap && styles.wrapped]}
      >
        <Runs row={row} />
      </Text>
    </View>
  )
})

function Runs({ row: { text, runs } }: { row: CodeRow }) {
  const isLight = useScheme() === 'light'
  // An empty line keeps its height.
  if (!runs || runs.length === 0) return text ? <MarkedCode text={text} /> : ' '
  return runs.map((run, index) => {
    const dark: string | undefined = CODE_PALETTE[run.color]
    const color = isLight && dark ? (LIGHT_TWIN.get(dark) ?? dark) : dark
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a run has no other name than its place
      <Text key={index} style={{ color }}>
        <MarkedCode text={run.text} />
      </Text>
    )
  })
}

function offsetsOf(rows: readonly CodeRow[], scale: number): number[] {
  const offsets = [0]
  for (const row of rows) offsets.push((offsets.at(-1) ?? 0) + heightOf(row, scale))
  return offsets
}

/** The rest of a line that is cut anyway isn't looked at. */
const columnsOf = (text: string) => codeColumns(text.slice(0, WIDEST))

function widthOf(rows: readonly CodeRow[], hasSigns: boolean): number {
  const longest = rows.reduce((most, { text, hunk }) => Math.max(most, hunk ? 0 : columnsOf(text)), 0)
  return NUMBER + (hasSigns ? SIGN : 0) + CODE_LEFT + CODE_RIGHT + CHARACTER * Math.min(WIDEST, longest)
}

const MONO = { fontFamily: MONO_FONT, lineHeight: LINE } as const

const useStyles = themedStyles(colors => ({
  line: { flexDirection: 'row', minHeight: LINE },
  // Wide enough for its text; a line that is cut ends here, not on the next one.
  single: { overflow: 'hidden' },
  gutter: { zIndex: 1, backgroundColor: colors.sheet },
  cells: { flex: 1, flexDirection: 'row' },
  number: {
    ...MONO,
    paddingRight: 8,
    fontSize: 11,
    textAlign: 'right',
    color: colors.faint,
  },
  sign: { ...MONO, width: SIGN, fontSize: 12, textAlign: 'center' },
  code: { ...MONO, paddingLeft: CODE_LEFT, paddingRight: CODE_RIGHT, fontSize: 12, color: colors.content },
  wrapped: { flex: 1 },
  hunk: { justifyContent: 'center', paddingHorizontal: 12, backgroundColor: colors.fill },
  hunkText: { ...MONO, fontSize: 11, color: colors.muted },
}))

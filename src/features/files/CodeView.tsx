// Numbered lines of code: of a file, or of what was changed in one. Long lines wrap, or the code is panned beside
// numbers that stay.
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { memo, type ReactElement, use, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import {
  type LayoutChangeEvent,
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  type TextStyle,
  View,
} from 'react-native'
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
import { notCopied } from '@/ui/text/notCopied'
import { Text } from '@/ui/text/Text'
import { useFontScale } from '@/ui/text/useFontScale'
import { MAX_FONT_SCALE, themedStyles, useScheme } from '@/ui/theme/theme'
import { codeColumns, wrappedLines } from './codeColumns'

export interface CodeRow {
  /** Null on a line that has none. */
  number: number | null
  text: string
  /** Of a changed file: a line that came, went or stayed. */
  sign?: '+' | '−' | ' '
  tone?: RowTone
  /** The head of a changed stretch. */
  hunk?: boolean
}

type Runs = readonly CodeRun[] | undefined

interface CodeViewProps {
  rows: readonly CodeRow[]
  /** The colours of each row. They come bit by bit, and only the rows that get theirs are drawn again. */
  runs: readonly Runs[]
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
/** Four lines, of which wrapped code may take all for one. */
const ABOVE_FOCUS = 4 * LINE
/** Where the header's fade ends. */
const BELOW_HEADER = 16
const END_ROOM = 40

export function CodeView({ rows, runs, wrap, resetKey, focusLine, footer }: CodeViewProps) {
  const header = use(HeaderHeightContext) ?? 0
  const { bottom } = useSafeAreaInsets()
  const hasSigns = rows.some(({ sign }) => sign !== undefined)
  const scale = useFontScale()
  const { offsets, measure } = useRowOffsets(rows, wrap, hasSigns)
  const focusIndex = focusLine ? rows.findIndex(({ number }) => number === focusLine) : -1
  const focusAt = focusIndex < 0 ? null : Math.max(0, (offsets[focusIndex] ?? 0) - ABOVE_FOCUS * scale)
  const { list, onScroll } = useFocus(focusAt, wrap)

  const pan = useSharedValue(0)
  const lines = (
    <List
      ref={list}
      data={rows}
      keyExtractor={(_, index) => String(index)}
      renderItem={({ item, index }) => (
        <CodeLine
          row={item}
          runs={runs[index]}
          {...{ index, wrap, hasSigns, pan, measure }}
          counted={(offsets[index + 1] ?? 0) - (offsets[index] ?? 0)}
        />
      )}
      getItemLayout={(_, index) => {
        const offset = offsets[index] ?? 0
        return { index, offset, length: (offsets[index + 1] ?? offset) - offset }
      }}
      scrollEventThrottle={16}
      onScroll={onScroll}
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

function heightOf(row: CodeRow | undefined, scale: number): number {
  return (row?.hunk ? HUNK : LINE) * scale
}

const NONE: ReadonlyMap<number, number> = new Map()

/**
 * Where each row begins, and where the last one ends. Wrapped lines are as high as they need: counted from their text,
 * so that a far one can be reached at once, and corrected where the count proves wrong.
 */
function useRowOffsets(rows: readonly CodeRow[], wrap: boolean, hasSigns: boolean) {
  const scale = useFontScale()
  const width = useContentWidth()
  const room = Math.floor(((width - CODE_LEFT - CODE_RIGHT) / scale - gutterOf(hasSigns)) / CHARACTER)
  const [measured, setMeasured] = useState({ room, heights: NONE })
  const news = useRef<[index: number, height: number][]>([])
  const measure = useCallback(
    (index: number, height: number) => {
      news.current.push([index, height])
      if (news.current.length > 1) return
      // Rows that come together are told one by one, and each answer would reckon with all of them anew.
      requestAnimationFrame(() => {
        const told = news.current
        news.current = []
        setMeasured(now => ({
          room,
          heights: new Map([...(now.room === room ? now.heights : NONE), ...told]),
        }))
      })
    },
    [room],
  )
  const heights = measured.room === room ? measured.heights : NONE
  // Apart from the sums, which are made anew while one scrolls: a long file isn't counted again for them.
  const counted = useMemo(
    () => rows.map(row => heightOf(row, scale) * (wrap && !row.hunk ? wrappedLines(row.text, room) : 1)),
    [rows, scale, wrap, room],
  )
  const offsets = [0]
  let end = 0
  counted.forEach((height, index) => {
    end += (wrap && heights.get(index)) || height
    offsets.push(end)
  })
  return { offsets, measure }
}

/** Opens the list there, and keeps it there while wrapped lines prove higher than they were counted. */
function useFocus(focusAt: number | null, wrap: boolean) {
  const list = useRef<ListHandle<CodeRow>>(null)
  const jump = useRef({ wrap, to: null as number | null })
  const at = useRef(0)
  useEffect(() => {
    if (focusAt === null) return
    // Another way of wrapping is another list, which begins at its top.
    if (jump.current.wrap !== wrap) jump.current = { wrap, to: null }
    const { to } = jump.current
    if (to !== null && Math.abs(at.current - to) > 1) return
    const timer = setTimeout(() => {
      jump.current.to = focusAt
      list.current?.scrollToOffset({ offset: focusAt, animated: false })
    }, 50)
    return () => clearTimeout(timer)
  }, [focusAt, wrap])
  const onScroll = useCallback((event: NativeSyntheticEvent<NativeScrollEvent>) => {
    at.current = event.nativeEvent.contentOffset.y
  }, [])
  return { list, onScroll }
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
  runs: Runs
  index: number
  wrap: boolean
  hasSigns: boolean
  pan: SharedValue<number>
  /** The height that the list reckons with, and whom to tell of another one. */
  counted: number
  measure: (index: number, height: number) => void
}

const CodeLine = memo(function CodeLine(props: CodeLineProps) {
  const { row, runs, index, wrap, hasSigns, pan, counted, measure } = props
  const styles = useStyles()
  // The numbers stay where they are while the code beside them is panned.
  const pinned = useAnimatedStyle(() => ({ transform: [{ translateX: wrap ? 0 : pan.value }] }))
  const { number, sign, tone, hunk, text } = row
  const scale = useFontScale()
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
  const isCut = !wrap && text.length > WIDEST
  const onLayout = ({ nativeEvent: { layout } }: LayoutChangeEvent) => {
    if (Math.abs(layout.height - counted) > 0.5) measure(index, layout.height)
  }
  return (
    <View
      onLayout={wrap ? onLayout : undefined}
      style={[styles.line, !wrap && [styles.single, { height }], tone && { backgroundColor: tone.row }]}
    >
      <Animated.View style={[styles.gutter, notCopied(), pinned]}>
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
        // A long word would go to a next line, which nobody sees.
        numberOfLines={isCut ? 1 : undefined}
        style={[styles.code, wrap && styles.wrapped, isCut && AS_ONE]}
      >
        <Colored text={text} runs={runs} />
      </Text>
    </View>
  )
})

/** Windows ends its lines with one more character. An iPhone would begin another line there. */
const withoutReturn = (text: string) => (text.endsWith('\r') ? text.slice(0, -1) : text)

function Colored({ text: written, runs }: { text: string; runs: Runs }) {
  const isLight = useScheme() === 'light'
  const text = withoutReturn(written)
  // An empty line keeps its height.
  if (!text) return ' '
  if (!runs || runs.length === 0) return <MarkedCode text={text} />
  return runs.map((run, index) => {
    const dark: string | undefined = CODE_PALETTE[run.color]
    const color = isLight && dark ? (LIGHT_TWIN.get(dark) ?? dark) : dark
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a run has no other name than its place
      <Text key={index} style={{ color }}>
        <MarkedCode text={index === runs.length - 1 ? withoutReturn(run.text) : run.text} />
      </Text>
    )
  })
}

const gutterOf = (hasSigns: boolean) => NUMBER + (hasSigns ? SIGN : 0)

/** The rest of a line that is cut anyway isn't looked at. */
const columnsOf = (text: string) => codeColumns(text.slice(0, WIDEST))

function widthOf(rows: readonly CodeRow[], hasSigns: boolean): number {
  const longest = rows.reduce((most, { text, hunk }) => Math.max(most, hunk ? 0 : columnsOf(text)), 0)
  return gutterOf(hasSigns) + CODE_LEFT + CODE_RIGHT + CHARACTER * Math.min(WIDEST, longest)
}

/** A browser would draw the blanks of a single line as one. */
const AS_ONE = { whiteSpace: 'pre' } as TextStyle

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
  wrapped: { flex: 1, minWidth: 0 },
  hunk: { justifyContent: 'center', paddingHorizontal: 12, backgroundColor: colors.fill },
  hunkText: { ...MONO, fontSize: 11, color: colors.muted },
}))

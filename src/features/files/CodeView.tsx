// Shows numbered lines of code, from a file or a diff. Long lines either wrap, or the code scrolls sideways while the
// line numbers stay in place.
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
import {
  CodeShowingInvisibleCharacters,
  canSelectCodeLine,
} from '@/features/code/CodeShowingInvisibleCharacters'
import { CODE_PALETTE, type CodeRun, LIGHT_TWIN } from '@/features/code/codeHighlight'
import type { RowTone } from '@/features/code/diffRowColors'
import { useContentWidth } from '@/features/shell/drawer/contentPane'
import Animated, {
  type SharedValue,
  useAnimatedScrollHandler,
  useAnimatedStyle,
  useSharedValue,
} from '@/platform/motion'
import { List, type ListHandle } from '@/ui/lists/List'
import { MONO_FONT } from '@/ui/text/fonts'
import { Text } from '@/ui/text/Text'
import { unselectableStyle } from '@/ui/text/unselectableStyle'
import { useFontScale } from '@/ui/text/useFontScale'
import { MAX_FONT_SCALE, themedStyles, useScheme } from '@/ui/theme/theme'
import { useStableCallback } from '@/ui/useStableCallback'
import { countMonospaceColumns, countWrappedLines } from './countMonospaceColumns'

export interface CodeRow {
  /** Null for hunk headers. */
  number: number | null
  text: string
  /** In a diff: whether the line was added, removed or not changed. */
  sign?: '+' | '−' | ' '
  tone?: RowTone
  isHunkHeader?: boolean
}

type LineRuns = readonly CodeRun[] | undefined

interface CodeViewProps {
  rows: readonly CodeRow[]
  /** The colored pieces of each row. They arrive in batches, and only rows whose pieces have arrived are redrawn. */
  runs: readonly LineRuns[]
  wrap: boolean
  /** When this changes, the horizontal scroll position is reset. */
  resetKey: string
  focusLine?: number
  footer?: ReactElement
}

const LINE_HEIGHT = 20
const HUNK_HEIGHT = 26
const NUMBER_WIDTH = 44
const SIGN_WIDTH = 20
const CODE_PADDING_LEFT = 4
const CODE_PADDING_RIGHT = 20
const CHAR_WIDTH = 7.23
/**
 * Lines that don't wrap are cut off after this many characters. Otherwise a single long line could make the page
 * extremely wide.
 */
const MAX_LINE_CHARS = 1000
/** Space above the line that the view scrolls to, so that the four lines before it stay visible. */
const SPACE_ABOVE_FOCUS = 4 * LINE_HEIGHT
/** The header fades out over this height, so the first line starts below it. */
const HEADER_FADE_HEIGHT = 16
const BOTTOM_PADDING = 40

export function CodeView({ rows, runs, wrap, resetKey, focusLine, footer }: CodeViewProps) {
  const header = use(HeaderHeightContext) ?? 0
  const { bottom } = useSafeAreaInsets()
  const hasSigns = rows.some(({ sign }) => sign !== undefined)
  const scale = useFontScale()
  const { offsets, measure, width, measureWidth } = useRowOffsets(rows, wrap, hasSigns)
  const focusIndex = focusLine ? rows.findIndex(({ number }) => number === focusLine) : -1
  const focusOffset = Math.max(0, (offsets[focusIndex] ?? 0) - SPACE_ABOVE_FOCUS * scale)
  const { list, onScroll } = useScrollPosition({ offsets, focusOffset, wrapWidth: wrap ? width : null })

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
          estimatedHeight={(offsets[index + 1] ?? 0) - (offsets[index] ?? 0)}
        />
      )}
      getItemLayout={(_, index) => {
        const offset = offsets[index] ?? 0
        return { index, offset, length: (offsets[index + 1] ?? offset) - offset }
      }}
      scrollEventThrottle={16}
      onScroll={onScroll}
      onLayout={wrap ? measureWidth : undefined}
      initialNumToRender={60}
      maxToRenderPerBatch={60}
      windowSize={12}
      bounces={false}
      contentContainerStyle={{
        paddingTop: header + HEADER_FADE_HEIGHT,
        paddingBottom: BOTTOM_PADDING + bottom,
      }}
      ListFooterComponent={footer}
      style={{ flex: 1 }}
    />
  )
  return wrap ? (
    lines
  ) : (
    <HorizontalScroller key={resetKey} pan={pan} width={codeWidth(rows, hasSigns) * scale}>
      {lines}
    </HorizontalScroller>
  )
}

function rowHeight(row: CodeRow | undefined, scale: number): number {
  return (row?.isHunkHeader ? HUNK_HEIGHT : LINE_HEIGHT) * scale
}

const NO_HEIGHTS: ReadonlyMap<number, number> = new Map()

/**
 * Computes where each row begins and where the last one ends. The heights of wrapped rows are estimated until they are
 * measured, so that the list can jump to a distant row at once.
 */
function useRowOffsets(rows: readonly CodeRow[], wrap: boolean, hasSigns: boolean) {
  const scale = useFontScale()
  // Rounded, because phones measure the list less exactly than the window.
  const contentWidth = Math.round(useContentWidth())
  const [width, setWidth] = useState(contentWidth)
  const measureWidth = ({ nativeEvent: { layout } }: LayoutChangeEvent) => {
    // In browsers, the width is 0 while another page covers this one.
    if (layout.width > 0) setWidth(Math.round(layout.width))
  }
  // Number of characters that fit on one line.
  const room = Math.floor(
    ((width - CODE_PADDING_LEFT - CODE_PADDING_RIGHT) / scale - gutterWidth(hasSigns)) / CHAR_WIDTH,
  )
  const [measured, setMeasured] = useState({ room, heights: NO_HEIGHTS })
  const newHeights = useRef<[index: number, height: number][]>([])
  const measure = useCallback(
    (index: number, height: number) => {
      newHeights.current.push([index, height])
      if (newHeights.current.length > 1) return
      // Rows that appear together report their heights one by one. Apply them in one batch, because each update
      // computes all offsets again.
      requestAnimationFrame(() => {
        const batch = newHeights.current
        newHeights.current = []
        setMeasured(now => ({
          room,
          heights: new Map([...(now.room === room ? now.heights : NO_HEIGHTS), ...batch]),
        }))
      })
    },
    [room],
  )
  const heights = measured.room === room ? measured.heights : NO_HEIGHTS
  // Memoized separately from the offsets below, which change while the user scrolls. Estimating a long file again each
  // time would be slow.
  const estimatedHeights = useMemo(
    () =>
      rows.map(
        row => rowHeight(row, scale) * (wrap && !row.isHunkHeader ? countWrappedLines(row.text, room) : 1),
      ),
    [rows, scale, wrap, room],
  )
  const offsets = [0]
  let end = 0
  estimatedHeights.forEach((height, index) => {
    end += (wrap && heights.get(index)) || height
    offsets.push(end)
  })
  return { offsets, measure, width, measureWidth }
}

interface ScrollPositionOptions {
  offsets: readonly number[]
  focusOffset: number
  /** The width at which lines wrap. Null if they don't wrap. */
  wrapWidth: number | null
}

/**
 * Scrolls the list to `focusOffset`. When lines wrap differently, for example after the phone was rotated, scrolls to
 * the row that was at the top. Scrolls again if measured rows change that position, unless the user has scrolled away.
 */
function useScrollPosition({ offsets, focusOffset, wrapWidth }: ScrollPositionOptions) {
  const list = useRef<ListHandle<CodeRow>>(null)
  /** The last scroll position, and the offsets of the rows at that time. */
  const position = useRef({ y: 0, offsets })
  /** Where the list last scrolled to by itself. `row` is null if that was `focusOffset`. */
  const lastJump = useRef({ wrapWidth, row: null as number | null, y: 0 })
  useEffect(() => {
    const jump = lastJump.current
    const { y, offsets: previousOffsets } = position.current
    const hasScrolledAway = Math.abs(y - jump.y) > 1
    const wrapsDifferently = wrapWidth !== jump.wrapWidth
    if (hasScrolledAway && !wrapsDifferently) return
    const row = hasScrolledAway ? previousOffsets.findLastIndex(offset => offset <= y + 1) : jump.row
    const target = row === null ? focusOffset : (offsets[row] ?? 0)
    if (target === jump.y && !wrapsDifferently) return
    const timer = setTimeout(() => {
      lastJump.current = { wrapWidth, row, y: target }
      list.current?.scrollToOffset({ offset: target, animated: false })
    }, 50)
    return () => clearTimeout(timer)
  }, [offsets, focusOffset, wrapWidth])
  const onScroll = useStableCallback(({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
    const { wrapWidth: lastWidth } = lastJump.current
    // After a rotation, the position is meaningless until the list has returned to its row.
    if (lastWidth !== null && Math.abs(nativeEvent.layoutMeasurement.width - lastWidth) > 1) return
    position.current = { y: nativeEvent.contentOffset.y, offsets }
  })
  return { list, onScroll }
}

function HorizontalScroller(props: { pan: SharedValue<number>; width: number; children: ReactElement }) {
  const { pan, width, children } = props
  const minWidth = useContentWidth()
  // The previous scroll view may have been scrolled sideways. A new one starts at 0.
  useEffect(() => {
    pan.value = 0
  }, [pan])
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
      contentContainerStyle={{ width: Math.max(minWidth, width) }}
    >
      {children}
    </Animated.ScrollView>
  )
}

interface CodeLineProps {
  row: CodeRow
  runs: LineRuns
  index: number
  wrap: boolean
  hasSigns: boolean
  /** How far the code is scrolled sideways. */
  pan: SharedValue<number>
  /** The height that the list assumes. If the row's real height differs, the row passes it to `measure`. */
  estimatedHeight: number
  measure: (index: number, height: number) => void
}

const CodeLine = memo(function CodeLine(props: CodeLineProps) {
  const { row, runs, index, wrap, hasSigns, pan, estimatedHeight, measure } = props
  const styles = useStyles()
  // Keeps the line number in place while the code scrolls sideways.
  const pinnedStyle = useAnimatedStyle(() => ({ transform: [{ translateX: wrap ? 0 : pan.value }] }))
  const { number, sign, tone, isHunkHeader, text } = row
  const scale = useFontScale()
  const height = rowHeight(row, scale)
  if (isHunkHeader) {
    return (
      <View style={[styles.hunk, { height }]}>
        <Animated.Text
          numberOfLines={1}
          maxFontSizeMultiplier={MAX_FONT_SCALE}
          style={[styles.hunkText, pinnedStyle]}
        >
          {text}
        </Animated.Text>
      </View>
    )
  }
  const isTruncated = !wrap && text.length > MAX_LINE_CHARS
  const onLayout = ({ nativeEvent: { layout } }: LayoutChangeEvent) => {
    if (Math.abs(layout.height - estimatedHeight) > 0.5) measure(index, layout.height)
  }
  return (
    <View
      onLayout={wrap ? onLayout : undefined}
      style={[styles.line, !wrap && [styles.single, { height }], tone && { backgroundColor: tone.row }]}
    >
      <Animated.View style={[styles.gutter, unselectableStyle(), pinnedStyle]}>
        <View style={[styles.cells, tone && { backgroundColor: tone.gutter }]}>
          <Text
            maxFontSizeMultiplier={MAX_FONT_SCALE}
            style={[styles.number, { width: NUMBER_WIDTH * scale }, tone && { color: tone.fg }]}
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
        selectable={canSelectCodeLine(text)}
        maxFontSizeMultiplier={MAX_FONT_SCALE}
        // A long word would otherwise move to a second line, which is hidden.
        numberOfLines={isTruncated ? 1 : undefined}
        style={[styles.code, wrap && styles.wrapped, isTruncated && PRESERVE_SPACES]}
      >
        <ColoredLine text={text} runs={runs} />
      </Text>
    </View>
  )
})

/** Lines from Windows files end with a carriage return. On iOS, it would start another line. */
const removeCarriageReturn = (text: string) => (text.endsWith('\r') ? text.slice(0, -1) : text)

function ColoredLine({ text: rawText, runs }: { text: string; runs: LineRuns }) {
  const isLight = useScheme() === 'light'
  const text = removeCarriageReturn(rawText)
  // The space gives an empty line its height.
  if (!text) return ' '
  if (!runs || runs.length === 0) return <CodeShowingInvisibleCharacters text={text} />
  return runs.map((run, index) => {
    const dark: string | undefined = CODE_PALETTE[run.color]
    const color = isLight && dark ? (LIGHT_TWIN.get(dark) ?? dark) : dark
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: runs have no ids
      <Text key={index} style={{ color }}>
        <CodeShowingInvisibleCharacters
          text={index === runs.length - 1 ? removeCarriageReturn(run.text) : run.text}
        />
      </Text>
    )
  })
}

const gutterWidth = (hasSigns: boolean) => NUMBER_WIDTH + (hasSigns ? SIGN_WIDTH : 0)

/** Characters after `MAX_LINE_CHARS` are cut off, so they don't need to be measured. */
const visibleColumns = (text: string) => countMonospaceColumns(text.slice(0, MAX_LINE_CHARS))

function codeWidth(rows: readonly CodeRow[], hasSigns: boolean): number {
  const maxColumns = rows.reduce(
    (max, { text, isHunkHeader }) => Math.max(max, isHunkHeader ? 0 : visibleColumns(text)),
    0,
  )
  return (
    gutterWidth(hasSigns) +
    CODE_PADDING_LEFT +
    CODE_PADDING_RIGHT +
    CHAR_WIDTH * Math.min(MAX_LINE_CHARS, maxColumns)
  )
}

/** Browsers would otherwise collapse repeated spaces in a line with `numberOfLines={1}`. */
const PRESERVE_SPACES = { whiteSpace: 'pre' } as TextStyle

const MONO_STYLE = { fontFamily: MONO_FONT, lineHeight: LINE_HEIGHT } as const

const useStyles = themedStyles(colors => ({
  line: { flexDirection: 'row', minHeight: LINE_HEIGHT },
  // Clips lines that are longer than `MAX_LINE_CHARS`. All others fit.
  single: { overflow: 'hidden' },
  gutter: { zIndex: 1, backgroundColor: colors.sheet },
  cells: { flex: 1, flexDirection: 'row' },
  number: {
    ...MONO_STYLE,
    paddingRight: 8,
    fontSize: 11,
    textAlign: 'right',
    color: colors.faint,
  },
  sign: { ...MONO_STYLE, width: SIGN_WIDTH, fontSize: 12, textAlign: 'center' },
  code: {
    ...MONO_STYLE,
    paddingLeft: CODE_PADDING_LEFT,
    paddingRight: CODE_PADDING_RIGHT,
    fontSize: 12,
    color: colors.content,
  },
  wrapped: { flex: 1, minWidth: 0 },
  hunk: { justifyContent: 'center', paddingHorizontal: 12, backgroundColor: colors.fill },
  hunkText: { ...MONO_STYLE, fontSize: 11, color: colors.muted },
}))

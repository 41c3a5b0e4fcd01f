// The scroll view of a chat. Keeps the visible rows in place when rows above them change, moves up with the keyboard
// while it is at its end, and can reserve empty space below the rows.
import { type ComponentRef, type ReactNode, type Ref, useEffect, useImperativeHandle, useRef } from 'react'
import {
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  Platform,
  type ScrollView,
  View,
} from 'react-native'
import { KeyboardChatScrollView, KeyboardController } from 'react-native-keyboard-controller'
import { IsScrollPinnedToEndContext } from './isScrollPinnedToEndContext'
import { makeMutable, type SharedValue, useSharedValue } from './motion'

export interface ChatScrollViewHandle {
  scrollTo(y: number, animated: boolean): void
}

export interface ChatScrollViewProps {
  ref?: Ref<ChatScrollViewHandle>
  /** The rows. They must be direct children, because the scroll view needs them to keep its position. */
  children: ReactNode
  paddingTop: number
  paddingBottom: number
  /** Whether content that doesn't fill the screen is aligned to the bottom. */
  isBottomAligned: boolean
  /** Height of the empty space below the content. */
  slack: SharedValue<number>
  /**
   * How much taller the composer is than usual, for example because it contains several lines. It covers this much more
   * of the content.
   */
  composerGrowth?: SharedValue<number>
  /** The height below the composer that the keyboard may cover before the content has to move up. */
  keyboardOffset: number
  /** Reports the height of the scroll view, and the actual height of the empty space below the content. */
  onMeasure: (measures: { viewport?: number; inset?: number }) => void
  onScroll: (y: number) => void
  /** Called when the user touches the list. */
  onPress: () => void
  /** Called when the user starts to scroll. `onScrollEnd` is called when the list has stopped moving. */
  onDragStart: () => void
  onScrollEnd: () => void
  /** Whether the list is at its end and follows new content there. */
  isPinnedToEnd: () => boolean
}

const NO_GROWTH = makeMutable(0)
const SCROLL_THROTTLE_MS = 100
/** If no momentum scrolling starts within this time after a drag, the list has stopped moving. */
const MOMENTUM_WAIT_MS = 80
/** By this time, the keyboard of the previous page has closed. */
const KEYBOARD_CLOSE_MS = 500

export function ChatScrollView(props: ChatScrollViewProps) {
  const { ref, children, paddingTop, paddingBottom, isBottomAligned } = props
  const { slack, composerGrowth = NO_GROWTH, keyboardOffset } = props
  const { onMeasure, onScroll, onPress, onDragStart, onScrollEnd } = props
  const scroll = useRef<ComponentRef<typeof ScrollView>>(null)
  const endTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useImperativeHandle(ref, () => ({
    scrollTo: (y, animated) => scroll.current?.scrollTo({ y, animated }),
  }))
  /** Also called at the end of each movement, because scroll events are throttled and may miss the final position. */
  const reportPosition = (event: NativeSyntheticEvent<NativeScrollEvent>) =>
    onScroll(event.nativeEvent.contentOffset.y)
  const startDrag = () => {
    clearTimeout(endTimer.current)
    onDragStart()
  }
  return (
    <KeyboardChatScrollView
      ref={scroll}
      freeze={useFreezeWhileKeyboardCloses()}
      automaticallyAdjustContentInsets={false}
      contentInsetAdjustmentBehavior="never"
      keyboardDismissMode="interactive"
      keyboardLiftBehavior="whenAtEnd"
      keyboardShouldPersistTaps="handled"
      maintainVisibleContentPosition={{ minIndexForVisible: 0 }}
      scrollEventThrottle={SCROLL_THROTTLE_MS}
      showsVerticalScrollIndicator={false}
      offset={keyboardOffset}
      extraContentPadding={composerGrowth}
      blankSpace={slack}
      contentContainerStyle={{ paddingTop, paddingBottom, ...(isBottomAligned && ALIGN_BOTTOM) }}
      onContentInsetChange={({ bottom }) => onMeasure({ inset: bottom })}
      onLayout={event => onMeasure({ viewport: event.nativeEvent.layout.height })}
      onScroll={reportPosition}
      onTouchStart={onPress}
      onScrollBeginDrag={startDrag}
      onMomentumScrollBegin={() => clearTimeout(endTimer.current)}
      onScrollEndDrag={event => {
        reportPosition(event)
        endTimer.current = setTimeout(onScrollEnd, MOMENTUM_WAIT_MS)
      }}
      onMomentumScrollEnd={event => {
        reportPosition(event)
        onScrollEnd()
      }}
    >
      <IsScrollPinnedToEndContext value={props.isPinnedToEnd}>{children}</IsScrollPinnedToEndContext>
    </KeyboardChatScrollView>
  )
}

/**
 * Freezes the list while the keyboard of the previous page closes, for example after a search. The keyboard would
 * otherwise scroll the list to its start.
 */
function useFreezeWhileKeyboardCloses(): SharedValue<boolean> {
  const isFrozen = useSharedValue(KeyboardController.isVisible())
  useEffect(() => {
    const timer = setTimeout(() => isFrozen.set(false), KEYBOARD_CLOSE_MS)
    return () => clearTimeout(timer)
  }, [isFrozen])
  return isFrozen
}

const ALIGN_BOTTOM = { flexGrow: 1, justifyContent: 'flex-end' } as const

export interface ChatScrollViewRowProps {
  children?: ReactNode
  testID?: string
  /** In a wider window, the row is centered. */
  maxWidth: number
  /** Browsers don't report the width, because they keep the visible text in place by themselves. */
  onHeight: (height: number, width?: number) => void
}

/** Must be a direct child of the scroll view, which needs its rows to keep its position. */
export function ChatScrollViewRow({ children, testID, maxWidth, onHeight }: ChatScrollViewRowProps) {
  return (
    <View
      testID={testID}
      style={[CENTERED, { maxWidth }]}
      collapsable={false}
      onLayout={({ nativeEvent: { layout } }) => onHeight(layout.height, layout.width)}
    >
      {children}
    </View>
  )
}

const CENTERED = { width: '100%', alignSelf: 'center' } as const

/** Calls `callback` when a layout that was just measured is visible. This takes one frame on Android and two on iOS. */
export function whenLayoutApplied(callback: () => void): () => void {
  let frame = requestAnimationFrame(() => {
    if (Platform.OS === 'android') callback()
    else frame = requestAnimationFrame(callback)
  })
  return () => cancelAnimationFrame(frame)
}

/**
 * On phones, the scroll view only keeps rows in place, but not the text within a row whose lines are wrapped again.
 */
export const hasAutomaticScrollAnchoring = false

// The scroll view under a conversation. Its content stays where it is when rows are added or change above, it
// rises with the keyboard while it is at its end, and it can keep free room below.
import { type ComponentRef, type ReactNode, type Ref, useEffect, useImperativeHandle, useRef } from 'react'
import {
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  Platform,
  type ScrollView,
  View,
} from 'react-native'
import { KeyboardChatScrollView, KeyboardController } from 'react-native-keyboard-controller'
import { makeMutable, type SharedValue, useSharedValue } from './motion'
import { IsPagePinnedToEndContext } from './pageStaysAtEnd'

export interface ChatScrollViewHandle {
  scrollTo(y: number, animated: boolean): void
}

export interface ChatScrollViewProps {
  ref?: Ref<ChatScrollViewHandle>
  /** `ChatRow`s and nothing else. */
  children: ReactNode
  paddingTop: number
  paddingBottom: number
  /** Content that doesn't fill the screen stands at its bottom. */
  standsAtBottom: boolean
  /** Free room below the content. */
  slack: SharedValue<number>
  /** How much taller than at rest the composer is, which covers the content's end. */
  composerGrowth?: SharedValue<number>
  /** What of the keyboard's height covers nothing. */
  keyboardOffset: number
  /** The height of the scroll view, and the room below the content that it keeps in fact. */
  onMeasure: (measures: { viewport?: number; inset?: number }) => void
  onScroll: (y: number) => void
  /** A person touches something in the list. */
  onPress: () => void
  /** A person moves the list; `onScrollEnd` tells that it stands still again. */
  onDragStart: () => void
  onScrollEnd: () => void
  /** It stands at its end, and follows what comes there. */
  isStayingAtEnd: () => boolean
}

const NO_GROWTH = makeMutable(0)
const SCROLL_THROTTLE_MS = 100
/** A drag without momentum has ended after this. */
const MOMENTUM_WAIT_MS = 80
/** By then the keyboard of the page before has gone. */
const KEYBOARD_CLOSE_MS = 500

export function ChatScrollView(props: ChatScrollViewProps) {
  const { ref, children, paddingTop, paddingBottom, standsAtBottom } = props
  const { slack, composerGrowth = NO_GROWTH, keyboardOffset } = props
  const { onMeasure, onScroll, onPress, onDragStart, onScrollEnd } = props
  const scroll = useRef<ComponentRef<typeof ScrollView>>(null)
  const endTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useImperativeHandle(ref, () => ({
    scrollTo: (y, animated) => scroll.current?.scrollTo({ y, animated }),
  }))
  /** Also at the end of each movement: scroll events are told too seldom for that. */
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
      contentContainerStyle={{ paddingTop, paddingBottom, ...(standsAtBottom && ALIGN_BOTTOM) }}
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
      <IsPagePinnedToEndContext value={props.isStayingAtEnd}>{children}</IsPagePinnedToEndContext>
    </KeyboardChatScrollView>
  )
}

/** On its way down, the keyboard of a search that led here would take the list along to its start. */
function useFreezeWhileKeyboardCloses(): SharedValue<boolean> {
  const isFrozen = useSharedValue(KeyboardController.isVisible())
  useEffect(() => {
    const timer = setTimeout(() => isFrozen.set(false), KEYBOARD_CLOSE_MS)
    return () => clearTimeout(timer)
  }, [isFrozen])
  return isFrozen
}

const ALIGN_BOTTOM = { flexGrow: 1, justifyContent: 'flex-end' } as const

export interface ChatRowProps {
  children?: ReactNode
  testID?: string
  /** In a wider window it stands in the middle. */
  maxWidth: number
  onHeight: (height: number) => void
}

/** A direct child of the scroll view, which holds its place by them. */
export function ChatRow({ children, testID, maxWidth, onHeight }: ChatRowProps) {
  return (
    <View
      testID={testID}
      style={[CENTERED, { maxWidth }]}
      collapsable={false}
      onLayout={event => onHeight(event.nativeEvent.layout.height)}
    >
      {children}
    </View>
  )
}

const CENTERED = { width: '100%', alignSelf: 'center' } as const

/** What was just measured is on the display one frame later on Android, two on iOS. */
export function whenLayoutVisible(callback: () => void): () => void {
  let frame = requestAnimationFrame(() => {
    if (Platform.OS === 'android') callback()
    else frame = requestAnimationFrame(callback)
  })
  return () => cancelAnimationFrame(frame)
}

export const chatScrollKeepsPosition = false

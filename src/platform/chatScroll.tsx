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
import { StaysAtEnd } from './staysAtEnd'

export interface ChatScrollHandle {
  scrollTo(y: number, animated: boolean): void
}

export interface ChatScrollProps {
  ref?: Ref<ChatScrollHandle>
  /** `ChatRow`s and nothing else. */
  children: ReactNode
  paddingTop: number
  paddingBottom: number
  /** Content that doesn't fill the screen stands at its bottom. */
  standsAtBottom: boolean
  /** Free room below the content. */
  slack: SharedValue<number>
  /** How much taller than at rest the composer is, which covers the content's end. */
  growth?: SharedValue<number>
  /** What of the keyboard's height covers nothing. */
  keyboardOffset: number
  /** The height of the scroll view, and the room below the content that it keeps in fact. */
  onMeasure: (measures: { viewport?: number; inset?: number }) => void
  onScroll: (y: number) => void
  /** A person touches something in the list. */
  onPressed: () => void
  /** A person moves the list; `onRested` tells that it stands still again. */
  onTaken: () => void
  onRested: () => void
  /** It stands at its end, and follows what comes there. */
  staysAtEnd: () => boolean
}

const NONE = makeMutable(0)
const SCROLL_EVENT_MS = 100
/** A drag without momentum has ended after this. */
const REST_MS = 80
/** By then the keyboard of the page before has gone. */
const KEYBOARD_GONE_MS = 500

export function ChatScrollView(props: ChatScrollProps) {
  const { ref, children, paddingTop, paddingBottom, standsAtBottom } = props
  const { slack, growth = NONE, keyboardOffset } = props
  const { onMeasure, onScroll, onPressed, onTaken, onRested } = props
  const scroll = useRef<ComponentRef<typeof ScrollView>>(null)
  const rest = useRef<ReturnType<typeof setTimeout>>(undefined)
  useImperativeHandle(ref, () => ({
    scrollTo: (y, animated) => scroll.current?.scrollTo({ y, animated }),
  }))
  /** Also at the end of each movement: scroll events are told too seldom for that. */
  const tellPlace = (event: NativeSyntheticEvent<NativeScrollEvent>) =>
    onScroll(event.nativeEvent.contentOffset.y)
  const take = () => {
    clearTimeout(rest.current)
    onTaken()
  }
  return (
    <KeyboardChatScrollView
      ref={scroll}
      freeze={useEarlierKeyboard()}
      automaticallyAdjustContentInsets={false}
      contentInsetAdjustmentBehavior="never"
      keyboardDismissMode="interactive"
      keyboardLiftBehavior="whenAtEnd"
      keyboardShouldPersistTaps="handled"
      maintainVisibleContentPosition={{ minIndexForVisible: 0 }}
      scrollEventThrottle={SCROLL_EVENT_MS}
      showsVerticalScrollIndicator={false}
      offset={keyboardOffset}
      extraContentPadding={growth}
      blankSpace={slack}
      contentContainerStyle={{ paddingTop, paddingBottom, ...(standsAtBottom && AT_BOTTOM) }}
      onContentInsetChange={({ bottom }) => onMeasure({ inset: bottom })}
      onLayout={event => onMeasure({ viewport: event.nativeEvent.layout.height })}
      onScroll={tellPlace}
      onTouchStart={onPressed}
      onScrollBeginDrag={take}
      onMomentumScrollBegin={() => clearTimeout(rest.current)}
      onScrollEndDrag={event => {
        tellPlace(event)
        rest.current = setTimeout(onRested, REST_MS)
      }}
      onMomentumScrollEnd={event => {
        tellPlace(event)
        onRested()
      }}
    >
      <StaysAtEnd value={props.staysAtEnd}>{children}</StaysAtEnd>
    </KeyboardChatScrollView>
  )
}

/** On its way down, the keyboard of a search that led here would take the list along to its start. */
function useEarlierKeyboard(): SharedValue<boolean> {
  const isThere = useSharedValue(KeyboardController.isVisible())
  useEffect(() => {
    const timer = setTimeout(() => isThere.set(false), KEYBOARD_GONE_MS)
    return () => clearTimeout(timer)
  }, [isThere])
  return isThere
}

const AT_BOTTOM = { flexGrow: 1, justifyContent: 'flex-end' } as const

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
      style={[IN_MIDDLE, { maxWidth }]}
      collapsable={false}
      onLayout={event => onHeight(event.nativeEvent.layout.height)}
    >
      {children}
    </View>
  )
}

const IN_MIDDLE = { width: '100%', alignSelf: 'center' } as const

/** What was just measured is on the display one frame later on Android, two on iOS. */
export function whenLaidOut(run: () => void): () => void {
  let frame = requestAnimationFrame(() => {
    if (Platform.OS === 'android') run()
    else frame = requestAnimationFrame(run)
  })
  return () => cancelAnimationFrame(frame)
}

export const keepsWords = false

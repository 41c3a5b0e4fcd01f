// Ties a list to its placement: tells it what is drawn, and carries out what it decides.

import { useIsFocused } from 'expo-router'
import { use, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { outgoingContent } from '@/features/sessions/outgoing'
import { updateJumpButton, useJumpButtonTarget, useJumpToEnd } from '@/features/shell/frame/jumpToEnd'
import { ComposerGrowthContext, useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { type ChatScrollViewHandle, chatScrollKeepsPosition, whenLayoutVisible } from '@/platform/chatScroll'
import { onKeyboardEvent } from '@/platform/keyboard'
import { useSharedValue } from '@/platform/motion'
import { isAppActive, onAppActiveChange } from '@/ui/activity/appActive'
import { createScrollActivityHandlers } from '@/ui/activity/scrollActivity'
import { useLatestWhile } from '@/ui/useLatestWhile'
import { isOnComputer } from '../menus/messageRules'
import type {
  ChatScrollConditions,
  RememberedScroll,
  ScrollAnchorMessage,
  TranscriptScrollTarget,
  TurnIdRange,
} from './initialScroll'
import { type ScrollViewOperations, TranscriptScrollController } from './scrollController'
import { useListRevealAnimation } from './useListRevealAnimation'
import { type TranscriptListEntry, useRenderedTurns } from './useRenderedTurns'

/** Below the last turn, above what the frame keeps free. */
const END_PADDING = 32

interface ScrollControllerOptions extends ChatScrollConditions {
  /** Oldest first. */
  turns: readonly TranscriptListEntry[]
  /** Where the list opens, and whether nothing has to be found for that. */
  to: TranscriptScrollTarget
  isInstant?: boolean
  /** Those that fill the screen there. */
  getInitialRange: (to: TranscriptScrollTarget) => TurnIdRange | null
  anchor: ScrollAnchorMessage | undefined
  /** Another one is news for whoever reads further up. */
  newestEntry: object | undefined
  /** More room at the top, for what floats over the list there. */
  extraTopPadding?: number
  hasOlder?: boolean
  onNearStart?: () => void
  onDragStart?: () => void
  onLeave?: (left: Omit<RememberedScroll, 'tailSig'>) => void
}

export function useScrollController(input: ScrollControllerOptions) {
  const { turns, to, isInstant = false, anchor, newestEntry, busy, agent } = input
  const { extraTopPadding = 0, hasOlder = false } = input
  const { range, ...drawn } = useRenderedTurns(turns, to, input.getInitialRange)
  const focused = useIsFocused()
  // A page over the list takes other room, and no browser holds the place in a list that isn't displayed.
  const { top, bottom, keyboardOffset, extraContentPadding } = useLatestWhile(useSessionInsets(), focused)
  const paddingTop = top + extraTopPadding
  const paddingBottom = bottom + END_PADDING
  // A chat with a Tarnbot always does; others while there is more above what is drawn.
  const standsAtBottom = agent || hasOlder || range.start > 0
  const appearing = useListRevealAnimation(isInstant)
  const scroll = useRef<ChatScrollViewHandle>(null)
  const slack = useSharedValue(0)
  const jump = useJumpToEnd()

  const latest = useRef({ input, drawn, jump, focused })
  useLayoutEffect(() => {
    latest.current = { input, drawn, jump, focused }
  })
  const [scrollController] = useState(() => {
    const view: ScrollViewOperations = {
      scrollTo: (y, animated) => scroll.current?.scrollTo(y, animated),
      setSlack: points => slack.set(Math.max(0, points)),
      whenLaidOut: whenLayoutVisible,
      keepsScrollPosition: chatScrollKeepsPosition,
      isJustWritten: id =>
        !isOnComputer(id) && outgoingContent.outbox.isRecentlyWritten(id.split(':')[1] ?? ''),
      reveal: appearing.reveal,
      renderMore: side => latest.current.drawn.renderMore(side),
      shiftRange: (...step) => latest.current.drawn.shiftRange(...step),
      renderAround(to) {
        appearing.hide()
        latest.current.drawn.renderAround(to)
      },
      onNearStart: () => latest.current.input.onNearStart?.(),
      onFollowChange(reading) {
        const { jump, focused } = latest.current
        if (jump && focused) updateJumpButton(jump, reading)
      },
    }
    return new TranscriptScrollController(view, to)
  })

  useLayoutEffect(() => {
    scrollController.setRenderedList({
      turnIds: turns.slice(range.start, range.end).map(({ id }) => id),
      reachesStart: range.start === 0,
      reachesEnd: range.end === turns.length,
      anchor,
      paddingTop,
      paddingBottom,
      standsAtBottom,
      frameSize: `${top} ${bottom}`,
      busy,
      agent,
    })
  })
  const isFirst = useRef(true)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the news is that it is another one
  useEffect(() => {
    if (!isFirst.current) scrollController.markUnseenContent()
    isFirst.current = false
  }, [newestEntry, scrollController])

  const composerGrowth = use(ComposerGrowthContext)
  useEffect(() => composerGrowth.subscribe(scrollController.holdPlace), [composerGrowth, scrollController])
  useEffect(
    () =>
      onAppActiveChange(() =>
        isAppActive() ? scrollController.holdPlace() : scrollController.holdPlaceUntilReleased(),
      ),
    [scrollController],
  )
  useEffect(
    () => onKeyboardEvent(event => event.startsWith('did') && scrollController.onKeyboardSettled()),
    [scrollController],
  )
  useJumpButtonTarget(focused, scrollController.jumpToEnd, scrollController.getFollowState)

  const [activity] = useState(createScrollActivityHandlers)
  // In the layout pass: the rows still have their heights then.
  useLayoutEffect(
    () => () => {
      activity.dispose()
      scrollController.dispose()
      const left = scrollController.getScrollPositionToRemember()
      if (left) latest.current.input.onLeave?.(left)
    },
    [scrollController, activity],
  )

  return {
    range,
    placement: scrollController,
    appearing,
    scrollView: {
      ref: scroll,
      paddingTop,
      paddingBottom,
      standsAtBottom,
      slack,
      composerGrowth: extraContentPadding,
      keyboardOffset,
      onMeasure: scrollController.setMeasures,
      onScroll: scrollController.onScroll,
      onPress: scrollController.onPress,
      onDragStart() {
        activity.onScrollBeginDrag()
        latest.current.input.onDragStart?.()
        scrollController.onDragStart()
      },
      onScrollEnd() {
        activity.onMomentumScrollEnd()
        scrollController.onScrollEnd()
      },
      isStayingAtEnd: scrollController.isStayingAtEnd,
    },
  }
}

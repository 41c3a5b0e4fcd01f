// Connects a list to its `TranscriptScrollController`: reports which rows are rendered, and carries out the scrolls
// that the controller requests.

import { useIsFocused } from 'expo-router'
import { use, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { updateJumpButton, useJumpButtonTarget, useJumpToEnd } from '@/features/shell/frame/JumpToEndButton'
import { ExtraComposerHeightContext, useSessionInsets } from '@/features/shell/frame/sessionScreenLayout'
import {
  type ChatScrollViewHandle,
  hasAutomaticScrollAnchoring,
  whenLayoutApplied,
} from '@/platform/chatScroll'
import { onKeyboardToggle } from '@/platform/keyboard'
import { useSharedValue } from '@/platform/motion'
import { isAppActive, onAppActiveChange } from '@/ui/activity/appActive'
import { createScrollActivityHandlers } from '@/ui/activity/scrollActivity'
import { useLatestWhile } from '@/ui/useLatestWhile'
import { isOnComputer } from '../menus/messageToRetryOrFork'
import type {
  InitialScrollOptions,
  RememberedScroll,
  ScrollAnchorMessage,
  TranscriptScrollTarget,
  TurnIdRange,
} from './initialTranscriptScroll'
import { type ScrollViewOperations, TranscriptScrollController } from './scrollController'
import { useListRevealAnimation } from './useListRevealAnimation'
import { type TranscriptListEntry, useRenderedTurns } from './useRenderedTurns'

/** Space below the last turn, in addition to the area that the composer covers. In points. */
const END_PADDING = 32

interface ScrollControllerOptions extends InitialScrollOptions {
  /** Oldest first. */
  turns: readonly TranscriptListEntry[]
  /**
   * `to` is the position at which the list opens. `isInstant` is true if the list can appear there without being
   * scrolled first.
   */
  to: TranscriptScrollTarget
  isInstant?: boolean
  /** Returns the turns that fill the screen at the target. */
  getInitialRange: (to: TranscriptScrollTarget) => TurnIdRange | null
  anchor: ScrollAnchorMessage | undefined
  /**
   * The newest content. If it changes while the reader is further up, the button for jumping to the end shows that
   * there is something new.
   */
  newestEntry: object | undefined
  /** Additional space at the top, for elements that float over the list. */
  extraTopPadding?: number
  hasOlder?: boolean
  onNearStart?: () => void
  onDragStart?: () => void
  onLeave?: (scrollPosition: Omit<RememberedScroll, 'tailSig'>) => void
}

export function useScrollController(input: ScrollControllerOptions) {
  const { turns, to, isInstant = false, anchor, newestEntry, busy, agent } = input
  const { extraTopPadding = 0, hasOlder = false } = input
  const { range, ...renderedTurns } = useRenderedTurns(turns, to, input.getInitialRange)
  const focused = useIsFocused()
  // Keep the previous insets while another page covers this one. A change would move the list, and browsers don't keep
  // the scroll position of a hidden list.
  const { top, bottom, keyboardOffset, extraContentPadding } = useLatestWhile(useSessionInsets(), focused)
  const paddingTop = top + extraTopPadding
  const paddingBottom = bottom + END_PADDING
  // Short content is aligned to the bottom in Tarnbot chats. In other chats, this is only the case while older turns
  // are missing above.
  const isBottomAligned = agent || hasOlder || range.start > 0
  const appearing = useListRevealAnimation(isInstant)
  const scrollViewRef = useRef<ChatScrollViewHandle>(null)
  const slack = useSharedValue(0)
  const jump = useJumpToEnd()

  const latest = useRef({ input, renderedTurns, jump, focused })
  useLayoutEffect(() => {
    latest.current = { input, renderedTurns, jump, focused }
  })
  const [scrollController] = useState(() => {
    const view: ScrollViewOperations = {
      scrollTo: (y, animated) => scrollViewRef.current?.scrollTo(y, animated),
      setSlack: points => slack.set(Math.max(0, points)),
      whenLayoutApplied,
      hasAutomaticScrollAnchoring,
      // `id` is "outbox:" or "pending:", followed by the message's id in the outbox. A message without text also has
      // the ending ":files".
      isJustWritten: id =>
        !isOnComputer(id) && outgoingMessageManager.outbox.hasUserJustWritten(id.split(':')[1] ?? ''),
      reveal: appearing.reveal,
      renderMore: side => latest.current.renderedTurns.renderMore(side),
      shiftRange: (...step) => latest.current.renderedTurns.shiftRange(...step),
      renderAround(to) {
        appearing.hide()
        latest.current.renderedTurns.renderAround(to)
      },
      onNearStart: () => latest.current.input.onNearStart?.(),
      onFollowChange(followState) {
        const { jump, focused } = latest.current
        if (jump && focused) updateJumpButton(jump, followState)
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
      isBottomAligned,
      frameSize: `${top} ${bottom}`,
      busy,
      agent,
    })
  })
  const isFirstRender = useRef(true)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the effect reports that `newestEntry` has changed
  useEffect(() => {
    if (!isFirstRender.current) scrollController.onNewContent()
    isFirstRender.current = false
  }, [newestEntry, scrollController])

  const composerGrowth = use(ExtraComposerHeightContext)
  useEffect(() => composerGrowth.subscribe(scrollController.holdPlace), [composerGrowth, scrollController])
  useEffect(
    () =>
      onAppActiveChange(() =>
        isAppActive() ? scrollController.holdPlace() : scrollController.holdPlaceUntilReleased(),
      ),
    [scrollController],
  )
  useEffect(
    () => onKeyboardToggle(event => event.startsWith('did') && scrollController.onKeyboardSettled()),
    [scrollController],
  )
  useJumpButtonTarget(focused, scrollController.jumpToEnd, scrollController.getFollowState)

  const [activity] = useState(createScrollActivityHandlers)
  // A layout effect, because its cleanup function runs while the rows can still be measured.
  useLayoutEffect(
    () => () => {
      activity.dispose()
      scrollController.dispose()
      const scrollPosition = scrollController.getScrollPositionToRemember()
      if (scrollPosition) latest.current.input.onLeave?.(scrollPosition)
    },
    [scrollController, activity],
  )

  return {
    range,
    scrollController,
    appearing,
    scrollView: {
      ref: scrollViewRef,
      paddingTop,
      paddingBottom,
      isBottomAligned,
      slack,
      composerGrowth: extraContentPadding,
      keyboardOffset,
      onMeasure: scrollController.setMeasurements,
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
      isPinnedToEnd: scrollController.isPinnedToEnd,
    },
  }
}

// Ties a list to its placement: tells it what is drawn, and carries out what it decides.

import { useIsFocused } from 'expo-router'
import { use, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { outgoing } from '@/features/sessions/outgoing'
import { showJump, useJumpTarget, useJumpToEnd } from '@/features/shell/frame/jumpToEnd'
import { GrowthContext, useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { type ChatScrollHandle, keepsWords, whenLaidOut } from '@/platform/chatScroll'
import { onKeyboardEvent } from '@/platform/keyboard'
import { useSharedValue } from '@/platform/motion'
import { isAppActive, onAppActiveChange } from '@/ui/activity/appActive'
import { createScrollActivityHandlers } from '@/ui/activity/scrollActivity'
import { useHeld } from '@/ui/useHeld'
import { isOnComputer } from '../menus/messageRules'
import type { Anchor, Circumstances, Destination, DrawnTurns, RememberedScroll } from './openWindow'
import { Placement, type PlacementView } from './placement'
import { useAppearing } from './useAppearing'
import { type AnyTurn, useDrawnTurns } from './useDrawnTurns'

/** Below the last turn, above what the frame keeps free. */
const END_ROOM = 32

interface PlacementInput extends Circumstances {
  /** Oldest first. */
  turns: readonly AnyTurn[]
  /** Where the list opens, and whether nothing has to be found for that. */
  to: Destination
  atOnce?: boolean
  /** Those that fill the screen there. */
  drawnFirst: (to: Destination) => DrawnTurns | null
  anchor: Anchor | undefined
  /** Another one is news for whoever reads further up. */
  newest: object | undefined
  /** More room at the top, for what floats over the list there. */
  extraTopPadding?: number
  hasOlder?: boolean
  onNearStart?: () => void
  onPull?: () => void
  onLeave?: (left: Omit<RememberedScroll, 'tailSig'>) => void
}

export function usePlacement(input: PlacementInput) {
  const { turns, to, atOnce = false, anchor, newest, busy, agent } = input
  const { extraTopPadding = 0, hasOlder = false } = input
  const { range, ...drawn } = useDrawnTurns(turns, to, input.drawnFirst)
  const focused = useIsFocused()
  // A page over the list takes other room, and no browser holds the place in a list that isn't displayed.
  const { top, bottom, keyboardOffset, extraContentPadding } = useHeld(useSessionInsets(), focused)
  const paddingTop = top + extraTopPadding
  const paddingBottom = bottom + END_ROOM
  // A chat with a Tarnbot always does; others while there is more above what is drawn.
  const standsAtBottom = agent || hasOlder || range.start > 0
  const appearing = useAppearing(atOnce)
  const scroll = useRef<ChatScrollHandle>(null)
  const slack = useSharedValue(0)
  const jump = useJumpToEnd()

  const latest = useRef({ input, drawn, jump, focused })
  useLayoutEffect(() => {
    latest.current = { input, drawn, jump, focused }
  })
  const [placement] = useState(() => {
    const view: PlacementView = {
      scrollTo: (y, animated) => scroll.current?.scrollTo(y, animated),
      setSlack: points => slack.set(Math.max(0, points)),
      whenLaidOut,
      keepsWords,
      hasJustWritten: id => !isOnComputer(id) && outgoing.outbox.isJustWritten(id.split(':')[1] ?? ''),
      reveal: appearing.reveal,
      drawMore: side => latest.current.drawn.drawMore(side),
      slide: (...step) => latest.current.drawn.slide(...step),
      drawAround(to) {
        appearing.hide()
        latest.current.drawn.draw(to)
      },
      nearStart: () => latest.current.input.onNearStart?.(),
      followChanged(reading) {
        const { jump, focused } = latest.current
        if (jump && focused) showJump(jump, reading)
      },
    }
    return new Placement(view, to)
  })

  useLayoutEffect(() => {
    placement.drawn({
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
    if (!isFirst.current) placement.newContent()
    isFirst.current = false
  }, [newest, placement])

  const growth = use(GrowthContext)
  useEffect(() => growth.subscribe(placement.holdPlace), [growth, placement])
  useEffect(
    () => onAppActiveChange(() => (isAppActive() ? placement.holdPlace() : placement.holdOpen())),
    [placement],
  )
  useEffect(
    () => onKeyboardEvent(event => event.startsWith('did') && placement.keyboardRested()),
    [placement],
  )
  useJumpTarget(focused, placement.jumpToEnd, placement.readingNow)

  const [activity] = useState(createScrollActivityHandlers)
  // In the layout pass: the rows still have their heights then.
  useLayoutEffect(
    () => () => {
      activity.dispose()
      placement.close()
      const left = placement.leave()
      if (left) latest.current.input.onLeave?.(left)
    },
    [placement, activity],
  )

  return {
    range,
    placement,
    appearing,
    scrollView: {
      ref: scroll,
      paddingTop,
      paddingBottom,
      standsAtBottom,
      slack,
      growth: extraContentPadding,
      keyboardOffset,
      onMeasure: placement.measured,
      onScroll: placement.scrolled,
      onPressed: placement.pressed,
      onTaken() {
        activity.onScrollBeginDrag()
        latest.current.input.onPull?.()
        placement.taken()
      },
      onRested() {
        activity.onMomentumScrollEnd()
        placement.rested()
      },
      staysAtEnd: placement.staysAtEnd,
    },
  }
}

// Ties a list to its placement: tells it what is drawn, and carries out what it decides.

import { use, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { showJump, useJumpTarget, useJumpToEnd } from '@/features/shell/frame/jumpToEnd'
import { GrowthContext } from '@/features/shell/frame/sessionLayout'
import { type ChatScrollHandle, whenLaidOut } from '@/platform/chatScroll'
import { useSharedValue } from '@/platform/motion'
import type { Turn } from '@/tarn/conversation/types'
import { isSaidByUser } from '@/tarn/conversation/userText'
import { isAppActive, onAppActiveChange } from '@/ui/activity/appActive'
import { createScrollActivityHandlers } from '@/ui/activity/scrollActivity'
import { lastUserTurn, type OpenMode, rememberSessionScroll, tailSignature } from './openWindow'
import { type Anchor, Placement, type PlacementView } from './placement'
import { useDrawnTurns } from './useDrawnTurns'

export interface PlacementInput {
  sessionId?: string
  turns: readonly Turn[]
  opening: OpenMode
  busy: boolean
  /** In a Tarnbot's chat. */
  agent: boolean
  /** The screen around the list is the one that is used. */
  focused: boolean
  paddingTop: number
  paddingBottom: number
  hasOlder: boolean
  frameSize: string
  onReveal: () => void
  onHide: () => void
  onNearStart: () => void
  onPull: () => void
}

export function usePlacement(input: PlacementInput) {
  const { sessionId, turns, opening, busy, agent, focused, paddingTop, paddingBottom, frameSize, hasOlder } =
    input
  const { range, ...drawn } = useDrawnTurns(turns, opening.to, { busy, agent })
  // A chat with a Tarnbot always does; others while there is more above what is drawn.
  const standsAtBottom = agent || hasOlder || range.start > 0
  const scroll = useRef<ChatScrollHandle>(null)
  const slack = useSharedValue(0)
  const jump = useJumpToEnd()

  const latest = useRef({ input, drawn, jump })
  useLayoutEffect(() => {
    latest.current = { input, drawn, jump }
  })
  const [placement] = useState(() => {
    const view: PlacementView = {
      scrollTo: (y, animated) => scroll.current?.scrollTo(y, animated),
      setSlack: points => slack.set(Math.max(0, points)),
      whenLaidOut,
      reveal() {
        latest.current.drawn.revealed()
        latest.current.input.onReveal()
      },
      drawMore: side => latest.current.drawn.drawMore(side),
      slide: (side, near) => latest.current.drawn.slide(side, near),
      drawAround(to) {
        latest.current.input.onHide()
        latest.current.drawn.draw(to)
      },
      nearStart: () => latest.current.input.onNearStart(),
      followChanged(reading) {
        const { jump, input } = latest.current
        if (jump && input.focused) showJump(jump, reading)
      },
    }
    return new Placement(view, opening.to)
  })

  const last = turns.at(-1)
  useLayoutEffect(() => {
    placement.drawn({
      turnIds: turns.slice(range.start, range.end).map(({ id }) => id),
      reachesStart: range.start === 0,
      reachesEnd: range.end === turns.length,
      anchor: agent ? last && { id: last.id, turnId: last.id, text: '' } : newestMessage(turns),
      paddingTop,
      paddingBottom,
      standsAtBottom,
      frameSize,
      busy,
      agent,
    })
  })
  const isFirst = useRef(true)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the news is that the last turn is another object
  useEffect(() => {
    if (!isFirst.current) placement.newContent()
    isFirst.current = false
  }, [last, placement])

  const growth = use(GrowthContext)
  useEffect(() => growth.subscribe(placement.holdPlace), [growth, placement])
  useEffect(
    () => onAppActiveChange(() => (isAppActive() ? placement.holdPlace() : placement.holdOpen())),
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
      const { turns } = latest.current.input
      if (sessionId && left) rememberSessionScroll(sessionId, { ...left, tailSig: tailSignature(turns) })
    },
    [sessionId, placement, activity],
  )

  return {
    range,
    standsAtBottom,
    placement,
    scrollView: {
      ref: scroll,
      slack,
      onMeasure: placement.measured,
      onScroll: placement.scrolled,
      onPressed: placement.pressed,
      onTaken() {
        activity.onScrollBeginDrag()
        latest.current.input.onPull()
        placement.taken()
      },
      onRested() {
        activity.onMomentumScrollEnd()
        placement.rested()
      },
    },
  }
}

function newestMessage(turns: readonly Turn[]): Anchor | undefined {
  const turn = turns[lastUserTurn(turns)]
  const message = turn?.items.findLast(isSaidByUser)
  return turn && message && { id: message.id, turnId: turn.id, text: 'text' in message ? message.text : '' }
}

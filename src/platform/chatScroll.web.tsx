// The browser's twin.
import { useImperativeHandle, useLayoutEffect, useRef, useState } from 'react'
import {
  type Glide,
  glideOn,
  holdPlace,
  holdPlaces,
  tellHeightsNow,
  watchHand,
  watchHeight,
} from './browserScroll'
import type { ChatRowProps, ChatScrollHandle, ChatScrollProps } from './chatScroll'
import { makeMutable, useAnimatedReaction } from './motion'
import { UP_AND_DOWN } from './scrollers.web'
import { StaysAtEnd } from './staysAtEnd'

export type { ChatRowProps, ChatScrollHandle, ChatScrollProps }

const NONE = makeMutable(0)
const isAtEnd = (list: Element) => list.scrollHeight - list.scrollTop - list.clientHeight < 1

export function ChatScrollView(props: ChatScrollProps) {
  const { ref, children, paddingTop, paddingBottom, standsAtBottom, slack, growth = NONE, onMeasure } = props
  const scroller = useRef<HTMLDivElement>(null)
  const rows = useRef<HTMLDivElement>(null)
  const room = useRef<HTMLDivElement>(null)
  const latest = useRef(props)
  useLayoutEffect(() => {
    latest.current = props
  })

  const glide = useRef<Glide>(null)
  useImperativeHandle(ref, () => ({ scrollTo: (y, animated) => glide.current?.to(y, animated) }))

  useLayoutEffect(() => {
    const list = scroller.current
    const content = rows.current
    if (!list || !content) return
    const gliding = glideOn(list)
    glide.current = gliding
    let height = 0
    const stopHolding = holdPlace(list, content, told => {
      height = told
    })
    const stopMeasuring = watchHeight(list, viewport => latest.current.onMeasure({ viewport }))
    const stopHand = watchHand(list, {
      onScroll() {
        // Where something had the page laid out since the last frame, the list has moved with rows that haven't told
        // their heights yet: told after the new place, they would be counted twice.
        if (Math.abs(content.offsetHeight - height) >= 1) tellHeightsNow([...content.children, list, content])
        latest.current.onScroll(list.scrollTop)
      },
      onRested: () => latest.current.onRested(),
      onPressed: () => latest.current.onPressed(),
      onTaken() {
        gliding.stop()
        latest.current.onTaken()
      },
    })
    tellHeightsNow([...content.children, list])
    return () => {
      gliding.stop()
      stopHolding()
      stopMeasuring()
      stopHand()
    }
  }, [])

  // Browsers hold the place when rows change above it, not when the room over all of them does. At its end, a list has
  // gone along already.
  const above = useRef(paddingTop)
  useLayoutEffect(() => {
    const list = scroller.current
    const grown = paddingTop - above.current
    above.current = paddingTop
    if (!list || grown === 0) return
    holdPlaces()
    if (list.scrollTop >= 1 && !isAtEnd(list)) list.scrollTop += grown
    holdPlaces()
  }, [paddingTop])

  useAnimatedReaction(
    () => Math.max(slack.get(), growth.get()),
    inset => {
      const list = scroller.current
      if (!room.current || !list) return
      // A list that has just come has no such room yet, and shouldn't be laid out to learn it.
      if (inset === 0 && !room.current.style.height) return onMeasure({ inset })
      const wasAtEnd = isAtEnd(list)
      room.current.style.height = `${inset}px`
      // What the growing composer would cover moves up with it.
      if (wasAtEnd && growth.get() > slack.get()) list.scrollTop = list.scrollHeight
      onMeasure({ inset })
    },
  )

  // A browser doesn't hold the place in a frame in which the box around the rows changes as well as the rows. Where they
  // fill the display nobody sees how they stand, and that waits.
  const [stands, setStands] = useState(standsAtBottom)
  useLayoutEffect(() => {
    const stand = () => setStands(standsAtBottom)
    if ((rows.current?.offsetHeight ?? 0) < (scroller.current?.clientHeight ?? 0)) return stand()
    // The first of two frames still comes before the display has the rows.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(stand)
    })
    return () => cancelAnimationFrame(frame)
  }, [standsAtBottom])

  return (
    // Directly in a flexible box, the list would be laid out together with the whole page.
    <div style={BLOCK}>
      <div ref={scroller} style={SCROLLER}>
        <div style={stands ? AT_BOTTOM : AT_TOP}>
          {/* Free room: pushed down themselves, few rows would be held where they were before they grew. */}
          <div style={GROWS} />
          {/* A plain block: in a flexible one, a row more lays out all the others again. */}
          <div ref={rows} style={{ position: 'relative', paddingTop }}>
            <StaysAtEnd value={props.staysAtEnd}>{children}</StaysAtEnd>
            {/* No padding: browsers don't hold the place in a frame in which one changes around the rows. */}
            <div style={{ height: paddingBottom }} />
          </div>
        </div>
        <div ref={room} style={ROOM} />
      </div>
    </div>
  )
}

const BLOCK = { height: '100%' }
const SCROLLER = {
  display: 'flex',
  flexDirection: 'column',
  height: '100%',
  ...UP_AND_DOWN,
  scrollbarWidth: 'none',
  // Or a display without fine pixels paints the whole list again on every frame of a scroll.
  willChange: 'scroll-position',
  // A row that comes or grows lays out the list, and not the page around it.
  contain: 'strict',
} as const

const AT_TOP = { flexShrink: 0 }
const AT_BOTTOM = {
  ...AT_TOP,
  minHeight: '100%',
  display: 'flex',
  flexDirection: 'column',
} as const
const GROWS = { flexGrow: 1 }
const ROOM = { flexShrink: 0 }

export function ChatRow({ children, testID, maxWidth, onHeight }: ChatRowProps) {
  const row = useRef<HTMLDivElement>(null)
  const latest = useRef(onHeight)
  useLayoutEffect(() => {
    latest.current = onHeight
  })
  useLayoutEffect(
    () => (row.current ? watchHeight(row.current, height => latest.current(height)) : undefined),
    [],
  )
  return (
    <div ref={row} style={{ ...ROW, maxWidth }} data-testid={testID}>
      {children}
    </div>
  )
}

// What happens in one row leaves the others alone: a row that moves isn't painted again.
const ROW = { contain: 'layout style paint', marginInline: 'auto' } as const

/** The browser tells measures between layout and paint: what follows from them shows in the same frame. */
export function whenLaidOut(run: () => void): () => void {
  run()
  return () => {}
}

/** Also inside a row whose lines break anew, where no offset would find them. */
export const keepsWords = true

// The browser's twin. Most browsers hold the place of what is read by themselves; for the others it is put right
// after each layout, before anything shows.
import { type ComponentRef, useImperativeHandle, useLayoutEffect, useRef } from 'react'
import { View } from 'react-native'
import { makeMutable, useAnimatedReaction } from 'react-native-reanimated'
import type { ChatRowProps, ChatScrollHandle, ChatScrollProps } from './chatScroll'

export type { ChatRowProps, ChatScrollHandle, ChatScrollProps }

const holdsPlace = typeof CSS !== 'undefined' && CSS.supports('overflow-anchor', 'auto')
const NONE = makeMutable(0)
/** After the last turn of a wheel, or where a browser doesn't tell that scrolling has ended. */
const REST_MS = 150
const SCROLL_KEYS: ReadonlySet<string> = new Set([
  'ArrowUp',
  'ArrowDown',
  'PageUp',
  'PageDown',
  'Home',
  'End',
  ' ',
])

export function ChatScrollView(props: ChatScrollProps) {
  const { ref, children, contentStyle, slack, growth = NONE, onMeasure } = props
  const scroller = useRef<HTMLDivElement>(null)
  const room = useRef<HTMLDivElement>(null)
  const latest = useRef(props)
  useLayoutEffect(() => {
    latest.current = props
  })

  const glide = useRef<Glide>(null)
  useImperativeHandle(ref, () => ({ scrollTo: (y, animated) => glide.current?.to(y, animated) }))

  useLayoutEffect(() => {
    const list = scroller.current
    if (!list) return
    const gliding = glideOn(list)
    glide.current = gliding
    const stopMeasuring = watchHeight(list, viewport => latest.current.onMeasure({ viewport }))
    const stopHand = watchHand(list, {
      onScroll: y => latest.current.onScroll(y),
      onRested: () => latest.current.onRested(),
      onTaken() {
        gliding.stop()
        latest.current.onTaken()
      },
    })
    return () => {
      gliding.stop()
      stopMeasuring()
      stopHand()
    }
  }, [])

  useAnimatedReaction(
    () => Math.max(0, slack.get(), growth.get()),
    inset => {
      const list = scroller.current
      if (!room.current || !list) return
      const isAtEnd = list.scrollHeight - list.scrollTop - list.clientHeight < 1
      room.current.style.height = `${inset}px`
      // What the growing composer would cover moves up with it.
      if (isAtEnd && growth.get() > slack.get()) list.scrollTop = list.scrollHeight
      onMeasure({ inset })
    },
  )

  return (
    <div ref={scroller} style={SCROLLER}>
      <View style={contentStyle}>{children}</View>
      <div ref={room} style={ROOM} />
    </div>
  )
}

const SCROLLER = {
  display: 'flex',
  flexDirection: 'column',
  height: '100%',
  overflowX: 'hidden',
  overflowY: 'auto',
  overscrollBehavior: 'contain',
  scrollbarWidth: 'none',
} as const

const ROOM = { flexShrink: 0 }

export function ChatRow({ children, style, onHeight }: ChatRowProps) {
  const row = useRef<ComponentRef<typeof View>>(null)
  const latest = useRef(onHeight)
  useLayoutEffect(() => {
    latest.current = onHeight
  })
  useLayoutEffect(() => {
    const element = row.current as unknown as HTMLElement
    return watchHeight(element, height => latest.current(height))
  }, [])
  return (
    <View ref={row} style={style}>
      {children}
    </View>
  )
}

/** The browser tells measures between layout and paint: what follows from them shows in the same frame. */
export function whenLaidOut(run: () => void): () => void {
  run()
  return () => {}
}

// ---- Heights

const heights = new WeakMap<Element, (height: number) => void>()
const observer =
  typeof ResizeObserver === 'undefined'
    ? null
    : new ResizeObserver(entries => {
        for (const { target, borderBoxSize } of entries) {
          const [size] = borderBoxSize
          if (size) heights.get(target)?.(size.blockSize)
        }
      })

function watchHeight(element: Element, tell: (height: number) => void): () => void {
  heights.set(element, tell)
  observer?.observe(element)
  return () => {
    heights.delete(element)
    observer?.unobserve(element)
  }
}

// ---- Movement

interface Glide {
  to(y: number, animated: boolean): void
  stop(): void
}

/** In so many milliseconds most of the way is done. */
const GLIDE_MS = 90

/**
 * Moves to a place that may itself move on: a browser's own smooth scrolling begins slowly each time, and falls
 * far behind a reply that streams.
 */
function glideOn(list: HTMLElement): Glide {
  let frame = 0
  let target = 0
  let y = 0
  let before = 0
  const step = (now: number) => {
    const way = target - y
    y = Math.abs(way) < 1 ? target : y + way * (1 - Math.exp((before - now) / GLIDE_MS))
    before = now
    list.scrollTop = y
    frame = y === target ? 0 : requestAnimationFrame(step)
  }
  const stop = () => {
    cancelAnimationFrame(frame)
    frame = 0
  }
  return {
    stop,
    to(next, animated) {
      if (!animated || matchMedia('(prefers-reduced-motion: reduce)').matches) {
        stop()
        list.scrollTop = next
        return
      }
      target = next
      if (frame) return
      y = list.scrollTop
      before = performance.now()
      frame = requestAnimationFrame(step)
    },
  }
}

type Hand = Pick<ChatScrollProps, 'onScroll' | 'onTaken' | 'onRested'>

function watchHand(list: HTMLElement, hand: Hand): () => void {
  let finger = false
  let moving = false
  let rest: ReturnType<typeof setTimeout> | undefined
  const take = () => {
    if (!moving) hand.onTaken()
    moving = true
    restSoon()
  }
  const restSoon = () => {
    clearTimeout(rest)
    rest = setTimeout(() => {
      if (finger || !moving) return
      moving = false
      hand.onRested()
    }, REST_MS)
  }
  const listeners: Partial<{
    [Name in keyof HTMLElementEventMap]: (event: HTMLElementEventMap[Name]) => void
  }> = {
    scroll() {
      // At its very top a browser doesn't hold the place: what is added above would push the reader away.
      if (holdsPlace && list.scrollTop < 1 && list.scrollHeight > list.clientHeight) list.scrollTop = 1
      hand.onScroll(list.scrollTop)
      if (moving) restSoon()
    },
    wheel: take,
    touchstart() {
      finger = true
    },
    touchmove: take,
    touchend() {
      finger = false
      restSoon()
    },
    touchcancel() {
      finger = false
      restSoon()
    },
    keydown(event) {
      if (SCROLL_KEYS.has(event.key)) take()
    },
  }
  const entries = Object.entries(listeners) as [string, EventListener][]
  for (const [name, listener] of entries) list.addEventListener(name, listener, { passive: true })
  return () => {
    clearTimeout(rest)
    for (const [name, listener] of entries) list.removeEventListener(name, listener)
  }
}

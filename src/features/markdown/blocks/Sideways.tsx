// Holds what is wider than the screen. A drag that began sideways stays so, and never moves the chat.
import type { ScrollViewInstance, ScrollViewProps } from 'react-native'
import { SideScroll } from '@/platform/sideScroll'

// In browsers it would be a layer of its own, which makes every frame dearer: a chat holds dozens.
const FLAT = { transform: 'none' } as const

export function Sideways({ style, ...props }: ScrollViewProps) {
  return (
    <SideScroll
      ref={keep}
      nestedScrollEnabled
      directionalLockEnabled
      bounces={false}
      overScrollMode="never"
      showsHorizontalScrollIndicator={false}
      style={[FLAT, style]}
      {...props}
    />
  )
}

type View = ScrollViewInstance

/** Weak: one that goes doesn't say which it was. */
const views = new WeakMap<object, View>()

function keep(view: View | null) {
  if (view) views.set(view, view)
}

/** What phones and browsers alike tell of what they draw. */
export interface Within {
  readonly parentElement?: Within | null
  readonly firstElementChild?: Within | null
  getBoundingClientRect?(): { left: number; width: number }
}

/** Words that begin further right are cut. */
const WORD_WIDTH = 96

/** Moves what holds this place, if it stands beside the screen. `left` counts from the edge of the window. */
export function bringInFromTheSide(node: Within, left: number): void {
  let around: Within | null | undefined = node
  while (around && !views.has(around)) around = around.parentElement
  if (!around) return
  const edge = around.getBoundingClientRect?.()
  const content = around.firstElementChild?.getBoundingClientRect?.()
  if (!edge || !content || (left >= edge.left && left + WORD_WIDTH <= edge.left + edge.width)) return
  const x = Math.max(0, left - content.left - edge.width / 3)
  views.get(around)?.scrollTo({ x, animated: false })
}

// What a finger on the tab bar means, as a plain state machine: it is told of touches and of the time, and answers
// with what shall move and what shall happen. It knows no clock, no views and no platform but the one it is told of,
// and runs on the display's frame clock.
import { QUICK_JUMP_GAP, quickJumpHighlightIndex } from '../quickJump/place'
import { BAR, type BarGeometry, nearestSlot, PAD } from './barGeometry'

export const LONG_PRESS_DELAY_MS = 280
/** Further than this, a press is a drag. */
const DRAG = 6
/** The finger rises so far before it chooses rows: a tap that trembles chooses none. */
const ARMING = 10
/** Let go higher above the bar than this, a drag is called off. */
const ABOVE = 20
const HOLD_MS = 300
const HOLD_REACH = 8
const REST_MS = 120
/** Of the way between two slots. */
const REST_REACH = 0.15
const SHORT_TAP_MS = 180
const SETTLE_MS = 160
const SOONEST_SETTLE_MS = 120
/** Beside the menu. */
const SLACK = 24
const FASTEST = 800
const MOST_STRETCH = 0.15
const LEAST_PEAK = 0.04
const BRAKED = 0.35
const RECOIL = 0.7
const RECOIL_MS = 60
const BRAKING_MS = 130

const NEVER = Number.POSITIVE_INFINITY

/** What the bar looks like to the finger. */
export interface BarFacts {
  geo: BarGeometry
  /** How many slots are tabs; the one after them is the menu's. */
  tabs: number
  /** The slot of the page on show, or -1. */
  selected: number
  menuRows: number
  /** The height of each. */
  row: number
  /** The menu's height. */
  panel: number
  /** Whose touches the bar must not take: a panel that stands open is closed by the first one. */
  open: 'menu' | 'quickJump' | null
  /** The menu is on its way out. */
  menuCloses: boolean
  /** The quick-jump panel as it lies in the bar's area. */
  jump: { left: number; width: number; height: number; items: number } | null
  /** There the lens shows only once the finger drags. */
  android: boolean
}

export interface TabGesture {
  mode: 'idle' | 'lens' | 'quickJump' | 'menu'
  x0: number
  y0: number
  /** Where the finger was last, when, and how fast it went there, in points a second. */
  x: number
  at: number
  speed: number
  /** From the lens's centre to the finger. */
  grab: number
  moved: boolean
  /** The nearest to the lens. */
  slot: number
  /** Where the lens settles. */
  home: number
  /** The last slot whose coming was felt. */
  ticked: number
  downAt: number
  /** Where the finger began to hold over the menu's slot. */
  holdX: number
  holdY: number
  /** The finger has risen far enough to choose rows. */
  armed: boolean
  /** Where the finger was when the menu or the panel opened. */
  openY: number
  /** The row under the finger, of the menu or of the panel. */
  hovered: number
  /** The largest stretch since the last recoil. */
  peak: number
  brakesUntil: number
  /** When something is due that no touch brings. */
  due: { longPress: number; hold: number; rest: number; recoil: number; settle: number }
}

export type TouchNews =
  | { kind: 'down'; x: number; y: number; at: number; lensIsDown: boolean }
  | { kind: 'move'; x: number; y: number; at: number; lensIsDown: boolean }
  | { kind: 'up'; x: number; y: number; at: number }
  /** The system took the finger for something else. */
  | { kind: 'lost'; at: number }
  | { kind: 'time'; at: number }

export type BarValue =
  'lensX' | 'lift' | 'press' | 'stretch' | 'capsuleX' | 'capsuleOn' | 'menuRow' | 'menuCapsuleOn'
export type BarSpring = 'lens' | 'lift' | 'stretch'

export type Wish =
  /** `by` a spring, in so many milliseconds, or at once in none. */
  | { value: BarValue; to: number; by: BarSpring | number }
  | {
      tell:
        | 'openMenu'
        | 'closeMenu'
        /** At once. */
        | 'endMenu'
        | 'closeQuickJump'
        /** Of this slot. */
        | 'openQuickJump'
        /** This row of the panel; -1 for none. */
        | 'highlight'
        | 'chooseJump'
        | 'choosePlace'
        | 'chooseTab'
        /** The lens is over this slot; -1 for none. */
        | 'point'
        /** The finger feels that it has come to something else. */
        | 'tick'
      index: number
    }

export interface Answer {
  gesture: TabGesture
  wishes: Wish[]
}

type Point = { x: number; y: number; at: number }

export const AT_REST: TabGesture = {
  mode: 'idle',
  x0: 0,
  y0: 0,
  x: 0,
  at: 0,
  speed: 0,
  grab: 0,
  moved: false,
  slot: 0,
  home: 0,
  ticked: -1,
  downAt: 0,
  holdX: NEVER,
  holdY: NEVER,
  armed: false,
  openY: 0,
  hovered: -1,
  peak: 0,
  brakesUntil: 0,
  due: { longPress: NEVER, hold: NEVER, rest: NEVER, recoil: NEVER, settle: NEVER },
}

// Each names only what stands above it: that is how functions reach the clock's side.

/** When the machine wants to hear of the time again. */
export function nextDue({ due }: TabGesture): number {
  'worklet'
  return Math.min(due.longPress, due.hold, due.rest, due.recoil, due.settle)
}

function within(x: number, centers: readonly number[]): number {
  'worklet'
  return Math.min(centers.at(-1)!, Math.max(centers[0]!, x))
}

function isOverMore(x: number, y: number, { geo: { centers }, tabs }: BarFacts): boolean {
  'worklet'
  return y >= -ABOVE && x > (centers[tabs - 1]! + centers[tabs]!) / 2
}

function menuRowAt(x: number, y: number, { geo, panel, menuRows, row: height }: BarFacts): number {
  'worklet'
  if (x < -SLACK || x > geo.width + SLACK) return -1
  const row = Math.floor((y - (BAR - panel) - PAD) / height)
  return row >= 0 && row < menuRows ? row : -1
}

function jumpRowAt(x: number, y: number, { geo, jump }: BarFacts): number {
  'worklet'
  if (!jump) return -1
  return quickJumpHighlightIndex({
    pointerWindowX: geo.left + x,
    pointerLocalY: y,
    popoverLeft: jump.left,
    popoverWidth: jump.width,
    popoverHeight: jump.height,
    gap: QUICK_JUMP_GAP,
    itemCount: jump.items,
  })
}

/** Goes out where it is. */
function sink(gesture: TabGesture, wishes: Wish[], bar: BarFacts): void {
  'worklet'
  gesture.due.settle = NEVER
  wishes.push(
    { value: 'lift', to: 0, by: 160 },
    { value: 'press', to: 0, by: 160 },
    { value: 'capsuleOn', to: bar.selected >= 0 ? 1 : 0, by: 400 },
  )
}

/** Glides onto a slot, and settles there a moment later. */
function lensHome(gesture: TabGesture, wishes: Wish[], bar: BarFacts, slot: number, at: number): void {
  'worklet'
  const center = bar.geo.centers[slot]
  if (center === undefined) {
    sink(gesture, wishes, bar)
    return
  }
  gesture.home = slot
  gesture.due.recoil = NEVER
  gesture.due.settle = at + Math.max(SOONEST_SETTLE_MS - (at - gesture.downAt), 0) + SETTLE_MS
  wishes.push({ value: 'lensX', to: center, by: 'lens' }, { value: 'stretch', to: 0, by: 'stretch' })
}

function rest(gesture: TabGesture, wishes: Wish[]): void {
  'worklet'
  const { due } = gesture
  due.longPress = NEVER
  due.hold = NEVER
  due.rest = NEVER
  gesture.mode = 'idle'
  gesture.hovered = -1
  wishes.push({ tell: 'point', index: -1 })
}

/** The faster the finger, the longer the lens; where the finger brakes, it springs back once. */
function stretch(gesture: TabGesture, wishes: Wish[], at: number): void {
  'worklet'
  const now = Math.min(gesture.speed / FASTEST, 1) * MOST_STRETCH
  gesture.peak = Math.max(gesture.peak, now)
  if (at < gesture.brakesUntil) return
  if (gesture.peak > LEAST_PEAK && now < BRAKED * gesture.peak) {
    wishes.push({ value: 'stretch', to: -RECOIL * gesture.peak, by: RECOIL_MS })
    gesture.peak = 0
    gesture.brakesUntil = at + BRAKING_MS
    gesture.due.recoil = at + RECOIL_MS
  } else wishes.push({ value: 'stretch', to: now, by: 'stretch' })
}

function drag(
  gesture: TabGesture,
  wishes: Wish[],
  bar: BarFacts,
  { x, y, at, lensIsDown }: Point & { lensIsDown: boolean },
): void {
  'worklet'
  const { due } = gesture
  const { centers } = bar.geo
  if (!gesture.moved && Math.hypot(x - gesture.x0, y - gesture.y0) > DRAG) {
    gesture.moved = true
    due.longPress = NEVER
    if (bar.android) {
      if (lensIsDown) wishes.push({ value: 'lensX', to: centers[bar.selected] ?? x, by: 0 })
      wishes.push({ value: 'lift', to: 1, by: 'lift' }, { value: 'capsuleOn', to: 0, by: 160 })
    }
  }
  if (bar.android && !gesture.moved) return

  const target = within(x - gesture.grab, centers)
  wishes.push({ value: 'lensX', to: target, by: 'lens' })
  const slot = nearestSlot(target, centers)
  if (slot !== gesture.slot) {
    gesture.slot = slot
    gesture.ticked = slot
    wishes.push({ tell: 'point', index: slot }, { tell: 'tick', index: slot })
  }
  stretch(gesture, wishes, at)
  due.rest = at + REST_MS

  if (!isOverMore(x, y, bar)) {
    due.hold = NEVER
    gesture.holdX = NEVER
  } else if (!(Math.hypot(x - gesture.holdX, y - gesture.holdY) <= HOLD_REACH)) {
    gesture.holdX = x
    gesture.holdY = y
    due.hold = at + HOLD_MS
  }
}

function move(
  gesture: TabGesture,
  wishes: Wish[],
  bar: BarFacts,
  { x, y, at, lensIsDown }: Point & { lensIsDown: boolean },
): void {
  'worklet'
  if (at > gesture.at) gesture.speed = (Math.abs(x - gesture.x) / (at - gesture.at)) * 1000
  gesture.x = x
  gesture.at = at
  if (gesture.mode === 'lens') drag(gesture, wishes, bar, { x, y, at, lensIsDown })
  if (gesture.mode !== 'quickJump' && gesture.mode !== 'menu') return
  if (y < gesture.openY - ARMING) gesture.armed = true
  if (!gesture.armed) return
  const row = gesture.mode === 'menu' ? menuRowAt(x, y, bar) : jumpRowAt(x, y, bar)
  if (row === gesture.hovered) return
  gesture.hovered = row
  if (gesture.mode === 'quickJump') wishes.push({ tell: 'highlight', index: row })
  if (row < 0) return
  wishes.push({ tell: 'tick', index: row })
  if (gesture.mode === 'menu')
    wishes.push({ value: 'menuRow', to: row, by: 80 }, { value: 'menuCapsuleOn', to: 1, by: 80 })
}

function goDown(
  gesture: TabGesture,
  wishes: Wish[],
  bar: BarFacts,
  { x, y, at, lensIsDown }: Point & { lensIsDown: boolean },
): void {
  'worklet'
  const { centers } = bar.geo
  const slot = nearestSlot(x, centers)
  const { home } = gesture
  const { settle, recoil } = gesture.due
  Object.assign(gesture, AT_REST, { x0: x, y0: y, x, at, downAt: at, slot, home })
  gesture.due = { longPress: NEVER, hold: NEVER, rest: NEVER, recoil, settle }
  if (bar.open) {
    wishes.push({ tell: bar.open === 'menu' ? 'closeMenu' : 'closeQuickJump', index: -1 })
    return
  }
  if (slot === bar.tabs) {
    gesture.mode = 'menu'
    gesture.openY = y
    wishes.push({ tell: 'openMenu', index: -1 })
    return
  }
  gesture.mode = 'lens'
  gesture.due.settle = NEVER
  gesture.due.longPress = at + LONG_PRESS_DELAY_MS
  // The selected slot is taken where the finger touches it: the lens doesn't jump.
  if (slot === bar.selected) gesture.grab = x - centers[slot]!
  if (bar.menuCloses) wishes.push({ tell: 'endMenu', index: -1 })
  if (bar.android) return
  const target = within(x - gesture.grab, centers)
  if (lensIsDown) wishes.push({ value: 'lensX', to: centers[bar.selected] ?? target, by: 0 })
  wishes.push(
    { value: 'lensX', to: target, by: 'lens' },
    { value: 'lift', to: 1, by: 'lift' },
    { value: 'press', to: 1, by: 'lift' },
    { value: 'capsuleOn', to: 0, by: 250 },
  )
}

function letGo(gesture: TabGesture, wishes: Wish[], bar: BarFacts, { x, y, at }: Point): void {
  'worklet'
  const { mode, hovered, armed, slot } = gesture
  rest(gesture, wishes)
  if (mode === 'quickJump') {
    if (hovered >= 0) wishes.push({ tell: 'chooseJump', index: hovered })
    else if (armed) wishes.push({ tell: 'closeQuickJump', index: -1 })
  } else if (mode === 'menu') {
    if (hovered >= 0) wishes.push({ tell: 'choosePlace', index: hovered })
    else if (armed) wishes.push({ tell: 'closeMenu', index: -1 })
  }
  if (mode !== 'lens') return
  if (isOverMore(x, y, bar)) {
    sink(gesture, wishes, bar)
    wishes.push({ tell: 'openMenu', index: -1 })
  } else if (y < -ABOVE) lensHome(gesture, wishes, bar, bar.selected < bar.tabs ? bar.selected : -1, at)
  else if (slot >= bar.tabs) sink(gesture, wishes, bar)
  else {
    const isOther = slot !== bar.selected
    if (isOther && gesture.ticked !== slot) wishes.push({ tell: 'tick', index: slot })
    // The selected tab may show one of its chats: a tap leads to its own page.
    if (isOther || !gesture.moved) wishes.push({ tell: 'chooseTab', index: slot })
    if (bar.android && !gesture.moved) return
    if (gesture.moved || slot !== bar.selected || at - gesture.downAt >= SHORT_TAP_MS)
      lensHome(gesture, wishes, bar, slot, at)
    else
      wishes.push(
        { value: 'lift', to: 0, by: 140 },
        { value: 'press', to: 0, by: 140 },
        { value: 'capsuleOn', to: 1, by: 200 },
      )
  }
}

function lose(gesture: TabGesture, wishes: Wish[], bar: BarFacts, at: number): void {
  'worklet'
  const { mode } = gesture
  rest(gesture, wishes)
  if (mode === 'menu') wishes.push({ tell: 'closeMenu', index: -1 })
  else if (mode === 'quickJump') wishes.push({ tell: 'highlight', index: -1 })
  else if (mode === 'lens') lensHome(gesture, wishes, bar, bar.selected, at)
}

function beOnTime(gesture: TabGesture, wishes: Wish[], bar: BarFacts, at: number): void {
  'worklet'
  const { due } = gesture
  const { centers, spacing } = bar.geo
  if (due.longPress <= at) {
    due.longPress = NEVER
    gesture.mode = 'quickJump'
    gesture.openY = gesture.y0
    if (!bar.android)
      wishes.push(
        { value: 'lift', to: 0, by: 120 },
        { value: 'press', to: 0, by: 120 },
        { value: 'capsuleOn', to: bar.selected >= 0 ? 1 : 0, by: 160 },
      )
    wishes.push({ tell: 'point', index: gesture.slot }, { tell: 'openQuickJump', index: gesture.slot })
  }
  if (due.rest <= at) {
    due.rest = NEVER
    // A finger that stands still tells nothing of it.
    gesture.speed = 0
    stretch(gesture, wishes, at)
    const center = centers[gesture.slot]!
    if (Math.abs(within(gesture.x - gesture.grab, centers) - center) <= REST_REACH * spacing)
      wishes.push({ value: 'lensX', to: center, by: 'lens' })
  }
  if (due.hold <= at) {
    due.hold = NEVER
    due.rest = NEVER
    gesture.mode = 'menu'
    gesture.openY = gesture.holdY
    gesture.armed = false
    wishes.push({ tell: 'openMenu', index: -1 })
  }
  if (due.recoil <= at) {
    due.recoil = NEVER
    wishes.push({ value: 'stretch', to: 0, by: 'stretch' })
  }
  if (due.settle <= at) {
    due.settle = NEVER
    wishes.push(
      { value: 'capsuleX', to: centers[gesture.home]!, by: 0 },
      { value: 'lift', to: 0, by: 'lift' },
      { value: 'press', to: 0, by: 'lift' },
      { value: 'capsuleOn', to: 1, by: 400 },
    )
  }
}

export function answerTouch(before: TabGesture, news: TouchNews, bar: BarFacts): Answer {
  'worklet'
  const gesture = { ...before, due: { ...before.due } }
  const wishes: Wish[] = []
  if (news.kind === 'down') goDown(gesture, wishes, bar, news)
  else if (news.kind === 'move') move(gesture, wishes, bar, news)
  else if (news.kind === 'up') letGo(gesture, wishes, bar, news)
  else if (news.kind === 'lost') lose(gesture, wishes, bar, news.at)
  else beOnTime(gesture, wishes, bar, news.at)
  return { gesture, wishes }
}

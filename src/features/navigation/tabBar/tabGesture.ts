// What a finger on the tab bar means, as a plain state machine: it is told of touches and of the time, and answers
// with what shall move and what shall happen. It knows no clock, no views and no platform but the one it is told of,
// and runs on the display's frame clock.
import { QUICK_JUMP_GAP, quickJumpHighlightIndex } from '../quickJump/quickJumpGeometry'
import { type BarGeometry, FLOATING_TAB_BAR_HEIGHT, findNearestTabSlot, PAD } from './barGeometry'

export const LONG_PRESS_DELAY_MS = 280
/** Further than this, a press is a drag. */
const DRAG_THRESHOLD = 6
/** The finger rises so far before it chooses rows: a tap that trembles chooses none. */
const ARMING_DISTANCE = 10
/** Let go higher above the bar than this, a drag is called off. */
const CANCEL_DISTANCE = 20
const HOLD_MS = 300
const HOLD_TOLERANCE = 8
const REST_MS = 120
/** Of the way between two slots. */
const SNAP_RANGE = 0.15
const SHORT_TAP_MS = 180
const SETTLE_MS = 160
const MIN_TOUCH_MS = 120
/** Beside the menu. */
const MENU_SIDE_SLOP = 24
const MAX_SPEED = 800
const MAX_STRETCH = 0.15
const MIN_RECOIL_PEAK = 0.04
const BRAKING_RATIO = 0.35
const RECOIL_RATIO = 0.7
const RECOIL_MS = 60
const BRAKING_MS = 130

const NEVER = Number.POSITIVE_INFINITY

/** What the bar looks like to the finger. */
export interface TabBarSnapshot {
  geo: BarGeometry
  /** How many slots are tabs; the one after them is the menu's. */
  tabCount: number
  /** The slot of the page on show, or -1. */
  selected: number
  menuRowCount: number
  /** The height of each. */
  menuRowHeight: number
  /** The menu's height. */
  menuHeight: number
  /** Whose touches the bar must not take: a panel that stands open is closed by the first one. */
  openPanel: 'menu' | 'quickJump' | null
  /** The menu is on its way out. */
  isMenuClosing: boolean
  /** The quick-jump panel as it lies in the bar's area. */
  quickJump: { left: number; width: number; height: number; items: number } | null
  /** There the lens shows only once the finger drags. */
  isAndroid: boolean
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

export type TabTouchEvent =
  | { kind: 'down'; x: number; y: number; at: number; lensIsDown: boolean }
  | { kind: 'move'; x: number; y: number; at: number; lensIsDown: boolean }
  | { kind: 'up'; x: number; y: number; at: number }
  /** The system took the finger for something else. */
  | { kind: 'lost'; at: number }
  | { kind: 'time'; at: number }

export type TabBarAnimatedValueName =
  'lensX' | 'lift' | 'press' | 'stretch' | 'capsuleX' | 'capsuleOn' | 'menuRow' | 'menuCapsuleOn'
export type TabBarSpringName = 'lens' | 'lift' | 'stretch'

export type TabGestureEffect =
  /** `by` a spring, in so many milliseconds, or at once in none. */
  | { value: TabBarAnimatedValueName; to: number; by: TabBarSpringName | number }
  | {
      event:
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

export interface TabGestureTransition {
  gesture: TabGesture
  effects: TabGestureEffect[]
}

type Point = { x: number; y: number; at: number }

export const IDLE_TAB_GESTURE: TabGesture = {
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
export function nextTimerEventAt({ due }: TabGesture): number {
  'worklet'
  return Math.min(due.longPress, due.hold, due.rest, due.recoil, due.settle)
}

function clampToSlots(x: number, centers: readonly number[]): number {
  'worklet'
  return Math.min(centers.at(-1)!, Math.max(centers[0]!, x))
}

function isOverMoreSlot(x: number, y: number, { geo: { centers }, tabCount }: TabBarSnapshot): boolean {
  'worklet'
  return y >= -CANCEL_DISTANCE && x > (centers[tabCount - 1]! + centers[tabCount]!) / 2
}

function menuRowAt(
  x: number,
  y: number,
  { geo, menuHeight, menuRowCount, menuRowHeight: height }: TabBarSnapshot,
): number {
  'worklet'
  if (x < -MENU_SIDE_SLOP || x > geo.width + MENU_SIDE_SLOP) return -1
  const row = Math.floor((y - (FLOATING_TAB_BAR_HEIGHT - menuHeight) - PAD) / height)
  return row >= 0 && row < menuRowCount ? row : -1
}

function quickJumpRowAt(x: number, y: number, { geo, quickJump }: TabBarSnapshot): number {
  'worklet'
  if (!quickJump) return -1
  return quickJumpHighlightIndex({
    pointerWindowX: geo.left + x,
    pointerLocalY: y,
    popoverLeft: quickJump.left,
    popoverWidth: quickJump.width,
    popoverHeight: quickJump.height,
    gap: QUICK_JUMP_GAP,
    itemCount: quickJump.items,
  })
}

/** Goes out where it is. */
function lowerLens(gesture: TabGesture, effects: TabGestureEffect[], bar: TabBarSnapshot): void {
  'worklet'
  gesture.due.settle = NEVER
  effects.push(
    { value: 'lift', to: 0, by: 160 },
    { value: 'press', to: 0, by: 160 },
    { value: 'capsuleOn', to: bar.selected >= 0 ? 1 : 0, by: 400 },
  )
}

/** Glides onto a slot, and settles there a moment later. */
function lensHome(
  gesture: TabGesture,
  effects: TabGestureEffect[],
  bar: TabBarSnapshot,
  slot: number,
  at: number,
): void {
  'worklet'
  const center = bar.geo.centers[slot]
  if (center === undefined) {
    lowerLens(gesture, effects, bar)
    return
  }
  gesture.home = slot
  gesture.due.recoil = NEVER
  gesture.due.settle = at + Math.max(MIN_TOUCH_MS - (at - gesture.downAt), 0) + SETTLE_MS
  effects.push({ value: 'lensX', to: center, by: 'lens' }, { value: 'stretch', to: 0, by: 'stretch' })
}

function endGesture(gesture: TabGesture, effects: TabGestureEffect[]): void {
  'worklet'
  const { due } = gesture
  due.longPress = NEVER
  due.hold = NEVER
  due.rest = NEVER
  gesture.mode = 'idle'
  gesture.hovered = -1
  effects.push({ event: 'point', index: -1 })
}

/** The faster the finger, the longer the lens; where the finger brakes, it springs back once. */
function stretchLens(gesture: TabGesture, effects: TabGestureEffect[], at: number): void {
  'worklet'
  const currentStretch = Math.min(gesture.speed / MAX_SPEED, 1) * MAX_STRETCH
  gesture.peak = Math.max(gesture.peak, currentStretch)
  if (at < gesture.brakesUntil) return
  if (gesture.peak > MIN_RECOIL_PEAK && currentStretch < BRAKING_RATIO * gesture.peak) {
    effects.push({ value: 'stretch', to: -RECOIL_RATIO * gesture.peak, by: RECOIL_MS })
    gesture.peak = 0
    gesture.brakesUntil = at + BRAKING_MS
    gesture.due.recoil = at + RECOIL_MS
  } else effects.push({ value: 'stretch', to: currentStretch, by: 'stretch' })
}

function dragLens(
  gesture: TabGesture,
  effects: TabGestureEffect[],
  bar: TabBarSnapshot,
  { x, y, at, lensIsDown }: Point & { lensIsDown: boolean },
): void {
  'worklet'
  const { due } = gesture
  const { centers } = bar.geo
  if (!gesture.moved && Math.hypot(x - gesture.x0, y - gesture.y0) > DRAG_THRESHOLD) {
    gesture.moved = true
    due.longPress = NEVER
    if (bar.isAndroid) {
      if (lensIsDown) effects.push({ value: 'lensX', to: centers[bar.selected] ?? x, by: 0 })
      effects.push({ value: 'lift', to: 1, by: 'lift' }, { value: 'capsuleOn', to: 0, by: 160 })
    }
  }
  if (bar.isAndroid && !gesture.moved) return

  const target = clampToSlots(x - gesture.grab, centers)
  effects.push({ value: 'lensX', to: target, by: 'lens' })
  const slot = findNearestTabSlot(target, centers)
  if (slot !== gesture.slot) {
    gesture.slot = slot
    gesture.ticked = slot
    effects.push({ event: 'point', index: slot }, { event: 'tick', index: slot })
  }
  stretchLens(gesture, effects, at)
  due.rest = at + REST_MS

  if (!isOverMoreSlot(x, y, bar)) {
    due.hold = NEVER
    gesture.holdX = NEVER
  } else if (!(Math.hypot(x - gesture.holdX, y - gesture.holdY) <= HOLD_TOLERANCE)) {
    gesture.holdX = x
    gesture.holdY = y
    due.hold = at + HOLD_MS
  }
}

function moveTouch(
  gesture: TabGesture,
  effects: TabGestureEffect[],
  bar: TabBarSnapshot,
  { x, y, at, lensIsDown }: Point & { lensIsDown: boolean },
): void {
  'worklet'
  if (at > gesture.at) gesture.speed = (Math.abs(x - gesture.x) / (at - gesture.at)) * 1000
  gesture.x = x
  gesture.at = at
  if (gesture.mode === 'lens') dragLens(gesture, effects, bar, { x, y, at, lensIsDown })
  if (gesture.mode !== 'quickJump' && gesture.mode !== 'menu') return
  if (y < gesture.openY - ARMING_DISTANCE) gesture.armed = true
  if (!gesture.armed) return
  const row = gesture.mode === 'menu' ? menuRowAt(x, y, bar) : quickJumpRowAt(x, y, bar)
  if (row === gesture.hovered) return
  gesture.hovered = row
  if (gesture.mode === 'quickJump') effects.push({ event: 'highlight', index: row })
  if (row < 0) return
  effects.push({ event: 'tick', index: row })
  if (gesture.mode === 'menu')
    effects.push({ value: 'menuRow', to: row, by: 80 }, { value: 'menuCapsuleOn', to: 1, by: 80 })
}

function startTouch(
  gesture: TabGesture,
  effects: TabGestureEffect[],
  bar: TabBarSnapshot,
  { x, y, at, lensIsDown }: Point & { lensIsDown: boolean },
): void {
  'worklet'
  const { centers } = bar.geo
  const slot = findNearestTabSlot(x, centers)
  const { home } = gesture
  const { settle, recoil } = gesture.due
  Object.assign(gesture, IDLE_TAB_GESTURE, { x0: x, y0: y, x, at, downAt: at, slot, home })
  gesture.due = { longPress: NEVER, hold: NEVER, rest: NEVER, recoil, settle }
  if (bar.openPanel) {
    effects.push({ event: bar.openPanel === 'menu' ? 'closeMenu' : 'closeQuickJump', index: -1 })
    return
  }
  if (slot === bar.tabCount) {
    gesture.mode = 'menu'
    gesture.openY = y
    effects.push({ event: 'openMenu', index: -1 })
    return
  }
  gesture.mode = 'lens'
  gesture.due.settle = NEVER
  gesture.due.longPress = at + LONG_PRESS_DELAY_MS
  // The selected slot is taken where the finger touches it: the lens doesn't jump.
  if (slot === bar.selected) gesture.grab = x - centers[slot]!
  if (bar.isMenuClosing) effects.push({ event: 'endMenu', index: -1 })
  if (bar.isAndroid) return
  const target = clampToSlots(x - gesture.grab, centers)
  if (lensIsDown) effects.push({ value: 'lensX', to: centers[bar.selected] ?? target, by: 0 })
  effects.push(
    { value: 'lensX', to: target, by: 'lens' },
    { value: 'lift', to: 1, by: 'lift' },
    { value: 'press', to: 1, by: 'lift' },
    { value: 'capsuleOn', to: 0, by: 250 },
  )
}

function releaseTouch(
  gesture: TabGesture,
  effects: TabGestureEffect[],
  bar: TabBarSnapshot,
  { x, y, at }: Point,
): void {
  'worklet'
  const { mode, hovered, armed, slot } = gesture
  endGesture(gesture, effects)
  if (mode === 'quickJump') {
    if (hovered >= 0) effects.push({ event: 'chooseJump', index: hovered })
    else if (armed) effects.push({ event: 'closeQuickJump', index: -1 })
  } else if (mode === 'menu') {
    if (hovered >= 0) effects.push({ event: 'choosePlace', index: hovered })
    else if (armed) effects.push({ event: 'closeMenu', index: -1 })
  }
  if (mode !== 'lens') return
  if (isOverMoreSlot(x, y, bar)) {
    lowerLens(gesture, effects, bar)
    effects.push({ event: 'openMenu', index: -1 })
  } else if (y < -CANCEL_DISTANCE)
    lensHome(gesture, effects, bar, bar.selected < bar.tabCount ? bar.selected : -1, at)
  else if (slot >= bar.tabCount) lowerLens(gesture, effects, bar)
  else {
    const isOther = slot !== bar.selected
    if (isOther && gesture.ticked !== slot) effects.push({ event: 'tick', index: slot })
    // The selected tab may show one of its chats: a tap leads to its own page.
    if (isOther || !gesture.moved) effects.push({ event: 'chooseTab', index: slot })
    if (bar.isAndroid && !gesture.moved) return
    if (gesture.moved || slot !== bar.selected || at - gesture.downAt >= SHORT_TAP_MS)
      lensHome(gesture, effects, bar, slot, at)
    else
      effects.push(
        { value: 'lift', to: 0, by: 140 },
        { value: 'press', to: 0, by: 140 },
        { value: 'capsuleOn', to: 1, by: 200 },
      )
  }
}

function cancelTouch(
  gesture: TabGesture,
  effects: TabGestureEffect[],
  bar: TabBarSnapshot,
  at: number,
): void {
  'worklet'
  const { mode } = gesture
  endGesture(gesture, effects)
  if (mode === 'menu') effects.push({ event: 'closeMenu', index: -1 })
  else if (mode === 'quickJump') effects.push({ event: 'highlight', index: -1 })
  else if (mode === 'lens') lensHome(gesture, effects, bar, bar.selected, at)
}

function runDueTimers(
  gesture: TabGesture,
  effects: TabGestureEffect[],
  bar: TabBarSnapshot,
  at: number,
): void {
  'worklet'
  const { due } = gesture
  const { centers, spacing } = bar.geo
  if (due.longPress <= at) {
    due.longPress = NEVER
    gesture.mode = 'quickJump'
    gesture.openY = gesture.y0
    if (!bar.isAndroid)
      effects.push(
        { value: 'lift', to: 0, by: 120 },
        { value: 'press', to: 0, by: 120 },
        { value: 'capsuleOn', to: bar.selected >= 0 ? 1 : 0, by: 160 },
      )
    effects.push({ event: 'point', index: gesture.slot }, { event: 'openQuickJump', index: gesture.slot })
  }
  if (due.rest <= at) {
    due.rest = NEVER
    // A finger that stands still tells nothing of it.
    gesture.speed = 0
    stretchLens(gesture, effects, at)
    const center = centers[gesture.slot]!
    if (Math.abs(clampToSlots(gesture.x - gesture.grab, centers) - center) <= SNAP_RANGE * spacing)
      effects.push({ value: 'lensX', to: center, by: 'lens' })
  }
  if (due.hold <= at) {
    due.hold = NEVER
    due.rest = NEVER
    gesture.mode = 'menu'
    gesture.openY = gesture.holdY
    gesture.armed = false
    effects.push({ event: 'openMenu', index: -1 })
  }
  if (due.recoil <= at) {
    due.recoil = NEVER
    effects.push({ value: 'stretch', to: 0, by: 'stretch' })
  }
  if (due.settle <= at) {
    due.settle = NEVER
    effects.push(
      { value: 'capsuleX', to: centers[gesture.home]!, by: 0 },
      { value: 'lift', to: 0, by: 'lift' },
      { value: 'press', to: 0, by: 'lift' },
      { value: 'capsuleOn', to: 1, by: 400 },
    )
  }
}

export function getNextGesture(
  previous: TabGesture,
  event: TabTouchEvent,
  bar: TabBarSnapshot,
): TabGestureTransition {
  'worklet'
  const gesture = { ...previous, due: { ...previous.due } }
  const effects: TabGestureEffect[] = []
  if (event.kind === 'down') startTouch(gesture, effects, bar, event)
  else if (event.kind === 'move') moveTouch(gesture, effects, bar, event)
  else if (event.kind === 'up') releaseTouch(gesture, effects, bar, event)
  else if (event.kind === 'lost') cancelTouch(gesture, effects, bar, event.at)
  else runDueTimers(gesture, effects, bar, event.at)
  return { gesture, effects }
}

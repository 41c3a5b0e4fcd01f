// State machine for touches on the tab bar. Turns touch and timer events into animations and actions. Runs on the UI
// thread, and reads no clock, so that tests can control the time.
import { QUICK_JUMP_GAP, quickJumpHighlightIndex } from '../quickJump/quickJumpPanelGeometry'
import { type BarGeometry, FLOATING_TAB_BAR_HEIGHT, findNearestTabSlot, PAD } from './tabBarGeometry'

export const LONG_PRESS_DELAY_MS = 280
/** Movement, in points, after which a press becomes a drag. */
const DRAG_THRESHOLD = 6
/**
 * How far up the finger must move, in points, before it can choose a menu row. Prevents an unsteady tap from choosing
 * one.
 */
const ARMING_DISTANCE = 10
/** A drag that ends more than this far above the bar is cancelled. */
const CANCEL_DISTANCE = 20
/** During a drag, the menu opens if the finger stays over the menu's slot for this time, within this distance. */
const HOLD_MS = 300
const HOLD_TOLERANCE = 8
/** Time without movement after which the finger counts as stopped. */
const REST_MS = 120
/**
 * If the finger stops this close to the center of a slot, the lens snaps to that slot. 1 is the distance between two
 * slots.
 */
const SNAP_RANGE = 0.15
/** After a shorter tap on the selected tab, the lens disappears at once instead of settling first. */
const SHORT_TAP_MS = 180
/**
 * The lens settles this long after the finger was lifted. A touch shorter than `MIN_TOUCH_MS` counts as that long, so
 * that the lens stays visible for a moment.
 */
const SETTLE_MS = 160
const MIN_TOUCH_MS = 120
/** How far, in points, the finger may leave the menu at the sides and still select a row. */
const MENU_SIDE_SLOP = 24
/** The lens reaches its maximum stretch at this speed of the finger, in points per second. */
const MAX_SPEED = 800
const MAX_STRETCH = 0.15
/**
 * If the stretch falls below `BRAKING_RATIO` times its peak, the lens recoils: it becomes narrower by `RECOIL_RATIO`
 * times the peak. It doesn't recoil after a smaller peak than `MIN_RECOIL_PEAK`, nor twice within `BRAKING_MS`.
 */
const MIN_RECOIL_PEAK = 0.04
const BRAKING_RATIO = 0.35
const RECOIL_RATIO = 0.7
const RECOIL_MS = 60
const BRAKING_MS = 130

const NEVER = Number.POSITIVE_INFINITY

/** What the gesture needs to know about the tab bar. */
export interface TabBarSnapshot {
  geo: BarGeometry
  /** Number of tabs. The slot after them opens the menu. */
  tabCount: number
  /** Slot of the current page, or -1. */
  selected: number
  menuRowCount: number
  /** Height of each menu row. */
  menuRowHeight: number
  /** Height of the menu. */
  menuHeight: number
  /** The panel that is open when a touch starts. That touch only closes the panel. */
  openPanel: 'menu' | 'quickJump' | null
  /** The menu's closing animation is running. */
  isMenuClosing: boolean
  /** Position and size of the quick-jump panel within the bar's area, or null while it is closed. */
  quickJump: { left: number; width: number; height: number; items: number } | null
  /** On Android, the lens appears only during a drag. */
  isAndroid: boolean
}

export interface TabGesture {
  mode: 'idle' | 'lens' | 'quickJump' | 'menu'
  /** Position at which the touch started. */
  x0: number
  y0: number
  /**
   * The last touch event: the finger's position (`x`), the time in milliseconds (`at`), and the finger's speed in
   * points per second (`speed`).
   */
  x: number
  at: number
  speed: number
  /** How far the finger is to the right of the lens's center. Stays the same during a touch. */
  grab: number
  /** The finger has moved far enough for a drag. */
  moved: boolean
  /** The slot nearest to the lens. */
  slot: number
  /** The slot at which the lens settles. */
  home: number
  /** The last slot for which the phone gave haptic feedback. */
  ticked: number
  downAt: number
  /** Position at which the finger started to hold over the menu's slot. */
  holdX: number
  holdY: number
  /** The finger has risen far enough to choose rows. */
  armed: boolean
  /** The finger's y position when the menu or the panel opened. */
  openY: number
  /** Row of the menu or the panel under the finger, or -1. */
  hovered: number
  /** Largest stretch of the lens since its last recoil. */
  peak: number
  /** Until this time, the lens doesn't follow the finger's speed, because it recoils. */
  brakesUntil: number
  /** When the next timer event of each kind is due, in milliseconds. */
  due: { longPress: number; hold: number; rest: number; recoil: number; settle: number }
}

/** `lensIsDown`: the lens is hidden, so it can appear at another position without a visible jump. */
export type TabTouchEvent =
  | { kind: 'down'; x: number; y: number; at: number; lensIsDown: boolean }
  | { kind: 'move'; x: number; y: number; at: number; lensIsDown: boolean }
  | { kind: 'up'; x: number; y: number; at: number }
  /** The system took over the touch, for example for a gesture of its own. */
  | { kind: 'lost'; at: number }
  /** The app has ignored the tab that the last touch chose. */
  | { kind: 'rejected'; at: number }
  | { kind: 'time'; at: number }

/**
 * - `lensX`: center of the lens, the highlight that follows the finger
 * - `lift`: 0 while the lens is hidden, 1 while it is fully lifted
 * - `press`: 1 while the bar is slightly enlarged, because it is pressed
 * - `stretch`: how much wider the lens is because of the finger's speed; negative while it recoils
 * - `capsuleX`, `capsuleOn`: center and opacity of the capsule, the highlight behind the selected tab
 * - `menuRow`, `menuCapsuleOn`: row and opacity of the highlight in the menu
 */
export type TabBarAnimatedValueName =
  'lensX' | 'lift' | 'press' | 'stretch' | 'capsuleX' | 'capsuleOn' | 'menuRow' | 'menuCapsuleOn'
export type TabBarSpringName = 'lens' | 'lift' | 'stretch'

export type TabBarEffect =
  /** Animates a value: `by` is the name of a spring, or a duration in milliseconds. 0 sets the value immediately. */
  | { value: TabBarAnimatedValueName; to: number; by: TabBarSpringName | number }
  | {
      event:
        | 'openMenu'
        | 'closeMenu'
        /** Closes the menu without an animation. */
        | 'endMenu'
        | 'closeQuickJump'
        /** `index` is the slot. */
        | 'openQuickJump'
        /** `index` is the panel's row under the finger, or -1. */
        | 'highlight'
        /** `index` is the row of the quick-jump panel. */
        | 'chooseJump'
        /** `index` is the row of the menu. */
        | 'choosePlace'
        /** `index` is the slot. */
        | 'chooseTab'
        /** `index` is the slot under the lens, or -1. */
        | 'point'
        /** Haptic feedback: the finger has reached another slot or row. */
        | 'tick'
      index: number
    }

export interface TabGestureWithEffects {
  gesture: TabGesture
  effects: TabBarEffect[]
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

// Each function may only use functions declared above it. Otherwise they aren't available on the UI thread.

/** Time at which the next "time" event is needed. */
export function nextTimerDueTime({ due }: TabGesture): number {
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

/**
 * Shows the capsule at the slot of the current page. It may still be at the previous page's slot, because it doesn't
 * follow a page change while the lens is in use. On Android, it is visible during a tap, so it glides.
 */
function showCapsule(
  effects: TabBarEffect[],
  { geo, selected, isAndroid }: TabBarSnapshot,
  durationMs: number,
): void {
  'worklet'
  const center = geo.centers[selected]
  if (center !== undefined) effects.push({ value: 'capsuleX', to: center, by: isAndroid ? 'lens' : 0 })
  effects.push({ value: 'capsuleOn', to: center === undefined ? 0 : 1, by: durationMs })
}

/** Hides the lens at its current position. */
function lowerLens(gesture: TabGesture, effects: TabBarEffect[], bar: TabBarSnapshot): void {
  'worklet'
  gesture.due.settle = NEVER
  effects.push({ value: 'lift', to: 0, by: 160 }, { value: 'press', to: 0, by: 160 })
  showCapsule(effects, bar, 400)
}

/** Moves the lens to a slot, where it settles a moment later. */
function lensHome(
  gesture: TabGesture,
  effects: TabBarEffect[],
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

function endGesture(gesture: TabGesture, effects: TabBarEffect[]): void {
  'worklet'
  const { due } = gesture
  due.longPress = NEVER
  due.hold = NEVER
  due.rest = NEVER
  gesture.mode = 'idle'
  gesture.hovered = -1
  effects.push({ event: 'point', index: -1 })
}

/** Stretches the lens with the finger's speed. When the finger slows down, the lens springs back once. */
function stretchLens(gesture: TabGesture, effects: TabBarEffect[], at: number): void {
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
  effects: TabBarEffect[],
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
    // The "More" slot has no quick-jump panel. Holding it opens the menu.
    if (slot === bar.tabCount) due.longPress = NEVER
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
  effects: TabBarEffect[],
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
  effects: TabBarEffect[],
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
  // If the touch starts on the selected slot, keep the distance between the finger and the lens. Otherwise, the lens
  // would jump to the finger.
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
  effects: TabBarEffect[],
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
    // Also report a tap on the selected tab, because the tab may be showing one of its chats. The tap then opens the
    // tab's own page.
    if (isOther || !gesture.moved) effects.push({ event: 'chooseTab', index: slot })
    if (bar.isAndroid && !gesture.moved) {
      if (!isOther) showCapsule(effects, bar, 160)
      return
    }
    if (gesture.moved || slot !== bar.selected || at - gesture.downAt >= SHORT_TAP_MS)
      lensHome(gesture, effects, bar, slot, at)
    else {
      effects.push({ value: 'lift', to: 0, by: 140 }, { value: 'press', to: 0, by: 140 })
      showCapsule(effects, bar, 200)
    }
  }
}

function cancelTouch(gesture: TabGesture, effects: TabBarEffect[], bar: TabBarSnapshot, at: number): void {
  'worklet'
  const { mode } = gesture
  endGesture(gesture, effects)
  if (mode === 'menu') effects.push({ event: 'closeMenu', index: -1 })
  else if (mode === 'quickJump') effects.push({ event: 'highlight', index: -1 })
  else if (mode === 'lens') lensHome(gesture, effects, bar, bar.selected, at)
}

function runDueTimers(gesture: TabGesture, effects: TabBarEffect[], bar: TabBarSnapshot, at: number): void {
  'worklet'
  const { due } = gesture
  const { centers, spacing } = bar.geo
  if (due.longPress <= at) {
    due.longPress = NEVER
    // The finger may have slipped to the "More" slot while the lens is still on its tab. Don't open the menu as well.
    due.hold = NEVER
    due.rest = NEVER
    gesture.mode = 'quickJump'
    gesture.openY = gesture.y0
    if (!bar.isAndroid) effects.push({ value: 'lift', to: 0, by: 120 }, { value: 'press', to: 0, by: 120 })
    showCapsule(effects, bar, 160)
    effects.push({ event: 'point', index: gesture.slot }, { event: 'openQuickJump', index: gesture.slot })
  }
  if (due.rest <= at) {
    due.rest = NEVER
    // A finger that stops moving sends no events, so its speed has to be reset here.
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
): TabGestureWithEffects {
  'worklet'
  const gesture = { ...previous, due: { ...previous.due } }
  const effects: TabBarEffect[] = []
  if (event.kind === 'down') startTouch(gesture, effects, bar, event)
  else if (event.kind === 'move') moveTouch(gesture, effects, bar, event)
  else if (event.kind === 'up') releaseTouch(gesture, effects, bar, event)
  else if (event.kind === 'lost') cancelTouch(gesture, effects, bar, event.at)
  else if (event.kind === 'rejected') {
    // If the next touch has already started, it moves the lens.
    if (gesture.mode === 'idle') lensHome(gesture, effects, bar, bar.selected, event.at)
  } else runDueTimers(gesture, effects, bar, event.at)
  return { gesture, effects }
}

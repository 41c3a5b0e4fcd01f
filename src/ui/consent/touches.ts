// A tap belongs to what was under the finger before it. Whatever came to that place since the last tap (a page, a row
// that moved up, a button that became another one) isn't pressed by a quick next one. What stood there and says the
// same takes quick taps, as a stepper, a key or a tab does.

import { t } from '@/i18n'
import type { Pressable, Touch, TouchWatch, WhatLiesAt } from '@/platform/everyTouch'
import { createListeners } from '../listeners'

/** Nobody reads something new, decides and presses it sooner. */
const QUICK_MS = 800
/** Who noticed that a tap did nothing and repeats it takes longer than who just goes on tapping. */
const REPEAT_MS = 500
/** Two taps within are one double tap. */
const DOUBLE_TAP_MS = 300
/** For what nobody here asked for, such as a link on another site: longer than the beat of a game. */
export const UNASKED_STILL_MS = 1500
/** How far apart a hurried finger comes down when it means one place. */
const SAME_PLACE = 64
/** A finger that went further has scrolled or dragged. */
const TAP_REACH = 12

interface Tap extends Touch {
  readonly pressed: Pressable | null
}

const isNear = (a: Touch, b: Touch, reach: number) => Math.hypot(a.x - b.x, a.y - b.y) <= reach

const listeners = createListeners()
let touchedAt = Number.NEGATIVE_INFINITY
let held = false
let down: Touch | null = null
let lastTap: Tap | null = null
let isUnasked = false
let kept = false

function noteTouch(isDown: boolean, at: number): void {
  touchedAt = at
  held = isDown
  listeners.notify()
}

export const onTouch = listeners.subscribe

export const isHeld = () => held

/** Whether the newest touch presses nothing: for what acts under a finger without being a button. */
export const isKept = () => kept

/** The display shows what nobody here asked for: nothing of it is pressed before the finger has rested. */
export function waitForRest(): void {
  isUnasked = true
  touchedAt = performance.now()
}

/** Each page has its own, and whoever leaves several in a row means them all. */
const isBack = (button: Pressable | null) => button?.words === t('Back')

function isMeant(touch: Touch, whatLiesAt: WhatLiesAt): boolean {
  const pause = touch.at - touchedAt
  if (isUnasked && pause < UNASKED_STILL_MS) return false
  isUnasked = false

  const pressed = whatLiesAt(touch.x, touch.y)
  if (lastTap && pause < (kept ? REPEAT_MS : QUICK_MS) && isNear(touch, lastTap, SAME_PLACE)) {
    const { x, y, pressed: before } = lastTap
    const isAsBefore = whatLiesAt(x, y)?.button === before?.button
    const isAnother = pressed?.button === before?.button && pressed?.words !== before?.words
    const isNextBack = isBack(pressed) && isBack(before) && pause > DOUBLE_TAP_MS
    // Whoever goes on tapping is still at what he tapped first.
    if ((!isAsBefore || isAnother) && !isNextBack) return false
  }
  lastTap = { ...touch, pressed }
  return true
}

export const touchWatch: TouchWatch = {
  mayPress(touch, whatLiesAt) {
    kept = !isMeant(touch, whatLiesAt)
    down = touch
    noteTouch(touch.isHeld, touch.at)
    return !kept
  },
  onUp(touch) {
    if (down && !isNear(touch, down, TAP_REACH)) lastTap = null
    noteTouch(false, touch.at)
  },
  onLost() {
    lastTap = null
    noteTouch(false, performance.now())
  },
}

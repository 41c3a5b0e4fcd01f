// A tap belongs to what was under the finger before it. Whatever came to that place since the last tap (a page, a row
// that moved up, a button that became another one) isn't pressed by a quick next one. What stood there and says the
// same takes quick taps, as a stepper, a key or a tab does.

import { t } from '@/i18n'
import type { Pressable, Touch, TouchWatch, WhatLiesAt } from '@/platform/everyTouch'
import { createListeners } from '../listeners'

/** Nobody reads something new, decides and presses it sooner. */
export const QUICK_MS = 800
/** Two taps with less between them are one double tap. */
const DOUBLE_TAP_MS = 200
/** Nobody repeats by mistake what took a finger so long. */
const HELD_MS = 400
/** For what nobody here asked for, such as a link on another site: longer than the beat of a game. */
export const UNASKED_STILL_MS = 1500
/** Who touches a page sooner was busy before it came. */
const SEEN_MS = 250
/** The least between two touches of somebody who looks at what they do. */
const PACE_MS = 700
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
/** How long the finger has to rest; null where all that is shown was asked for. */
let restMs: number | null = null
let isFirst = false
/** The finger hasn't rested since something came into sight unasked, though it may be heard by now. */
let isBusy = false
let kept = false
let answerableAt = Number.NEGATIVE_INFINITY

function noteTouch(isDown: boolean, at: number): void {
  if (at - touchedAt >= UNASKED_STILL_MS) isBusy = false
  // A busy page hears late of a tap that came before the newest one that it knows.
  touchedAt = Math.max(touchedAt, at)
  held = isDown
  listeners.notify()
}

export const onTouch = listeners.subscribe

export const isHeld = () => held

/**
 * How long a question has to stand untouched before its answer lets something happen: a game that has just led here may be
 * played as slowly as a person taps.
 */
export const stillFor = (ms: number) => (isBusy ? Math.max(ms, UNASKED_STILL_MS) : ms)

/** Whether the newest touch presses nothing: for what acts under a finger without being a button. */
export const isKept = () => kept

/** The display shows what nobody here asked for: nothing of it is pressed before the finger has rested. */
export function waitForRest(): void {
  const now = performance.now()
  // Told again before anybody has touched it, it is the same page.
  isFirst = (restMs !== null && isFirst) || now - touchedAt > PACE_MS
  restMs = UNASKED_STILL_MS
  isBusy = true
  touchedAt = now
}

/** A question can be answered from now on. A touch from before, of which a busy machine tells late, isn't its answer. */
export function beginAnswers(): void {
  answerableAt = performance.now()
}

function hasRested(at: number): boolean {
  const pause = at - touchedAt
  if (restMs !== null && pause < restMs) {
    // Whoever has seen the page, and touches it again when nothing happens, means it.
    restMs = isFirst && pause >= SEEN_MS ? PACE_MS : UNASKED_STILL_MS
    isFirst = false
    return false
  }
  restMs = null
  return true
}

/** One too many of these loses nothing, and whoever taps on means them all. */
const isHarmless = (button: Pressable | null) =>
  button !== null &&
  (button.opens ||
    [t('Back'), t('Close'), t('Next'), t('Menu'), t('Menu, new replies')].includes(button.words))

/** Whoever hits it again and again never rests, and must be heard. */
const isUrgent = (button: Pressable | null) =>
  button !== null && [t('Emergency stop'), t('Stop')].includes(button.words)

function isMeant(touch: Touch, whatLiesAt: WhatLiesAt): boolean {
  const pressed = whatLiesAt(touch.x, touch.y)
  if (touch.at < answerableAt || !hasRested(touch.at)) return isHarmless(pressed) || isUrgent(pressed)

  const pause = lastTap ? touch.at - lastTap.at : QUICK_MS
  if (lastTap && pause < QUICK_MS && isNear(touch, lastTap, SAME_PLACE)) {
    const { x, y, pressed: before } = lastTap
    const isAsBefore = whatLiesAt(x, y)?.button === before?.button
    const isAnother = pressed?.button === before?.button && pressed?.words !== before?.words
    const isSteady = pause > DOUBLE_TAP_MS && isHarmless(before) && isHarmless(pressed)
    if ((!isAsBefore || isAnother) && !isSteady) return false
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
  mayPressByKey(at, writes) {
    const may = hasRested(at) && (writes || at >= answerableAt)
    // Whoever goes on writing touches nothing else.
    if (!may || !writes) noteTouch(false, at)
    return may
  },
  onUp(touch) {
    if (down && (touch.at - down.at > HELD_MS || !isNear(touch, down, TAP_REACH))) lastTap = null
    else if (lastTap && !kept) lastTap = { ...lastTap, at: touch.at }
    noteTouch(false, touch.at)
  },
  onLost() {
    lastTap = null
    noteTouch(false, performance.now())
  },
}

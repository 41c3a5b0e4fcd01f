// A tap belongs to what its finger had seen there. Not heard are:
//   a quick second tap, on what came to that place since the last one (a page, a row that moved up, a button that became
//     another one). What stood there and says the same takes quick taps, as a stepper, a key or a tab does
//   taps on a page that nobody here asked for, such as one to which a game on another site leads: see `unasked`
//   a tap from before the question could be answered that it would answer
// Whoever only leaves or stops something is heard in spite of the last two.

import { t } from '@/i18n'
import type { Pressable, Touch, TouchWatch, WhatLiesAt } from '@/platform/everyTouch'
import { createListeners } from '../listeners'

/** Nobody reads something new, decides and presses it sooner. */
export const QUICK_MS = 800
/** Two taps with less between them are one double tap. */
const DOUBLE_TAP_MS = 200
/** Nobody repeats by mistake what took a finger so long. */
const HELD_MS = 400
/** A finger has rested: longer than the beat of a game. */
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

const NO_TAP: Tap = { x: 0, y: 0, at: Number.NEGATIVE_INFINITY, isHeld: false, pressed: null }

const isNear = (a: Touch, b: Touch, reach: number) => Math.hypot(a.x - b.x, a.y - b.y) <= reach

const listeners = createListeners()
let touchedAt = Number.NEGATIVE_INFINITY
let held = false
/** The last one that was heard. */
let lastTap = NO_TAP
let kept = false
let answerableAt = Number.NEGATIVE_INFINITY
/**
 * How a page fares that nobody here asked for. Once the finger has rested, it is a page like any other: null.
 *   new    no finger was busy when it came
 *   tried  somebody who may have seen it has touched it, and nothing happened: a second touch at a person's pace is meant
 *   heard  that came. What lets something happen still wants a finger that has rested
 *   busy   the finger goes on with what it did before, and isn't heard
 */
let unasked: 'new' | 'tried' | 'heard' | 'busy' | null = null

function noteTouch(isDown: boolean, at: number): void {
  // A busy machine tells late of a tap that came before the newest one that is known.
  touchedAt = Math.max(touchedAt, at)
  held = isDown
  listeners.notify()
}

export const onTouch = listeners.subscribe

export const isHeld = () => held

/** How long a question has to stand untouched before its answer lets something happen. */
export const stillFor = (ms: number) => (unasked ? Math.max(ms, UNASKED_STILL_MS) : ms)

/** Whether the newest touch presses nothing: for what acts under a finger without being a button. */
export const isKept = () => kept

/** The display shows what nobody here asked for. */
export function waitForRest(): void {
  const now = performance.now()
  // Told again before anybody has touched it, it is the same page.
  unasked = unasked === 'new' || now - touchedAt > PACE_MS ? 'new' : 'busy'
  touchedAt = now
}

/** A question can be answered from now on. */
export function beginAnswers(): void {
  answerableAt = performance.now()
}

/** Takes note of a touch, or key, and says whether it came late enough. What only writes answers no question. */
function isInTime(at: number, answers = true): boolean {
  const pause = at - touchedAt
  if (pause >= UNASKED_STILL_MS) unasked = null
  else if (unasked === 'new') unasked = pause >= SEEN_MS ? 'tried' : 'busy'
  else if (unasked === 'tried') unasked = pause >= PACE_MS ? 'heard' : 'busy'
  return (unasked === null || unasked === 'heard') && (!answers || at >= answerableAt)
}

/** One too many of these loses nothing, and whoever taps on means them all. */
const isHarmless = (button: Pressable | null) =>
  button !== null &&
  (button.opens ||
    [t('Back'), t('Close'), t('Next'), t('Menu'), t('Menu, new replies')].includes(button.words))

/** Whoever hits it again and again never rests, and must be heard. */
const isUrgent = (button: Pressable | null) =>
  button !== null && [t('Emergency stop'), t('Stop')].includes(button.words)

function isMeant(tap: Tap, whatLiesAt: WhatLiesAt): boolean {
  const { pressed } = tap
  if (!isInTime(tap.at)) return isHarmless(pressed) || isUrgent(pressed)

  const { x, y, at, pressed: before } = lastTap
  const pause = tap.at - at
  if (pause >= QUICK_MS || !isNear(tap, lastTap, SAME_PLACE)) return true
  const isAsBefore = whatLiesAt(x, y)?.button === before?.button
  const isAnother = pressed?.button === before?.button && pressed?.words !== before?.words
  const isSteady = pause > DOUBLE_TAP_MS && isHarmless(before) && isHarmless(pressed)
  return (isAsBefore && !isAnother) || isSteady
}

export const touchWatch: TouchWatch = {
  mayPress(touch, whatLiesAt) {
    const tap = { ...touch, pressed: whatLiesAt(touch.x, touch.y) }
    kept = !isMeant(tap, whatLiesAt)
    if (!kept) lastTap = tap
    noteTouch(touch.isHeld, touch.at)
    return !kept
  },
  mayPressByKey(at, writes) {
    const may = isInTime(at, !writes)
    // Whoever goes on writing touches nothing else.
    if (!may || !writes) noteTouch(false, at)
    return may
  },
  onUp(touch) {
    const isTap = touch.at - lastTap.at <= HELD_MS && isNear(touch, lastTap, TAP_REACH)
    if (!kept) lastTap = isTap ? { ...lastTap, at: touch.at } : NO_TAP
    noteTouch(false, touch.at)
  },
  onLost() {
    lastTap = NO_TAP
    noteTouch(false, performance.now())
  },
}

// A tap belongs to what its finger had seen there. Not heard are:
//   a quick second tap, on what came to that place since the last one (a page, a row that moved up, a button that became
//     another one). What stood there and says the same takes quick taps, as a stepper, a key or a tab does
//   taps on a page that nobody here asked for, such as one to which a game on another site leads: see `unsolicitedPage`
//   a tap from before the question could be answered that it would answer
// Whoever only leaves or stops something is heard in spite of the last two.

import { t } from '@/i18n'
import type {
  FindPressTarget,
  PressTarget,
  TouchInterceptorHandlers,
  TouchPoint,
} from '@/platform/touchInterceptor'
import { createListeners } from '../listeners'

/** Nobody reads something new, decides and presses it sooner. */
export const MIN_USER_REACTION_MS = 800
/** Two taps with less between them are one double tap. */
const DOUBLE_TAP_MS = 200
/** Nobody repeats by mistake what took a finger so long. */
const MAX_TAP_MS = 400
/** A finger has rested: longer than the beat of a game. */
export const UNSOLICITED_PAGE_ANSWER_DELAY_MS = 1500
/** Who touches a page sooner was busy before it came. */
const MIN_NOTICE_MS = 250
/** The least between two touches of somebody who looks at what they do. */
const MIN_DELIBERATE_PAUSE_MS = 700
/** How far apart a hurried finger comes down when it means one place. */
const SAME_SPOT_DISTANCE = 64
/** A finger that went further has scrolled or dragged. */
const MAX_TAP_MOVEMENT = 12

interface Tap extends TouchPoint {
  readonly target: PressTarget | null
}

const NO_TAP: Tap = { x: 0, y: 0, at: Number.NEGATIVE_INFINITY, isHeld: false, target: null }

const isNear = (a: TouchPoint, b: TouchPoint, maxDistance: number) =>
  Math.hypot(a.x - b.x, a.y - b.y) <= maxDistance

const listeners = createListeners()
let lastTouchAt = Number.NEGATIVE_INFINITY
let isDownNow = false
/** The last one that was heard. */
let lastTap = NO_TAP
let isLastTouchRejected = false
let answerableAt = Number.NEGATIVE_INFINITY
/**
 * How a page fares that nobody here asked for. Once the finger has rested, it is a page like any other: null.
 *   new    no finger was busy when it came
 *   tried  somebody who may have seen it has touched it, and nothing happened: a second touch at a person's pace is meant
 *   heard  that came. What lets something happen still wants a finger that has rested
 *   busy   the finger goes on with what it did before, and isn't heard
 */
let unsolicitedPage: 'new' | 'tried' | 'heard' | 'busy' | null = null

function recordTouch(isDown: boolean, at: number): void {
  // A busy machine tells late of a tap that came before the newest one that is known.
  lastTouchAt = Math.max(lastTouchAt, at)
  isDownNow = isDown
  listeners.notify()
}

export const onTouch = listeners.subscribe

export const isFingerDown = () => isDownNow

/** How long a question has to stand untouched before its answer lets something happen. */
export const answerDelayForCurrentPage = (usualDelayMs: number) =>
  unsolicitedPage ? Math.max(usualDelayMs, UNSOLICITED_PAGE_ANSWER_DELAY_MS) : usualDelayMs

/** Whether the newest touch presses nothing: for what acts under a finger without being a button. */
export const wasLastTouchRejected = () => isLastTouchRejected

/** The display shows what nobody here asked for. */
export function markPageAsNotOpenedByUser(): void {
  const now = performance.now()
  // Told again before anybody has touched it, it is the same page.
  unsolicitedPage = unsolicitedPage === 'new' || now - lastTouchAt > MIN_DELIBERATE_PAUSE_MS ? 'new' : 'busy'
  lastTouchAt = now
}

/** A question can be answered from now on. */
export function acceptAnswersFromNow(): void {
  answerableAt = performance.now()
}

/** Takes note of a touch, or key, and says whether it came late enough. What only writes answers no question. */
function checkTouchTime(at: number, canAnswer = true): boolean {
  const pause = at - lastTouchAt
  if (pause >= UNSOLICITED_PAGE_ANSWER_DELAY_MS) unsolicitedPage = null
  else if (unsolicitedPage === 'new') unsolicitedPage = pause >= MIN_NOTICE_MS ? 'tried' : 'busy'
  else if (unsolicitedPage === 'tried') unsolicitedPage = pause >= MIN_DELIBERATE_PAUSE_MS ? 'heard' : 'busy'
  return (unsolicitedPage === null || unsolicitedPage === 'heard') && (!canAnswer || at >= answerableAt)
}

/** One too many of these loses nothing, and whoever taps on means them all. */
const isHarmless = (button: PressTarget | null) =>
  button !== null &&
  (button.isFieldOrExpandable ||
    [t('Back'), t('Close'), t('Next'), t('Menu'), t('Menu, new replies')].includes(button.label))

/** Whoever hits it again and again never rests, and must be heard. */
const isStopButton = (button: PressTarget | null) =>
  button !== null && [t('Emergency stop'), t('Stop')].includes(button.label)

function isIntended(tap: Tap, findPressTarget: FindPressTarget): boolean {
  const { target } = tap
  if (!checkTouchTime(tap.at)) return isHarmless(target) || isStopButton(target)

  const { x, y, at, target: previousTarget } = lastTap
  const pause = tap.at - at
  if (pause >= MIN_USER_REACTION_MS || !isNear(tap, lastTap, SAME_SPOT_DISTANCE)) return true
  const isSameButton = findPressTarget(x, y)?.button === previousTarget?.button
  const hasNewLabel = target?.button === previousTarget?.button && target?.label !== previousTarget?.label
  const isSteady = pause > DOUBLE_TAP_MS && isHarmless(previousTarget) && isHarmless(target)
  return (isSameButton && !hasNewLabel) || isSteady
}

export const touchHandlers: TouchInterceptorHandlers = {
  canPress(touch, findPressTarget) {
    const tap = { ...touch, target: findPressTarget(touch.x, touch.y) }
    isLastTouchRejected = !isIntended(tap, findPressTarget)
    if (!isLastTouchRejected) lastTap = tap
    recordTouch(touch.isHeld, touch.at)
    return !isLastTouchRejected
  },
  canPressByKey(at, isInTextField) {
    const isAccepted = checkTouchTime(at, !isInTextField)
    // Whoever goes on writing touches nothing else.
    if (!isAccepted || !isInTextField) recordTouch(false, at)
    return isAccepted
  },
  onUp(touch) {
    const isTap = touch.at - lastTap.at <= MAX_TAP_MS && isNear(touch, lastTap, MAX_TAP_MOVEMENT)
    if (!isLastTouchRejected) lastTap = isTap ? { ...lastTap, at: touch.at } : NO_TAP
    recordTouch(false, touch.at)
  },
  onCancel() {
    lastTap = NO_TAP
    recordTouch(false, performance.now())
  },
}

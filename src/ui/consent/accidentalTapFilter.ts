// Rejects taps that were meant for something else:
// - a quick second tap, if a new page, row or label has appeared under the finger since the first one
// - taps on a page that the user didn't open, such as one that a game on another site opened (`unsolicitedPageState`)
// - a tap on an answer that began before the question could be answered
// An unchanged button accepts quick taps, as needed for steppers, keys and tabs. The last two rules don't apply to text
// fields, and to buttons that only navigate, expand or stop something.

import { t } from '@/i18n'
import type {
  FindPressTarget,
  PressTarget,
  TouchInterceptorHandlers,
  TouchPoint,
} from '@/platform/touchInterceptor'
import { createListeners } from '../listeners'

/** The shortest time in which a user can read something new, decide, and press it. */
export const MIN_USER_REACTION_MS = 800
/** Two taps with a shorter pause between them are a double tap. */
const DOUBLE_TAP_MS = 200
/** A longer touch is a long press, which nobody repeats by mistake. */
const MAX_TAP_MS = 400
/**
 * On a page that the user didn't open, a question can't be answered until the user hasn't touched the screen for this
 * long. Taps in a game come faster than this.
 */
export const UNSOLICITED_QUESTION_ANSWER_DELAY_MS = 1500
/** A user needs at least this long to notice that a page has appeared. */
const MIN_NOTICE_MS = 250
/** A user who looks at the result of each tap waits at least this long before the next one. */
const MIN_DELIBERATE_PAUSE_MS = 700
/** Hurried taps on the same spot are at most this far apart, in points. */
const SAME_SPOT_DISTANCE = 64
/** A touch that moves further than this, in points, is a scroll or a drag and not a tap. */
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
/** The last tap that was accepted. */
let lastTap = NO_TAP
let isLastTouchRejected = false
let answerableAt = Number.NEGATIVE_INFINITY
/**
 * State of a page that appeared without the user opening it. Null if there is none, or once the finger has paused.
 * - "new": no finger was active when the page appeared
 * - "tried": a user who may have seen the page tapped it once, without effect. A second, deliberate tap is accepted
 * - "heard": that second tap came. Questions still can't be answered before a longer pause
 * - "busy": the finger continues what it did before, and its taps are ignored
 */
let unsolicitedPageState: 'new' | 'tried' | 'heard' | 'busy' | null = null

function recordTouch(isDown: boolean, at: number): void {
  // A busy device may report touches in the wrong order.
  lastTouchAt = Math.max(lastTouchAt, at)
  isDownNow = isDown
  listeners.notify()
}

export const subscribeToTouches = listeners.subscribe

/** Always false on phones, because a finger that is already down can't press a new button there. */
export const isFingerDown = () => isDownNow

/**
 * Returns how long a question must be visible and untouched before it can be answered. The delay is longer on a page
 * that the user didn't open.
 */
export const extendDelayOnUnsolicitedPage = (answerDelayMs: number) =>
  unsolicitedPageState ? Math.max(answerDelayMs, UNSOLICITED_QUESTION_ANSWER_DELAY_MS) : answerDelayMs

/**
 * Whether the latest touch was rejected. Used by controls that react to touches but aren't buttons, such as switches.
 */
export const wasLastTouchRejected = () => isLastTouchRejected

/** Called when a page appears that the user didn't open. */
export function filterTapsOnUnsolicitedPage(): void {
  const now = performance.now()
  // If the state is still "new", the user hasn't touched the screen since the last call. So this call is about the same
  // page.
  unsolicitedPageState =
    unsolicitedPageState === 'new' || now - lastTouchAt > MIN_DELIBERATE_PAUSE_MS ? 'new' : 'busy'
  lastTouchAt = now
}

/** Called when a question can be answered. Earlier touches don't count as answers. */
export function acceptTapsAsAnswers(): void {
  answerableAt = performance.now()
}

/**
 * Returns whether a touch or key press came late enough to be accepted, and updates `unsolicitedPageState`.
 * `canAnswer` is false for typing in a field, which can't answer a question.
 */
function checkTouchTime(at: number, canAnswer = true): boolean {
  const pause = at - lastTouchAt
  if (pause >= UNSOLICITED_QUESTION_ANSWER_DELAY_MS) unsolicitedPageState = null
  else if (unsolicitedPageState === 'new') unsolicitedPageState = pause >= MIN_NOTICE_MS ? 'tried' : 'busy'
  else if (unsolicitedPageState === 'tried')
    unsolicitedPageState = pause >= MIN_DELIBERATE_PAUSE_MS ? 'heard' : 'busy'
  return (
    (unsolicitedPageState === null || unsolicitedPageState === 'heard') && (!canAnswer || at >= answerableAt)
  )
}

/**
 * Text fields, and buttons that only navigate or expand something. They work even if they are pressed too early,
 * because an unintended press does no harm.
 */
const isHarmless = (button: PressTarget | null) =>
  button !== null &&
  (button.isFieldOrExpandable ||
    [t('Back'), t('Close'), t('Next'), t('Menu'), t('Menu, new replies')].includes(button.label))

/**
 * Buttons that stop an agent. They work even if they are pressed too early, because a user who presses them again and
 * again never pauses.
 */
const isStopButton = (button: PressTarget | null) =>
  button !== null && [t('Emergency stop'), t('Stop')].includes(button.label)

function isIntended(tap: Tap, findPressTarget: FindPressTarget): boolean {
  const { target } = tap
  if (!checkTouchTime(tap.at)) return isHarmless(target) || isStopButton(target)

  const { x, y, at, target: previousTarget } = lastTap
  const pause = tap.at - at
  if (pause >= MIN_USER_REACTION_MS || !isNear(tap, lastTap, SAME_SPOT_DISTANCE)) return true
  const isPreviousButtonStillThere = findPressTarget(x, y)?.button === previousTarget?.button
  const hasNewLabel = target?.button === previousTarget?.button && target?.label !== previousTarget?.label
  const isHarmlessSequence = pause > DOUBLE_TAP_MS && isHarmless(previousTarget) && isHarmless(target)
  return (isPreviousButtonStillThere && !hasNewLabel) || isHarmlessSequence
}

export const accidentalTapFilter: TouchInterceptorHandlers = {
  canPress(touch, findPressTarget) {
    const tap = { ...touch, target: findPressTarget(touch.x, touch.y) }
    isLastTouchRejected = !isIntended(tap, findPressTarget)
    if (!isLastTouchRejected) lastTap = tap
    recordTouch(touch.isHeld, touch.at)
    return !isLastTouchRejected
  },
  canPressByKey(at, isInTextField) {
    const isAccepted = checkTouchTime(at, !isInTextField)
    // While the user types in a field, accepted keys don't count as touches.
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

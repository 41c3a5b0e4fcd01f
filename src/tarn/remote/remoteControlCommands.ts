// Requests that show and control the computer's screen, or read its activity history. Numbers outside their valid range
// are corrected here, and invalid numbers become 0.

import type { RunCommand } from '../methods/command'
import type { ActivityHistoryFilter, ScreenPoint } from '../methods/remoteControlMethods'

const MAX_COORDINATE = 32_767
/**
 * Applies to each axis and in both directions: a delta of -10000 is sent as -4096, and the
 * remainder is dropped rather than sent later.
 */
const MAX_SCROLL_DELTA = 4096
const MAX_DRAG_MS = 30_000

export const getComputerStatus = (rpcCall: RunCommand) => rpcCall('computer.getStatus', {})

export const listComputerWindows = (rpcCall: RunCommand) => rpcCall('computer.listWindows', {})

/** Captures the complete desktop if no window is given. */
export const captureComputerScreen = (rpcCall: RunCommand, { windowId }: { windowId?: string | null } = {}) =>
  rpcCall('computer.getState', { includeScreenshot: true, ...(windowId && { windowId }) })

/**
 * `button` and `clickCount` are left out of the request when they are missing, and also when they
 * are an empty string or 0.
 */
export const sendComputerClick = (
  rpcCall: RunCommand,
  x: number,
  y: number,
  button?: string,
  clickCount?: number,
) =>
  rpcCall('computer.input.click', {
    ...validPoint(x, y),
    ...(button && { button }),
    ...(clickCount && { clickCount }),
  })

export const sendComputerMoveCursor = (rpcCall: RunCommand, x: number, y: number) =>
  rpcCall('computer.moveCursor', validPoint(x, y))

/** Without a duration, the computer uses its own default. */
export const sendComputerDrag = (
  rpcCall: RunCommand,
  from: ScreenPoint,
  to: ScreenPoint,
  durationMs?: number,
) =>
  rpcCall('computer.drag', {
    from: validPoint(from.x, from.y),
    to: validPoint(to.x, to.y),
    ...(Number.isFinite(durationMs) && { durationMs: clamp(Math.round(durationMs!), 0, MAX_DRAG_MS) }),
  })

/**
 * Unlike the point, the deltas aren't rounded, so 2.5 is sent as 2.5. An infinite delta becomes 0,
 * not 4096, because `finiteOrZero` runs before `clamp`.
 */
export const sendComputerScroll = (
  rpcCall: RunCommand,
  x: number,
  y: number,
  deltaX: number,
  deltaY: number,
) =>
  rpcCall('computer.input.scroll', {
    ...validPoint(x, y),
    deltaX: clamp(finiteOrZero(deltaX), -MAX_SCROLL_DELTA, MAX_SCROLL_DELTA),
    deltaY: clamp(finiteOrZero(deltaY), -MAX_SCROLL_DELTA, MAX_SCROLL_DELTA),
  })

/**
 * The modifiers are copied, so the request doesn't share the caller's array.
 */
export const sendComputerKey = (rpcCall: RunCommand, keyName: string, modifiers: readonly string[] = []) =>
  rpcCall('computer.input.key', { key: keyName, ...(modifiers.length > 0 && { modifiers: [...modifiers] }) })

export const sendComputerTypeText = (rpcCall: RunCommand, text: string) =>
  rpcCall('computer.typeText', { text })

export const getComputerHistory = (rpcCall: RunCommand, filter: ActivityHistoryFilter = {}) =>
  rpcCall('computerHistory.listHistory', truncateValues(filter))

export const getComputerHistorySuggestions = (rpcCall: RunCommand, filter: { sinceMs?: number } = {}) =>
  rpcCall('computerHistory.listSuggestions', truncateValues(filter))

export const getComputerHistoryApplications = (rpcCall: RunCommand) =>
  rpcCall('computerHistory.listApplications', {})

/**
 * Rounds first, then limits: (-3.6, 40000) becomes (0, 32767). The real screen size isn't known
 * here, so a returned point may still lie outside the screen.
 */
function validPoint(x: number, y: number): ScreenPoint {
  return {
    x: clamp(Math.round(finiteOrZero(x)), 0, MAX_COORDINATE),
    y: clamp(Math.round(finiteOrZero(y)), 0, MAX_COORDINATE),
  }
}

/**
 * Each defined value must be a number. The compiler doesn't check this, because `Options` accepts
 * any object and the result is cast.
 */
function truncateValues<Options extends object>(options: Options): Options {
  // Leave out undefined values before the calculation, because `Math.trunc(undefined)` is NaN.
  const entries = Object.entries(options).filter(([, value]) => value !== undefined)
  return Object.fromEntries(entries.map(([name, value]) => [name, Math.max(0, Math.trunc(value))])) as Options
}

/**
 * Must run before `clamp`, because `Math.min` and `Math.max` pass NaN on.
 */
function finiteOrZero(value: number): number {
  return Number.isFinite(value) ? value : 0
}

/**
 * Expects `min` to be no greater than `max`; otherwise the result is `max`.
 */
function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value))
}

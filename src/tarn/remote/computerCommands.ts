// Says to the computer what the phone wants done on its screen. Numbers of touches are brought into bounds here, once
// for all who send them: an odd one becomes 0, and never a failure.
import type { ComputerPoint, HistoryRange } from '../methods/remote'
import type { Command } from '../methods/vocabulary'

/**
 * Upper bound for both coordinates of a point: 40000 is sent as 32767.
 */
const LAST_PIXEL = 32_767
/**
 * Holds for each axis and in both directions, so -5000 becomes -4096. Fractions are kept, unlike
 * those of points.
 */
const FARTHEST_SCROLL = 4096
/**
 * A drag of 45000 ms is sent as 30000. A duration that is not finite is left out instead of being
 * bounded.
 */
const LONGEST_DRAG_MS = 30_000

export const getComputerStatus = (rpcCall: Command) => rpcCall('computer.getStatus', {})

export const listComputerWindows = (rpcCall: Command) => rpcCall('computer.listWindows', {})

/** Of the whole desktop when no window is named. */
export const captureComputerScreen = (rpcCall: Command, { windowId }: { windowId?: string | null } = {}) =>
  rpcCall('computer.getState', { includeScreenshot: true, ...(windowId && { windowId }) })

/**
 * An empty button or a count of 0 is left out of the message, not sent as such.
 */
export const sendComputerClick = (
  rpcCall: Command,
  x: number,
  y: number,
  button?: string,
  clickCount?: number,
) =>
  rpcCall('computer.input.click', {
    ...pointAt(x, y),
    ...(button && { button }),
    ...(clickCount && { clickCount }),
  })

export const sendComputerMoveCursor = (rpcCall: Command, x: number, y: number) =>
  rpcCall('computer.moveCursor', pointAt(x, y))

/** Without a duration the computer takes its own. */
export const sendComputerDrag = (
  rpcCall: Command,
  from: ComputerPoint,
  to: ComputerPoint,
  durationMs?: number,
) =>
  rpcCall('computer.drag', {
    from: pointAt(from.x, from.y),
    to: pointAt(to.x, to.y),
    ...(Number.isFinite(durationMs) && { durationMs: within(Math.round(durationMs!), 0, LONGEST_DRAG_MS) }),
  })

export const sendComputerScroll = (rpcCall: Command, x: number, y: number, deltaX: number, deltaY: number) =>
  rpcCall('computer.input.scroll', {
    ...pointAt(x, y),
    deltaX: within(finite(deltaX), -FARTHEST_SCROLL, FARTHEST_SCROLL),
    deltaY: within(finite(deltaY), -FARTHEST_SCROLL, FARTHEST_SCROLL),
  })

/**
 * The modifiers are copied, so a later change to the caller's list does not reach the message. An
 * empty list is left out.
 */
export const sendComputerKey = (rpcCall: Command, key: string, modifiers: readonly string[] = []) =>
  rpcCall('computer.input.key', { key, ...(modifiers.length > 0 && { modifiers: [...modifiers] }) })

export const sendComputerTypeText = (rpcCall: Command, text: string) => rpcCall('computer.typeText', { text })

export const getComputerHistory = (rpcCall: Command, range: HistoryRange = {}) =>
  rpcCall('computerHistory.listHistory', wholeNumbers(range))

export const getComputerHistorySuggestions = (rpcCall: Command, since: { sinceMs?: number } = {}) =>
  rpcCall('computerHistory.listSuggestions', wholeNumbers(since))

export const getComputerHistoryApplications = (rpcCall: Command) =>
  rpcCall('computerHistory.listApplications', {})

/**
 * The order matters: NaN would pass through both rounding and bounding, so it is replaced first.
 * An x of -3.6 is rounded to -4 and then raised to 0.
 */
function pointAt(x: number, y: number): ComputerPoint {
  return { x: within(Math.round(finite(x)), 0, LAST_PIXEL), y: within(Math.round(finite(y)), 0, LAST_PIXEL) }
}

/**
 * Undefined fields are dropped first, because truncating them would give NaN. Of the rest, 12.9
 * becomes 12 and -5 becomes 0.
 */
function wholeNumbers<Options extends object>(options: Options): Options {
  const given = Object.entries(options).filter(([, value]) => value !== undefined)
  return Object.fromEntries(given.map(([name, value]) => [name, Math.max(0, Math.trunc(value))])) as Options
}

/**
 * Infinity becomes 0 too, not the nearest bound.
 */
function finite(value: number): number {
  return Number.isFinite(value) ? value : 0
}

/**
 * Expects `least` not to exceed `most`; otherwise `most` wins.
 */
function within(value: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, value))
}

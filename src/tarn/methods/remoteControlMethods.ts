// Methods that show and control the computer's screen. `src/tarn/remote/remoteControlCommands` limits the values before
// they are sent.
import type { ComputerClient } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { returnFallbackIfRequestUnsupported } from '../link/requestErrors'
import { done } from '../link/validatedRequests'
import {
  computerHistoryResponseShape,
  computerHistorySuggestionsResponseShape,
  computerScreenStateShape,
  computerStatusShape,
  computerWindowsResponseShape,
  OUTDATED_DESKTOP_APP_STATUS,
} from './remoteControlShapes'

/** A position on the computer's screen, in screen points. */
export interface ScreenPoint {
  x: number
  y: number
}

/**
 * `x` and `y` are inherited, so the payload is flat: position, button and count side by side.
 * Nothing here fills in a missing `button` or `clickCount`; they are sent as absent.
 */
interface ComputerClick extends ScreenPoint {
  button?: string
  clickCount?: number
}

/**
 * Both ends go out in one request, so a drag can't stop halfway because a second request was lost.
 * Unlike a click, the points are nested under `from` and `to`.
 */
interface ComputerDrag {
  from: ScreenPoint
  to: ScreenPoint
  durationMs?: number
}

/**
 * Carries its own position, so a scroll doesn't need an earlier `computer.moveCursor` request to
 * say where it applies.
 */
interface ComputerScroll extends ScreenPoint {
  deltaX: number
  deltaY: number
}

/**
 * One key together with the modifiers held for it. Longer text goes through `computer.typeText`.
 */
export interface KeyPress {
  /** A name such as "escape" or "arrowup", or a single character. */
  key: string
  /** Any of "ctrl", "alt", "shift" and "meta". */
  modifiers?: string[]
}

/**
 * Each bound may be left out, and `{}` is a valid filter. The object is sent as it is, without
 * checking that `sinceMs` lies before `untilMs`.
 */
export interface ActivityHistoryFilter {
  limit?: number
  sinceMs?: number
  untilMs?: number
}

/** Sends input immediately or not at all, because a delayed click could hit something else. */
const SEND_IMMEDIATELY = { sendNowOrFail: true } as const

/**
 * Reads use `query` with a response shape, while input uses `sendOnce` with `SEND_IMMEDIATELY`.
 * The `null` stands where `setProviderEnabled` passes a function that checks whether its change
 * took effect; input has no such check. Only `computer.getStatus` turns an unsupported request
 * into a value, whose kind "outdated" makes `isComputerControlReady` return false. The other reads
 * reject in that case, so ask for the status first.
 */
export const remoteModule = {
  methods: {
    'computer.getStatus': (computer: ComputerClient) =>
      computer
        .query('computer.getStatus', {}, computerStatusShape)
        .catch(returnFallbackIfRequestUnsupported(OUTDATED_DESKTOP_APP_STATUS)),
    'computer.listWindows': (computer: ComputerClient) =>
      computer.query('computer.listWindows', {}, computerWindowsResponseShape),
    'computer.getState': (
      computer: ComputerClient,
      options: { includeScreenshot: boolean; windowId?: string },
    ) => computer.query('computer.getState', options, computerScreenStateShape),

    'computer.input.click': (computer: ComputerClient, click: ComputerClick) =>
      computer.sendOnce('computer.input.click', click, done, null, SEND_IMMEDIATELY),
    'computer.moveCursor': (computer: ComputerClient, point: ScreenPoint) =>
      computer.sendOnce('computer.moveCursor', point, done, null, SEND_IMMEDIATELY),
    'computer.drag': (computer: ComputerClient, drag: ComputerDrag) =>
      computer.sendOnce('computer.drag', drag, done, null, SEND_IMMEDIATELY),
    'computer.input.scroll': (computer: ComputerClient, scroll: ComputerScroll) =>
      computer.sendOnce('computer.input.scroll', scroll, done, null, SEND_IMMEDIATELY),
    'computer.input.key': (computer: ComputerClient, key: KeyPress) =>
      computer.sendOnce('computer.input.key', key, done, null, SEND_IMMEDIATELY),
    'computer.typeText': (computer: ComputerClient, typed: { text: string }) =>
      computer.sendOnce('computer.typeText', typed, done, null, SEND_IMMEDIATELY),

    'computerHistory.listHistory': (computer: ComputerClient, filter: ActivityHistoryFilter) =>
      computer.query('computerHistory.listHistory', filter, computerHistoryResponseShape),
    'computerHistory.listSuggestions': (computer: ComputerClient, since: { sinceMs?: number }) =>
      computer.query('computerHistory.listSuggestions', since, computerHistorySuggestionsResponseShape),
    'computerHistory.listApplications': (computer: ComputerClient) =>
      computer.query('computerHistory.listApplications', {}, done),
  },
} satisfies FeatureModule

// Lets phones see and control the computer's screen. The user at the computer decides whether this is allowed, under
// Settings → Computer use.
import { isCanvasAvailable } from '../screen/canvas.ts'
import { COMPUTER_SCREEN_SIZE, type DemoComputerScreen } from '../screen/demoComputerScreen.ts'
import type { ModifierKeys, Point } from '../screen/scrollableWidgetPanel.ts'
import type { ApiEndpoints } from '../service/endpoints.ts'
import {
  asJsonObjectOrEmpty,
  type JsonObject,
  readListField,
  readNumberFieldOrDefault,
  readOptionalChoiceField,
  readOptionalTextField,
  readTextField,
} from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import type { DesktopWorkspace } from '../workspace/desktopWorkspace.ts'
import type { DesktopSettingsStore } from './settings.ts'

/** Keys that have a name. All others are identified by their character. */
const KEYS = new Set([
  ...['escape', 'tab', 'enter', 'backspace', 'space', 'arrowup', 'arrowdown', 'arrowleft', 'arrowright'],
])
const MODIFIERS = ['ctrl', 'alt', 'shift', 'meta']
/**
 * Compared with `length`, which counts UTF-16 units, so most emoji use up two.
 */
const MAX_TEXT_LENGTH = 4096
const MAX_DRAG_MS = 30_000

/**
 * Settings are read anew for each request, so a change made at the computer applies to the next
 * one. A feature counts as turned off only if its setting is exactly false; a missing setting
 * leaves it on.
 */
export function computerEndpoints(
  screen: DemoComputerScreen,
  settings: DesktopSettingsStore,
  workspace: DesktopWorkspace,
): ApiEndpoints {
  /** Whether the user at the computer has turned this feature off. */
  const isTurnedOff = (name: 'enabled' | 'capture' | 'input') =>
    asJsonObjectOrEmpty(settings.current.computerUse)[name] === false
  // A missing canvas takes precedence over the user's choice, since allowing control wouldn't help
  // then.
  const availability = () => ({
    kind: !isCanvasAvailable()
      ? 'backend-unavailable'
      : isTurnedOff('enabled')
        ? 'permission-required'
        : 'available',
  })
  /**
   * Wraps handlers that control the screen. They reject requests while screen control is off, and record that the user
   * is active, so that agents pause.
   */
  const withScreenControl =
    <Result>(act: (payload: JsonObject) => Result) =>
    (payload: JsonObject): Result => {
      // Checked before the payload is read, so while control is off even an invalid request gets
      // `CONTROL_OFF`.
      if (availability().kind !== 'available' || isTurnedOff('input')) {
        throw new RequestError('Screen control is turned off on this computer.', { code: 'CONTROL_OFF' })
      }
      // Recorded before the action, so a request that `act` then rejects also counts as activity.
      screen.recordUserActivity()
      return act(payload)
    }

  return {
    requests: {
      'computer.getStatus': () => ({
        availability: availability(),
        health: { status: 'ready', captureAvailable: !isTurnedOff('capture') },
        capabilities: { input: !isTurnedOff('input') },
      }),
      'computer.listWindows': () => ({ windows: screen.listWindows() }),
      'computer.getState'(payload) {
        const state = {
          availability: availability(),
          windows: screen.listWindows(),
          screenSize: { ...COMPUTER_SCREEN_SIZE, scale: 1 },
        }
        // A screenshot that isn't allowed is left out without an error, so a phone can still learn
        // the availability and the windows. Only a literal true asks for one.
        if (
          payload.includeScreenshot !== true ||
          state.availability.kind !== 'available' ||
          isTurnedOff('capture')
        ) {
          return state
        }
        const capture = screen.captureScreenshot(readOptionalTextField(payload, 'windowId'))
        if (!capture) throw new RequestError('This window is no longer open.', { code: 'NOT_FOUND' })
        const { bytes, region } = capture
        // The size is that of the captured region, which may be smaller than the screen.
        const { width, height } = region
        // JSON can't hold raw bytes. Base64 makes them a third longer: 300,000 bytes become
        // 400,000 characters.
        const bytesBase64 = bytes.toString('base64')
        return {
          ...state,
          screenshot: { bytesBase64, mimeType: 'image/jpeg', width, height, scale: 1, region },
        }
      },
      'computer.moveCursor': withScreenControl(payload => screen.mouseMove(readPoint(payload))),
      'computer.input.click': withScreenControl(payload => {
        const clicks = readNumberFieldOrDefault(payload, 'clickCount', 1)
        if (clicks !== 1 && clicks !== 2) throw new RequestError('"clickCount" must be 1 or 2.')
        // The arguments are evaluated first, so an invalid point or button is rejected before
        // anything is clicked.
        screen.click(
          readPoint(payload),
          readOptionalChoiceField(payload, 'button', ['left', 'right']) ?? 'left',
          clicks,
        )
      }),
      'computer.drag': withScreenControl(payload => {
        const duration = readNumberFieldOrDefault(payload, 'durationMs', 0)
        if (duration < 0 || duration > MAX_DRAG_MS) throw new RequestError('"durationMs" is out of bounds.')
        // Both points are read before the drag starts, so an invalid end can't leave it half done.
        // A missing point becomes an empty object, which `readPoint` rejects.
        screen.drag(readPoint(asJsonObjectOrEmpty(payload.from)), readPoint(asJsonObjectOrEmpty(payload.to)))
      }),
      'computer.input.scroll': withScreenControl(payload => {
        // The distances have no default: a missing one is an error, not 0.
        if (typeof payload.deltaY !== 'number' || typeof payload.deltaX !== 'number') {
          throw new RequestError('"deltaX" and "deltaY" must be numbers.')
        }
        screen.scroll(readPoint(payload), payload.deltaY)
      }),
      'computer.input.key': withScreenControl(payload => {
        const key = readTextField(payload, 'key')
        // Spreading counts code points, so an emoji of two UTF-16 units is still one character.
        // `enter` is a known name, but `Enter` is neither known nor a single character.
        if (!KEYS.has(key) && [...key].length !== 1) throw new RequestError(`There is no key "${key}".`)
        screen.pressKey(key, readModifiers(payload))
      }),
      'computer.typeText': withScreenControl(payload => {
        const typed = readTextField(payload, 'text')
        if (!typed || typed.length > MAX_TEXT_LENGTH)
          throw new RequestError('"text" must have 1 to 4096 characters.')
        screen.typeText(typed)
      }),
      'computer.setControlEnabled'(payload) {
        // Not wrapped in `withScreenControl`, so agents can be stopped even while phones may not
        // control the screen, and a stop doesn't count as user activity. The chat must exist, but
        // the switch is one flag for the whole screen, not one per chat.
        const threadId = readTextField(payload, 'threadId')
        if (threadId !== 'desktop' && !workspace.findThreadStore(threadId))
          throw new RequestError('There is no such chat.')
        // Only real booleans pass, so a missing value can't allow or stop agents by accident.
        if (typeof payload.enabled !== 'boolean') throw new RequestError('"enabled" must be true or false.')
        // This setting affects only agents. The user can still control the computer.
        screen.areAgentsAllowed = payload.enabled
      },
    },
  }
}

/**
 * `Number.isInteger` doesn't convert, so missing values, texts such as `"10"`, NaN and fractions
 * are all rejected.
 */
function readPoint({ x, y }: JsonObject): Point {
  const isOnScreen =
    Number.isInteger(x) &&
    Number.isInteger(y) &&
    isInRange(x as number, COMPUTER_SCREEN_SIZE.width) &&
    isInRange(y as number, COMPUTER_SCREEN_SIZE.height)
  if (!isOnScreen) throw new RequestError('There is no such place on the screen.')
  return { x: x as number, y: y as number }
}

/**
 * The length itself is outside: with a length of 100, positions 0 to 99 pass.
 */
const isInRange = (position: number, length: number) => position >= 0 && position < length

function readModifiers(payload: JsonObject): ModifierKeys {
  const modifiers = readListField(payload, 'modifiers')
  const unknownModifier = modifiers.find(each => !MODIFIERS.includes(String(each)))
  if (unknownModifier !== undefined) throw new RequestError(`There is no modifier "${unknownModifier}".`)
  // Turns `["ctrl", "shift"]` into `{ ctrl: true, shift: true }`. Duplicates collapse into one
  // entry.
  return Object.fromEntries(modifiers.map(each => [String(each), true]))
}

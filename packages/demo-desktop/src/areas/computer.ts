// The computer's own screen, as phones see and operate it. The person at the computer decides whether they may, under
// Settings → Computer use.
import { canDraw } from '../screen/canvas.ts'
import { type ComputerScreen, SCREEN } from '../screen/computerScreen.ts'
import type { Held, Spot } from '../screen/panel.ts'
import type { Area } from '../service/area.ts'
import { type Fields, fieldsOf, list, numberOr, oneOf, optionalText, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import type { Workspace } from '../workspace/workspace.ts'
import type { Settings } from './settings.ts'

const KEYS = new Set([
  ...['escape', 'tab', 'enter', 'backspace', 'space', 'arrowup', 'arrowdown', 'arrowleft', 'arrowright'],
])
const MODIFIERS = ['ctrl', 'alt', 'shift', 'meta']
const LONGEST_TEXT = 4096
const LONGEST_DRAG_MS = 30_000

export function computerArea(screen: ComputerScreen, settings: Settings, workspace: Workspace): Area {
  /** What the person at the computer has switched off. */
  const isOff = (name: 'enabled' | 'capture' | 'input') => fieldsOf(settings.now.computerUse)[name] === false
  const availability = () => ({
    kind: !canDraw() ? 'backend-unavailable' : isOff('enabled') ? 'permission-required' : 'available',
  })
  /** Whoever acts on the screen passes here. */
  const acting =
    <Answer>(act: (payload: Fields) => Answer) =>
    (payload: Fields): Answer => {
      if (availability().kind !== 'available' || isOff('input')) {
        throw new Refusal('Screen control is turned off on this computer.', { code: 'CONTROL_OFF' })
      }
      screen.takeInHand()
      return act(payload)
    }

  return {
    requests: {
      'computer.getStatus': () => ({
        availability: availability(),
        health: { status: 'ready', captureAvailable: !isOff('capture') },
        capabilities: { input: !isOff('input') },
      }),
      'computer.listWindows': () => ({ windows: screen.list() }),
      'computer.getState'(payload) {
        const state = {
          availability: availability(),
          windows: screen.list(),
          screenSize: { ...SCREEN, scale: 1 },
        }
        if (
          payload.includeScreenshot !== true ||
          state.availability.kind !== 'available' ||
          isOff('capture')
        ) {
          return state
        }
        const capture = screen.capture(optionalText(payload, 'windowId'))
        if (!capture) throw new Refusal('This window is no longer open.', { code: 'NOT_FOUND' })
        const { bytes, region } = capture
        const { width, height } = region
        const bytesBase64 = bytes.toString('base64')
        return {
          ...state,
          screenshot: { bytesBase64, mimeType: 'image/jpeg', width, height, scale: 1, region },
        }
      },
      'computer.moveCursor': acting(payload => screen.move(spotFrom(payload))),
      'computer.input.click': acting(payload => {
        const clicks = numberOr(payload, 'clickCount', 1)
        if (clicks !== 1 && clicks !== 2) throw new Refusal('"clickCount" must be 1 or 2.')
        screen.click(spotFrom(payload), oneOf(payload, 'button', ['left', 'right']) ?? 'left', clicks)
      }),
      'computer.drag': acting(payload => {
        const duration = numberOr(payload, 'durationMs', 0)
        if (duration < 0 || duration > LONGEST_DRAG_MS) throw new Refusal('"durationMs" is out of bounds.')
        screen.drag(spotFrom(fieldsOf(payload.from)), spotFrom(fieldsOf(payload.to)))
      }),
      'computer.input.scroll': acting(payload => {
        if (typeof payload.deltaY !== 'number' || typeof payload.deltaX !== 'number') {
          throw new Refusal('"deltaX" and "deltaY" must be numbers.')
        }
        screen.scroll(spotFrom(payload), payload.deltaY)
      }),
      'computer.input.key': acting(payload => {
        const key = text(payload, 'key')
        if (!KEYS.has(key) && [...key].length !== 1) throw new Refusal(`There is no key "${key}".`)
        screen.press(key, heldFrom(payload))
      }),
      'computer.typeText': acting(payload => {
        const typed = text(payload, 'text')
        if (!typed || typed.length > LONGEST_TEXT) throw new Refusal('"text" must have 1 to 4096 characters.')
        screen.type(typed)
      }),
      'computer.setControlEnabled'(payload) {
        const threadId = text(payload, 'threadId')
        if (threadId !== 'desktop' && !workspace.thread(threadId)) throw new Refusal('There is no such chat.')
        if (typeof payload.enabled !== 'boolean') throw new Refusal('"enabled" must be true or false.')
        // Agents alone: the person who stopped them goes on using the computer.
        screen.isOpenToAgents = payload.enabled
      },
    },
  }
}

function spotFrom({ x, y }: Fields): Spot {
  const isThere =
    Number.isInteger(x) &&
    Number.isInteger(y) &&
    isWithin(x as number, SCREEN.width) &&
    isWithin(y as number, SCREEN.height)
  if (!isThere) throw new Refusal('There is no such place on the screen.')
  return { x: x as number, y: y as number }
}

const isWithin = (place: number, length: number) => place >= 0 && place < length

function heldFrom(payload: Fields): Held {
  const held = list(payload, 'modifiers')
  const unknown = held.find(each => !MODIFIERS.includes(String(each)))
  if (unknown !== undefined) throw new Refusal(`There is no modifier "${unknown}".`)
  return Object.fromEntries(held.map(each => [String(each), true]))
}

// What the user does on a remote screen, as events that wait to be sent to the computer.
import type { RemotePoint } from './remoteScreenGeometry'

export type ModifierKeyId = 'ctrl' | 'alt' | 'shift' | 'meta'

/** Key names that the computer understands. */
export type KeyboardKeyName =
  'escape' | 'tab' | 'enter' | 'backspace' | 'space' | 'arrowup' | 'arrowdown' | 'arrowleft' | 'arrowright'

type InputAction =
  | { kind: 'move'; point: RemotePoint }
  | { kind: 'click'; point: RemotePoint; button: 'left' | 'right'; modifiers: readonly ModifierKeyId[] }
  | { kind: 'doubleClick' | 'rightClick'; point: RemotePoint; modifiers: readonly ModifierKeyId[] }
  /** `durationMs` is how long the finger dragged. */
  | { kind: 'drag'; from: RemotePoint; to: RemotePoint; durationMs?: number }
  /** In whole steps. A positive `dy` scrolls down, a positive `dx` scrolls to the right. */
  | { kind: 'scroll'; point: RemotePoint; dx: number; dy: number }
  /** `key` is a `KeyboardKeyName`, or a character that is pressed together with modifiers. */
  | { kind: 'key'; key: string; modifiers: readonly ModifierKeyId[] }
  /** Deletes `backspaces` characters before the cursor, then types `text`, which may have any length. */
  | { kind: 'text'; backspaces: number; text: string }

export type RemoteInputEvent = InputAction & {
  /** When the user acted, not when the event is sent. */
  readonly sentAtMs: number
  /**
   * Identifies the page or window that the user saw. If another one is shown when it's the event's turn, the event must
   * be dropped.
   */
  readonly target?: string
}

/** Maximum age of an input when it is sent. An older input could act on a screen that has changed. */
export const INPUT_FRESHNESS_MAX_MS = 2000
/** Tolerance for inputs with a time in the future. The phone's clock may have been corrected since the touch. */
const FUTURE_TOLERANCE_MS = 250

export function isInputFresh(sentAtMs: number, now: number): boolean {
  const age = now - sentAtMs
  return age >= -FUTURE_TOLERANCE_MS && age <= INPUT_FRESHNESS_MAX_MS
}

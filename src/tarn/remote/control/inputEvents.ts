// What a person does on a remote screen, as it waits to be sent to the computer.
import type { RemotePoint } from './geometry'

export type ModifierKeyId = 'ctrl' | 'alt' | 'shift' | 'meta'

/** Key names of the computer's own vocabulary. */
export type ComputerKeyName =
  'escape' | 'tab' | 'enter' | 'backspace' | 'arrowup' | 'arrowdown' | 'arrowleft' | 'arrowright'

type InputAction =
  | { kind: 'move'; point: RemotePoint }
  | { kind: 'click'; point: RemotePoint; button: 'left' | 'right'; modifiers: readonly ModifierKeyId[] }
  | { kind: 'doubleClick' | 'rightClick'; point: RemotePoint; modifiers: readonly ModifierKeyId[] }
  /** `durationMs` is how long the finger dragged. */
  | { kind: 'drag'; from: RemotePoint; to: RemotePoint; durationMs?: number }
  /** Whole steps: positive `dy` scrolls down, positive `dx` to the right. */
  | { kind: 'scroll'; point: RemotePoint; dx: number; dy: number }
  /** A name of the vocabulary, or a character that is pressed together with modifiers. */
  | { kind: 'key'; key: string; modifiers: readonly ModifierKeyId[] }
  /** Text of any length, after `backspaces` characters before the cursor were taken back. */
  | { kind: 'text'; backspaces: number; text: string }

export type RemoteInputEvent = InputAction & {
  /** The wall-clock time at which the person did it. */
  readonly sentAtMs: number
  /** The page or window that was shown then: what a finger pointed at is nowhere else. */
  readonly target?: string
}

/** How old an input may be when it leaves. What comes later acts on a screen that has changed. */
export const INPUT_FRESHNESS_MAX_MS = 2000
/** The clock may be set back a little between the touch and the sending. */
const FUTURE_TOLERANCE_MS = 250

export function isInputFresh(sentAtMs: number, now: number): boolean {
  const age = now - sentAtMs
  return age >= -FUTURE_TOLERANCE_MS && age <= INPUT_FRESHNESS_MAX_MS
}

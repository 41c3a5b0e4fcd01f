// What the computer tells of its own screen.
import { flag, id, list, number, optional, or, record, type Shaped, text } from '../shapes/shapes'

/**
 * Required wherever it is told: without it, nobody knows whether the screen can be controlled, and "not enabled"
 * would be a guess.
 */
const availability = record({
  /**
   * "available", "unsupported-platform", "permission-required", "backend-unavailable", or a newer word. "outdated" is the
   * phone's own: the computer's Tarn is older than the question.
   */
  kind: text,
})

export const computerStatus = record({
  availability,
  health: or(
    record({
      /** "unavailable": its control service can't serve now. */
      status: or(text, ''),
      captureAvailable: or(flag, false),
    }),
    { status: '', captureAvailable: false },
  ),
  capabilities: or(record({ input: or(flag, false) }), { input: false }),
})
export type ComputerStatus = Shaped<typeof computerStatus>
export const OUTDATED: ComputerStatus = {
  availability: { kind: 'outdated' },
  health: { status: '', captureAvailable: false },
  capabilities: { input: false },
}

const computerWindow = record({ id, title: or(text, ''), appName: or(text, '') })
export type ComputerWindow = Shaped<typeof computerWindow>

export const computerWindows = record({ windows: or(list(computerWindow), []) })

const screenshot = record({
  bytesBase64: or(text, ''),
  mimeType: or(text, ''),
  width: or(number, 0),
  height: or(number, 0),
  /** Image pixels for each point of the screen. */
  scale: optional(number),
  /** What it shows of the screen, in screen points. */
  region: optional(record({ x: or(number, 0), y: or(number, 0), width: number, height: number })),
})
export type Screenshot = Shaped<typeof screenshot>

export const computerState = record({
  availability: optional(availability),
  windows: or(list(computerWindow), []),
  screenshot: optional(screenshot),
  screenSize: optional(record({ width: number, height: number, scale: optional(number) })),
})
export type ComputerState = Shaped<typeof computerState>

/** Something that was done at the computer, as its activity history tells it. */
const historyEntry = record({
  id,
  title: or(text, ''),
  description: or(text, ''),
  interval: optional(record({ startMs: number, endMs: number })),
  applications: or(list(record({ displayName: text })), []),
})
export type ComputerHistoryEntry = Shaped<typeof historyEntry>

export const computerHistory = record({ entries: list(historyEntry) })

const historySuggestion = record({
  id,
  title: or(text, ''),
  explanation: or(text, ''),
  /** What a chat would begin with. */
  prompt: or(text, ''),
  /** "automation"; everything else is a skill. */
  kind: or(text, ''),
})
export type ComputerHistorySuggestion = Shaped<typeof historySuggestion>

export const computerSuggestions = record({ suggestions: list(historySuggestion) })

/** Whether the live screen can be offered. */
export function isComputerControlReady(status: ComputerStatus | null | undefined): boolean {
  return (
    status?.availability.kind === 'available' &&
    status.health.status !== 'unavailable' &&
    status.health.captureAvailable
  )
}

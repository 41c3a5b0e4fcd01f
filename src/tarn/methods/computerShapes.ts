// What the computer tells of its own screen.
import { flag, id, list, number, optional, or, record, type ShapeValue, text } from '../shapes/shapes'

/**
 * Required wherever it is told: without it, nobody knows whether the screen can be controlled, and "not enabled"
 * would be a guess.
 */
const availabilityShape = record({
  /**
   * "available", "unsupported-platform", "permission-required", "backend-unavailable", or a newer word. "outdated" is the
   * phone's own: the computer's Tarn is older than the question.
   */
  kind: text,
})

export const computerStatusShape = record({
  availability: availabilityShape,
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
export type ComputerStatus = ShapeValue<typeof computerStatusShape>
export const OUTDATED_COMPUTER_STATUS: ComputerStatus = {
  availability: { kind: 'outdated' },
  health: { status: '', captureAvailable: false },
  capabilities: { input: false },
}

const computerWindowShape = record({ id, title: or(text, ''), appName: or(text, '') })
export type ComputerWindow = ShapeValue<typeof computerWindowShape>

export const computerWindowsResponseShape = record({ windows: or(list(computerWindowShape), []) })

const screenshotShape = record({
  bytesBase64: or(text, ''),
  mimeType: or(text, ''),
  width: or(number, 0),
  height: or(number, 0),
  /** Image pixels for each point of the screen. */
  scale: optional(number),
  /** What it shows of the screen, in screen points. */
  region: optional(record({ x: or(number, 0), y: or(number, 0), width: number, height: number })),
})
export type ComputerScreenshot = ShapeValue<typeof screenshotShape>

export const computerStateShape = record({
  availability: optional(availabilityShape),
  windows: or(list(computerWindowShape), []),
  screenshot: optional(screenshotShape),
  screenSize: optional(record({ width: number, height: number, scale: optional(number) })),
})
export type ComputerState = ShapeValue<typeof computerStateShape>

/** Something that was done at the computer, as its activity history tells it. */
const historyEntryShape = record({
  id,
  title: or(text, ''),
  description: or(text, ''),
  interval: optional(record({ startMs: number, endMs: number })),
  applications: or(list(record({ displayName: text })), []),
})
export type ComputerHistoryEntry = ShapeValue<typeof historyEntryShape>

export const computerHistoryResponseShape = record({ entries: list(historyEntryShape) })

const historySuggestionShape = record({
  id,
  title: or(text, ''),
  explanation: or(text, ''),
  /** What a chat would begin with. */
  prompt: or(text, ''),
  /** "automation"; everything else is a skill. */
  kind: or(text, ''),
})
export type ComputerHistorySuggestion = ShapeValue<typeof historySuggestionShape>

export const computerHistorySuggestionsResponseShape = record({ suggestions: list(historySuggestionShape) })

/** Whether the live screen can be offered. */
export function isComputerControlReady(status: ComputerStatus | null | undefined): boolean {
  return (
    status?.availability.kind === 'available' &&
    status.health.status !== 'unavailable' &&
    status.health.captureAvailable
  )
}

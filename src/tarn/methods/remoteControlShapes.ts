// Shapes of the computer's responses about its screen, its windows and its activity history.
import { flag, id, list, number, optional, or, record, type ShapeValue, text } from '../shapes/shapes'

/**
 * `kind` is required, so that a malformed response causes an error. Otherwise, the app would have to guess whether the
 * screen can be controlled.
 */
const availabilityShape = record({
  /**
   * "available", "unsupported-platform", "permission-required", "backend-unavailable", or a value that newer computers
   * add. "outdated" is set by the phone if the computer's Tarn is too old for this request.
   */
  kind: text,
})

export const computerStatusShape = record({
  availability: availabilityShape,
  health: or(
    record({
      /** "unavailable" if the computer's control service doesn't work at the moment. */
      status: or(text, ''),
      captureAvailable: or(flag, false),
    }),
    { status: '', captureAvailable: false },
  ),
  capabilities: or(record({ input: or(flag, false) }), { input: false }),
})
export type ComputerStatus = ShapeValue<typeof computerStatusShape>
export const OUTDATED_DESKTOP_APP_STATUS: ComputerStatus = {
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
  /** Number of image pixels for each point of the screen. */
  scale: optional(number),
  /** The part of the screen that the image shows, in screen points. */
  region: optional(record({ x: or(number, 0), y: or(number, 0), width: number, height: number })),
})
export type ComputerScreenshot = ShapeValue<typeof screenshotShape>

export const computerScreenStateShape = record({
  availability: optional(availabilityShape),
  windows: or(list(computerWindowShape), []),
  screenshot: optional(screenshotShape),
  screenSize: optional(record({ width: number, height: number, scale: optional(number) })),
})
export type ComputerState = ShapeValue<typeof computerScreenStateShape>

/** An entry in the computer's activity history. */
const activityHistoryEntryShape = record({
  id,
  title: or(text, ''),
  description: or(text, ''),
  interval: optional(record({ startMs: number, endMs: number })),
  applications: or(list(record({ displayName: text })), []),
})
export type ComputerHistoryEntry = ShapeValue<typeof activityHistoryEntryShape>

export const computerHistoryResponseShape = record({ entries: list(activityHistoryEntryShape) })

const automationOrSkillSuggestionShape = record({
  id,
  title: or(text, ''),
  explanation: or(text, ''),
  /** The first message of a chat that the user starts from this suggestion. */
  prompt: or(text, ''),
  /** "automation"; any other value means a skill. */
  kind: or(text, ''),
})
export type ComputerHistorySuggestion = ShapeValue<typeof automationOrSkillSuggestionShape>

export const computerHistorySuggestionsResponseShape = record({
  suggestions: list(automationOrSkillSuggestionShape),
})

/** Whether the user can view the live screen. */
export function isComputerControlReady(status: ComputerStatus | null | undefined): boolean {
  return (
    status?.availability.kind === 'available' &&
    status.health.status !== 'unavailable' &&
    status.health.captureAvailable
  )
}

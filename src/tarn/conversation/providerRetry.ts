// Recognizes when the agent's provider is retrying a request after an error.
import type { ThreadActivity } from '../live/projectAndThreadRecords'
import { firstNonBlankText, isRecord, recordOrEmpty } from '../tools/payloadValues'

/** Activities that can occur during a retry. They don't mean that the agent has continued. */
const IGNORED_KINDS: ReadonlySet<string> = new Set([
  'thread.turn-start-requested',
  'thread.session-set',
  'runtime.configured',
  'session.configured',
  'account.rate-limits.updated',
  'context-window.updated',
  'context-window.configured',
  'fast-mode.state',
  'studio.outputs',
])

/** Returns "Retrying: …" while the provider of the turn is trying again and nothing else has happened since. */
export function resolveLatestProviderRetryLabel(
  activities: readonly ThreadActivity[],
  turnId: string | null,
): string | undefined {
  if (turnId === null) return undefined
  const isOver = activities.some(
    activity =>
      activity.turnId === turnId && (activity.kind === 'turn.completed' || activity.kind === 'turn.aborted'),
  )
  if (isOver) return undefined
  for (let at = activities.length - 1; at >= 0; at--) {
    const activity = activities[at]!
    if ((activity.turnId && activity.turnId !== turnId) || IGNORED_KINDS.has(activity.kind)) continue
    if (activity.kind !== 'runtime.warning') return undefined
    const payload = recordOrEmpty(activity.payload)
    if (payload.willRetry === false || recordOrEmpty(payload.data).willRetry === false) return undefined
    const label = extractRetryLabelFromPayload(payload)
    if (label) return label
  }
  return undefined
}

export function extractRetryLabelFromPayload(payload: unknown): string | undefined {
  if (!isRecord(payload)) return undefined
  const data = recordOrEmpty(payload.data)
  const text = firstNonBlankText(payload.message, payload.detail, data.message, data.detail)
  const attempt = /^reconnecting(?:\.{3}|…)\s*(\d+)\s*\/\s*(\d+)$/i.exec(text ?? '')
  if (attempt) return `Retrying: connection lost (${attempt[1]}/${attempt[2]})`
  const willRetry = payload.willRetry === true || data.willRetry === true
  return willRetry ? `Retrying: ${text ?? 'connection lost'}` : undefined
}

/** Whether the text only says that the provider is retrying. Such a notice is outdated once the retry has ended. */
export function isProviderRetryNotice(text: string): boolean {
  return /^(?:reconnecting(?:\.{3}|…)(?:\s*\d+\s*\/\s*\d+)?|retrying:\s*connection lost|provider retrying)$/i.test(
    text.trim(),
  )
}

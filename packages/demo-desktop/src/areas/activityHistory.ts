// Recent activity on this computer, and suggestions that Tarn derives from it.
import type { Clock } from '../clock.ts'
import {
  createSampleComputerActivities,
  sampleAutomationAndSkillSuggestions,
} from '../samples/computerActivity.ts'
import type { ApiEndpoints } from '../service/endpoints.ts'
import { asJsonObjectOrEmpty, type JsonObject } from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import type { DesktopSettingsStore } from './settings.ts'

/**
 * Settings are read anew on each request, so switching history on or off takes effect without
 * creating the endpoints again.
 */
export function activityHistoryEndpoints(settings: DesktopSettingsStore, clock: Clock): ApiEndpoints {
  /**
   * When the desktop was started. The sample activity is dated relative to this time, so that its times don't change
   * while the desktop runs.
   */
  const openedAt = clock.now()
  // Wraps a handler so that the setting is checked before any field of the payload is read. With
  // history disabled, even a request with a malformed field gets `HISTORY_DISABLED`.
  const ifHistoryEnabled =
    <Result>(handler: (payload: JsonObject) => Result) =>
    (payload: JsonObject): Result => {
      // Only an explicit `false` disables history; a missing setting counts as enabled.
      if (asJsonObjectOrEmpty(settings.current.computerUse).history === false) {
        throw new RequestError('Activity history is disabled on this computer.', { code: 'HISTORY_DISABLED' })
      }
      return handler(payload)
    }
  const requestedEntries = (payload: JsonObject) => {
    const since = readWholeNumber(payload, 'sinceMs') ?? 0
    const until = readWholeNumber(payload, 'untilMs') ?? Number.POSITIVE_INFINITY
    // Keeps activities that overlap the requested range, even if they began before it or end after
    // it. Both bounds are inclusive: an activity from 100 to 200 matches `sinceMs` 200 as well as
    // `untilMs` 100.
    return createSampleComputerActivities(openedAt).filter(
      ({ interval }) => interval.endMs >= since && interval.startMs <= until,
    )
  }
  return {
    requests: {
      'computerHistory.listHistory': ifHistoryEnabled(payload => ({
        entries: requestedEntries(payload).slice(0, readWholeNumber(payload, 'limit') ?? 50),
      })),
      'computerHistory.listSuggestions': ifHistoryEnabled(payload => {
        // Only checks the field. The suggestions are always the same.
        readWholeNumber(payload, 'sinceMs')
        return { suggestions: sampleAutomationAndSkillSuggestions }
      }),
      'computerHistory.listApplications': ifHistoryEnabled(payload => {
        const names = requestedEntries(payload).flatMap(({ applications }) =>
          applications.map(each => each.displayName),
        )
        // The set drops repeated names and keeps the order in which they first appear.
        return { applications: [...new Set(names)].map(displayName => ({ displayName })) }
      }),
    },
  }
}

/**
 * Returns undefined only for an absent field, so that callers can apply their default with `??`.
 * Zero is valid and survives it: a `limit` of 0 yields no entries instead of 50. Null, "30", 1.5
 * and -1 are all rejected.
 */
function readWholeNumber(payload: JsonObject, name: string): number | undefined {
  const value = payload[name]
  if (value === undefined) return undefined
  if (!Number.isInteger(value) || (value as number) < 0)
    throw new RequestError(`"${name}" must be a whole number.`)
  return value as number
}

// What was done at this computer lately, and what Tarn would make of it.
import type { Clock } from '../clock.ts'
import { computerActivity, computerSuggestions } from '../samples/computerActivity.ts'
import type { Area } from '../service/area.ts'
import { type Fields, fieldsOf } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import type { Settings } from './settings.ts'

/**
 * Answers requests about activity on this computer: entries, suggestions and application names.
 * Each handler is wrapped by `kept`, which reads the settings anew per request and refuses when
 * `history` is exactly false, so a missing value leaves history on. Activity is built relative to
 * the fixed opening time, and `entries` does the time filtering for the two handlers that need it.
 */
export function computerHistoryArea(settings: Settings, clock: Clock): Area {
  /** Time went on since the desktop opened, and what was done then didn't. */
  const openedAt = clock.now()
  const kept =
    <Answer>(answer: (payload: Fields) => Answer) =>
    (payload: Fields): Answer => {
      if (fieldsOf(settings.now.computerUse).history === false) {
        throw new Refusal('Activity history is disabled on this computer.', { code: 'HISTORY_DISABLED' })
      }
      return answer(payload)
    }
  // Keeps activities that overlap the range, both ends included: with 100 to 200, an interval from
  // 50 to 100 stays and one from 201 to 300 goes.
  const entries = (payload: Fields) => {
    const since = wholeNumber(payload, 'sinceMs') ?? 0
    const until = wholeNumber(payload, 'untilMs') ?? Number.POSITIVE_INFINITY
    return computerActivity(openedAt).filter(
      ({ interval }) => interval.endMs >= since && interval.startMs <= until,
    )
  }
  return {
    requests: {
      'computerHistory.listHistory': kept(payload => ({
        entries: entries(payload).slice(0, wholeNumber(payload, 'limit') ?? 50),
      })),
      'computerHistory.listSuggestions': kept(payload => {
        // Called only for its check: a malformed value is refused although suggestions aren't
        // filtered by time.
        wholeNumber(payload, 'sinceMs')
        return { suggestions: computerSuggestions }
      }),
      'computerHistory.listApplications': kept(payload => {
        const names = entries(payload).flatMap(({ applications }) =>
          applications.map(each => each.displayName),
        )
        return { applications: [...new Set(names)].map(displayName => ({ displayName })) }
      }),
    },
  }
}

function wholeNumber(payload: Fields, name: string): number | undefined {
  const value = payload[name]
  if (value === undefined) return undefined
  // Nothing is converted: "5" and null are refused, while 0 passes.
  if (!Number.isInteger(value) || (value as number) < 0)
    throw new Refusal(`"${name}" must be a whole number.`)
  return value as number
}

// Part of an answer that the computer didn't tell. It can't be taken for a value: whoever shows it says that it is missing,
// and null goes on to mean that there is none.
import { detailedFailure } from '@/i18n/failures/detailedFailure'
import { asRecord } from './tools/payloadValues'

export interface Unavailable {
  /** In the user's words. */
  readonly unreadBecause: string
}

export type OrUnavailable<Part> = Part | Unavailable

export function catchAsUnavailable<Part>(request: Promise<Part>): Promise<OrUnavailable<Part>> {
  return request.catch((failure: unknown) => ({ unreadBecause: detailedFailure(failure) }))
}

/** By its field: an answer that was kept on the phone is a copy. */
export function isUnavailable(part: unknown): part is Unavailable {
  return typeof part === 'object' && part !== null && Object.hasOwn(part, 'unreadBecause')
}

/** Only for where nothing is claimed by what stands in for it. */
export function valueOr<Part, Fallback>(part: OrUnavailable<Part>, fallback: Fallback): Part | Fallback {
  return isUnavailable(part) ? fallback : part
}

/** What couldn't be read this time is as it was known. */
export function replaceUnavailableParts<Answer>(response: Answer, lastResponse: Answer | null): Answer {
  const before = asRecord(lastResponse)
  const entries = Object.entries(asRecord(response))
  if (!entries.some(([name, part]) => isUnavailable(part) && name in before)) return response
  return Object.fromEntries(
    entries.map(([name, part]) => [name, isUnavailable(part) ? (before[name] ?? part) : part]),
  ) as Answer
}

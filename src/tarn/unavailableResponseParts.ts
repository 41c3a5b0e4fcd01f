// Replaces a part of a response that the computer couldn't provide. Unlike null, which means that there is no value, it
// makes screens show that the part is missing.
import { detailedFailure } from '@/i18n/failures/detailedFailureText'
import { recordOrEmpty } from './tools/payloadValues'

export interface Unavailable {
  /** The reason, in words for the user. */
  readonly unreadBecause: string
}

export type OrUnavailable<Part> = Part | Unavailable

export function catchAsUnavailable<Part>(request: Promise<Part>): Promise<OrUnavailable<Part>> {
  return request.catch((failure: unknown) => ({ unreadBecause: detailedFailure(failure) }))
}

/**
 * Checks for a field instead of a class, because an object that was stored on the phone and read again has lost its
 * class.
 */
export function isUnavailable(part: unknown): part is Unavailable {
  return typeof part === 'object' && part !== null && Object.hasOwn(part, 'unreadBecause')
}

/**
 * Returns the part, or the fallback if the part is unavailable. Don't use a fallback that claims something false: an
 * empty list could mean that there are no items.
 */
export function valueOr<Part, Fallback>(part: OrUnavailable<Part>, fallback: Fallback): Part | Fallback {
  return isUnavailable(part) ? fallback : part
}

/** Replaces the parts that couldn't be read this time with their last known values. */
export function replaceUnavailableParts<Parts>(response: Parts, lastResponse: Parts | null): Parts {
  const before = recordOrEmpty(lastResponse)
  const entries = Object.entries(recordOrEmpty(response))
  if (!entries.some(([name, part]) => isUnavailable(part) && name in before)) return response
  return Object.fromEntries(
    entries.map(([name, part]) => [name, isUnavailable(part) ? (before[name] ?? part) : part]),
  ) as Parts
}

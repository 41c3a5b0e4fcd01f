// Part of an answer that the computer didn't tell. It can't be taken for a value: whoever shows it says that it is missing,
// and null goes on to mean that there is none.
import { saidFailure } from '@/i18n/failures/saidFailure'
import { recordOf } from './tools/payload'

export interface Unread {
  /** In the user's words. */
  readonly unreadBecause: string
}

export type OrUnread<Part> = Part | Unread

export function orUnread<Part>(reading: Promise<Part>): Promise<OrUnread<Part>> {
  return reading.catch((failure: unknown) => ({ unreadBecause: saidFailure(failure) }))
}

/** By its field: an answer that was kept on the phone is a copy. */
export function isUnread(part: unknown): part is Unread {
  return typeof part === 'object' && part !== null && Object.hasOwn(part, 'unreadBecause')
}

/** Only for where nothing is claimed by what stands in for it. */
export function ifRead<Part, Instead>(part: OrUnread<Part>, instead: Instead): Part | Instead {
  return isUnread(part) ? instead : part
}

/** What couldn't be read this time is as it was known. */
export function withKnownParts<Answer>(answer: Answer, known: Answer | null): Answer {
  const before = recordOf(known)
  const entries = Object.entries(recordOf(answer))
  if (!entries.some(([name, part]) => isUnread(part) && name in before)) return answer
  return Object.fromEntries(
    entries.map(([name, part]) => [name, isUnread(part) ? (before[name] ?? part) : part]),
  ) as Answer
}

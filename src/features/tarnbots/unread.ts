// Which Tarnbots and rooms have said something new. Provisional: the phone does not note yet what the user has seen,
// so only the computer's own count of unread messages tells.
import type { Tarnbot } from '@/tarn/adapter/records'

export function useAnyUnreadTarnbot(): boolean {
  return false
}

/** By id. One that still works is not done speaking. */
export function useUnreadTarnbots(tarnbots: readonly Tarnbot[]): ReadonlySet<string> {
  return new Set(tarnbots.flatMap(({ id, status, unread }) => (status !== 'working' && unread > 0 ? id : [])))
}

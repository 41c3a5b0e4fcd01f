// The time for what grows old on a page that stays open. Words that depend on it are made from this time alone, so that
// they are made anew when it is another minute, and when the app comes back from wherever it was.
import { useSyncExternalStore } from 'react'
import { onAppActiveChange } from '../activity/appActive'
import { createListeners } from '../listeners'
import { computerNow } from './computerClock'

const MINUTE = 60_000

const listeners = createListeners(startTicking)
let currentMinute = Number.NaN

/** Stays the same for a minute: who reads it twice is told one time. */
function readCurrentMinute(): number {
  const now = computerNow()
  if (Math.floor(now / MINUTE) !== Math.floor(currentMinute / MINUTE)) currentMinute = now
  return currentMinute
}

/** Ends with the clock's minute, as days do. */
function startTicking(): () => void {
  let timer: ReturnType<typeof setTimeout>
  const wait = () => {
    timer = setTimeout(
      () => {
        listeners.notify()
        wait()
      },
      MINUTE - (computerNow() % MINUTE),
    )
  }
  wait()
  // A phone's timers stand still while it sleeps.
  const stopWatching = onAppActiveChange(listeners.notify)
  return () => {
    clearTimeout(timer)
    stopWatching()
  }
}

/** What time it is on the computer, which dates all that is shown. */
export function useComputerTime(): number {
  return useSyncExternalStore(listeners.subscribe, readCurrentMinute, readCurrentMinute)
}

/** The phone's date and time, such as "Sat Dec 26 2026 07:45": it begins with what says nothing but the day. */
export const phoneDateTime = () => new Date().toString().slice(0, PHONE_DATE_LENGTH + ' 07:45'.length)
export const PHONE_DATE_LENGTH = 'Sat Dec 26 2026'.length

export function usePhoneDateTime(): string {
  return useSyncExternalStore(listeners.subscribe, phoneDateTime, phoneDateTime)
}

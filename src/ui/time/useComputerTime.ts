// The current time for labels that change while a page is open, such as "5m". Derive such labels from this time only,
// so that they update every minute and when the app returns to the foreground.
import { useSyncExternalStore } from 'react'
import { onAppActiveChange } from '../activity/appActive'
import { createListeners } from '../listeners'
import { estimateComputerTime } from './computerClock'

const MINUTE = 60_000

const listeners = createListeners(startTicking)
let currentMinute = Number.NaN

/** Returns the same value during a whole minute, so that all components that read the time during one render agree. */
function readCurrentMinute(): number {
  const now = estimateComputerTime()
  if (Math.floor(now / MINUTE) !== Math.floor(currentMinute / MINUTE)) currentMinute = now
  return currentMinute
}

/** Notifies at each full minute of the computer's clock, because that is when days end. */
function startTicking(): () => void {
  let timer: ReturnType<typeof setTimeout>
  const wait = () => {
    timer = setTimeout(
      () => {
        listeners.notify()
        wait()
      },
      MINUTE - (estimateComputerTime() % MINUTE),
    )
  }
  wait()
  // Also notify when the app returns to the foreground, because the phone's timers don't run while it sleeps.
  const stopWatching = onAppActiveChange(listeners.notify)
  return () => {
    clearTimeout(timer)
    stopWatching()
  }
}

/** Returns the computer's time, updated every minute. All times in the app come from the computer's clock. */
export function useComputerTime(): number {
  return useSyncExternalStore(listeners.subscribe, readCurrentMinute, readCurrentMinute)
}

/**
 * Returns the phone's date and time, such as "Sat Dec 26 2026 07:45". The first `DATE_STRING_LENGTH` characters are the
 * date.
 */
export const currentPhoneTimeText = () => new Date().toString().slice(0, DATE_STRING_LENGTH + ' 07:45'.length)
export const DATE_STRING_LENGTH = 'Sat Dec 26 2026'.length

export function useCurrentPhoneTimeText(): string {
  return useSyncExternalStore(listeners.subscribe, currentPhoneTimeText, currentPhoneTimeText)
}

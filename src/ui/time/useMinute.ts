// The time for what grows old on a page that stays open.
import { useEffect, useState } from 'react'

const MINUTE = 60_000

function useEachMinute<Value>(read: () => Value): Value {
  const [value, setValue] = useState(read)
  useEffect(() => {
    const timer = setInterval(() => setValue(read), MINUTE)
    return () => clearInterval(timer)
  }, [read])
  return value
}

/** For words like "in 5 min". */
export function useMinute(): number {
  return useEachMinute(Date.now)
}

/** The phone's date, as a text that says nothing but whether it is another day. */
export const dayNow = () => new Date().toDateString()

export function useDay(): string {
  return useEachMinute(dayNow)
}

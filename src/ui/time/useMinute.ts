// The time for words like "in 5 min", which grow old on a page that stays open.
import { useEffect, useState } from 'react'

const MINUTE = 60_000

export function useMinute(): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), MINUTE)
    return () => clearInterval(timer)
  }, [])
  return now
}

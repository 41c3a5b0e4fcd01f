// Something of the computer that changes by itself, asked again every few seconds while the app is in front.
import { useEffect, useState } from 'react'
import { isAppActive } from '@/ui/activity/appActive'
import { useStableCallback } from '@/ui/useStableCallback'

const PERIOD_MS = 10_000

interface Polled<Answer> {
  /** The last one; a failure leaves it as it was. */
  answer?: Answer
  error?: string
}

/** `key` names what is asked about: another one starts afresh. Null asks nothing. */
export function usePolled<Answer>(key: string | null, ask: () => Promise<Answer>): Polled<Answer> {
  const [held, setHeld] = useState<Polled<Answer> & { key: string | null }>({ key })
  const latest = useStableCallback(ask)
  useEffect(() => {
    if (key === null) return
    let wanted = true
    let timer: ReturnType<typeof setTimeout>
    const poll = async () => {
      if (isAppActive()) {
        const next = await latest().then(
          answer => ({ answer }),
          failure => ({ error: failure instanceof Error ? failure.message : String(failure) }),
        )
        if (!wanted) return
        setHeld(now => ({ ...(now.key === key && { answer: now.answer }), ...next, key }))
      }
      timer = setTimeout(poll, PERIOD_MS)
    }
    void poll()
    return () => {
      wanted = false
      clearTimeout(timer)
    }
  }, [key, latest])
  return held.key === key ? held : {}
}

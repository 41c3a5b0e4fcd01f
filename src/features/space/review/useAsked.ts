// One list about a page, asked for whenever its sheet opens.

import { useEffect, useRef, useState } from 'react'
import { t } from '@/i18n'
import { saidFailure } from '@/i18n/failures/saidFailure'
import { useStableCallback } from '@/ui/useStableCallback'

interface Asked<Value> {
  value: Value | null
  loading: boolean
  error: string | null
}

/** The last answer stays while the next one is on its way. */
export function useAsked<Value>(open: boolean, ask: () => Promise<Value>) {
  const [state, setState] = useState<Asked<Value>>({ value: null, loading: true, error: null })
  const latest = useRef<object | null>(null)
  const load = useStableCallback(async () => {
    const own = {}
    latest.current = own
    setState(now => ({ ...now, loading: now.value === null, error: null }))
    const next = await ask().then(
      value => ({ value, error: null }),
      failure => ({ error: saidFailure(failure, t("Couldn't load Space")) }),
    )
    if (latest.current === own) setState(now => ({ ...now, ...next, loading: false }))
  })
  useEffect(() => {
    if (open) void load()
  }, [open, load])
  return { ...state, load }
}

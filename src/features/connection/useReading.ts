// What a page reads of the computer: anew whenever it is looked at, and when the link is back.
import { useFocusEffect } from 'expo-router'
import { useCallback, useRef, useState } from 'react'
import { useStableCallback } from '@/ui/useStableCallback'
import type { Reading } from './reading'
import { useConnected } from './useConnection'
import { useWhyMissing } from './useConnectionLine'

/** `about` names what is read: another begins anew. */
export function useReading<Data>(about: string, read: () => Promise<Data>): Reading<Data> {
  const latestRead = useStableCallback(read)
  const connected = useConnected()
  const [told, setTold] = useState<{ about: string; data: Data | null; error: string | null }>()
  const asked = useRef(0)

  const refresh = useCallback(async () => {
    const mine = ++asked.current
    const [data, error] = await latestRead().then(
      reply => [reply, null] as const,
      (failure: unknown) => [null, failure instanceof Error ? failure.message : String(failure)] as const,
    )
    if (mine !== asked.current) return
    setTold(before => ({ about, data: data ?? (before?.about === about ? before.data : null), error }))
  }, [about, latestRead])

  useFocusEffect(
    useCallback(() => {
      if (connected) void refresh()
    }, [connected, refresh]),
  )
  const current = told?.about === about ? told : undefined
  const data = current?.data ?? null
  const error = useWhyMissing(data !== null, current?.error)
  return { data, error, loading: data === null && error === null, refresh }
}

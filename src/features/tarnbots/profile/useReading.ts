// What a page reads of the computer: anew whenever it is looked at, and when the link is back.
import { useFocusEffect } from 'expo-router'
import { useCallback, useRef, useState } from 'react'
import { useConnected } from '@/features/connection/useConnection'
import { useWhyMissing } from '@/features/connection/useConnectionLine'
import { useStableCallback } from '@/ui/useStableCallback'

export interface Reading<Data> {
  /** Null until it was read. It stays when a later reading fails. */
  data: Data | null
  /** Why the latest reading failed, or why there is none. */
  error: string | null
  refreshing: boolean
  /** With the page's own sign that it runs. */
  refresh: () => void
  /** Resolves when it was read, or can't be. */
  reload: () => Promise<void>
}

/** `about` names what is read: another begins anew. */
export function useReading<Data>(about: string, read: () => Promise<Data>): Reading<Data> {
  const latestRead = useStableCallback(read)
  const connected = useConnected()
  const [told, setTold] = useState<{ about: string; data: Data | null; error: string | null }>()
  const [refreshing, setRefreshing] = useState(false)
  const asked = useRef(0)

  const reload = useCallback(async () => {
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
      if (connected) void reload()
    }, [connected, reload]),
  )
  const current = told?.about === about ? told : undefined
  const data = current?.data ?? null
  return {
    data,
    error: useWhyMissing(data !== null, current?.error),
    refreshing,
    refresh() {
      setRefreshing(true)
      void reload().finally(() => setRefreshing(false))
    },
    reload,
  }
}

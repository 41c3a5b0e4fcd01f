// What an item's page shows beyond the list. It is asked for anew whenever the item becomes another one: a connector
// that was just connected has tools.
import { useCallback, useEffect, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useWhenBack } from '@/features/connection/useWhenBack'
import type { AppDetail, AppItem } from '@/tarn/apps/records'
import { useAppsStore } from '../useApps'

const NOTHING: AppDetail = {}

export interface AskedDetail {
  /** Empty until the answer for the item as it is now is there. */
  detail: AppDetail
  stale: boolean
}

export function useAppDetail({ ref, signIn, state }: AppItem): AskedDetail {
  const { command } = useConnection()
  const { projectId } = useAppsStore()
  const asked = JSON.stringify({ ref, signIn, connected: state === 'connected', projectId })
  const [answer, setAnswer] = useState<{ to: string; detail: AppDetail | null } | null>(null)

  const ask = useCallback(() => {
    let wanted = true
    command('apps.detail', JSON.parse(asked))
      .catch(() => null)
      .then(detail => wanted && setAnswer({ to: asked, detail }))
    return () => {
      wanted = false
    }
  }, [command, asked])
  useEffect(ask, [ask])
  // The page works on without what it could not get, and gets it once that is possible.
  useWhenBack(() => {
    if (answer?.detail === null) ask()
  })

  const stale = answer?.to !== asked
  return { detail: (!stale && answer?.detail) || NOTHING, stale }
}

// Lends the computer's apps to the screens inside: they share one list and the actions that run.
import { useFocusEffect } from 'expo-router'
import { type ReactNode, useCallback, useEffect, useMemo, useRef } from 'react'
import { usePairingCache } from '@/features/connection/pairingCache'
import { useConnection } from '@/features/connection/useConnection'
import { useRetryOnReconnect } from '@/features/connection/useRetryOnReconnect'
import { currentAppState, onAppStateChange } from '@/platform/appState'
import { linkingApi } from '@/platform/platformLinks'
import { systemClock } from '@/tarn/clock'
import { appListCacheOf } from './appListCache'
import { AppsStore } from './appsStore'
import { AppsContext } from './useApps'

interface AppsProviderProps {
  /** Its plugins and skills come first. Default: the computer's first project. */
  projectId?: string
  children: ReactNode
}

export function AppsProvider({ projectId, children }: AppsProviderProps) {
  const { command } = useConnection()
  const cache = usePairingCache(appListCacheOf)
  const store = useMemo(
    () => new AppsStore({ ...phoneServices, command }, cache, projectId),
    [command, cache, projectId],
  )
  useEffect(() => store.start(), [store])
  useRetryOnReconnect(true, store.refresh)
  // A browser keeps the page while the user is elsewhere, and the computer's apps change meanwhile.
  const hasLostFocus = useRef(false)
  useFocusEffect(
    useCallback(() => {
      if (hasLostFocus.current) void store.refresh()
      hasLostFocus.current = false
      return () => {
        hasLostFocus.current = true
      }
    }, [store]),
  )
  return <AppsContext value={store}>{children}</AppsContext>
}

const phoneServices = {
  clock: systemClock,
  app: { state: currentAppState, onChange: onAppStateChange },
  open: linkingApi.open,
}

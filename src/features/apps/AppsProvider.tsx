// Provides the computer's apps to the screens inside. They share one `AppsStore`, and with it the lists and the running
// actions.
import { useFocusEffect } from 'expo-router'
import { type ReactNode, useCallback, useEffect, useMemo, useRef } from 'react'
import { usePerPairingCache } from '@/features/connection/pairingCache'
import { useConnection } from '@/features/connection/useConnection'
import { useRetryOnReconnect } from '@/features/connection/useRetryOnReconnect'
import { currentAppState, onAppStateChange } from '@/platform/appState'
import { linkingApi } from '@/platform/linkingApi'
import { systemClock } from '@/tarn/clock'
import { appListCacheOf } from './appListCache'
import { AppsStore } from './appsStore'
import { AppsContext } from './useApps'

interface AppsProviderProps {
  /** The project whose plugins and skills are listed. Default: the computer's first project. */
  projectId?: string
  children: ReactNode
}

export function AppsProvider({ projectId, children }: AppsProviderProps) {
  const { command } = useConnection()
  const cache = usePerPairingCache(appListCacheOf)
  const store = useMemo(
    () => new AppsStore({ ...phoneServices, command }, cache, projectId),
    [command, cache, projectId],
  )
  useEffect(() => store.start(), [store])
  useRetryOnReconnect(true, store.refresh)
  // In a browser, the page stays mounted while the user is on another page. Load the apps again when the user returns,
  // because they may have changed.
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

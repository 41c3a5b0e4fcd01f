// Lends the computer's apps to the screens inside: they share one list and the actions that run.
import { useFocusEffect } from 'expo-router'
import { type ReactNode, useCallback, useEffect, useMemo, useRef } from 'react'
import { useOfPairing } from '@/features/connection/perPairing'
import { useConnection } from '@/features/connection/useConnection'
import { useWhenBack } from '@/features/connection/useWhenBack'
import { currentAppState, onAppStateChange } from '@/platform/appState'
import { links } from '@/platform/links'
import { systemClock } from '@/tarn/clock'
import { AppsStore } from './appsStore'
import { rememberedApps } from './rememberedApps'
import { AppsContext } from './useApps'

interface AppsProviderProps {
  /** Its plugins and skills come first. Default: the computer's first project. */
  projectId?: string
  children: ReactNode
}

export function AppsProvider({ projectId, children }: AppsProviderProps) {
  const { command } = useConnection()
  const remembered = useOfPairing(rememberedApps)
  const store = useMemo(
    () => new AppsStore({ ...phone, command }, remembered, projectId),
    [command, remembered, projectId],
  )
  useEffect(() => store.start(), [store])
  useWhenBack(true, store.refresh)
  // A browser keeps the page while the user is elsewhere, and the computer's apps change meanwhile.
  const wasLeft = useRef(false)
  useFocusEffect(
    useCallback(() => {
      if (wasLeft.current) void store.refresh()
      wasLeft.current = false
      return () => {
        wasLeft.current = true
      }
    }, [store]),
  )
  return <AppsContext value={store}>{children}</AppsContext>
}

const phone = {
  clock: systemClock,
  app: { state: currentAppState, onChange: onAppStateChange },
  open: links.open,
}

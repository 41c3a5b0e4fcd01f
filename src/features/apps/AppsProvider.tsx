// Lends the computer's apps to the screens inside: they share one list and the actions that run.
import { type ReactNode, useEffect, useMemo } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { currentAppState, onAppStateChange } from '@/platform/appState'
import { links } from '@/platform/links'
import { systemClock } from '@/tarn/clock'
import { AppsStore } from './appsStore'
import { AppsContext } from './useApps'

export interface AppsProviderProps {
  /** Its plugins and skills come first. Default: the computer's first project. */
  projectId?: string
  children: ReactNode
}

export function AppsProvider({ projectId, children }: AppsProviderProps) {
  const { command, deviceKey } = useConnection()
  const store = useMemo(
    () => new AppsStore({ ...phone, command }, deviceKey, projectId),
    [command, deviceKey, projectId],
  )
  useEffect(() => store.start(), [store])
  return <AppsContext value={store}>{children}</AppsContext>
}

const phone = {
  clock: systemClock,
  app: { state: currentAppState, onChange: onAppStateChange },
  open: links.open,
}

// Returns how much of their limits an agent's accounts have used, for account pickers.
import { useEffect, useRef, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useRetryOnReconnect } from '@/features/connection/useRetryOnReconnect'
import { useStableCallback } from '@/ui/useStableCallback'
import type { ModelPickerState } from '../picker/useModelPicker'
import { AccountUsageLoader, type AccountUsageState } from './accountUsageLoader'

export interface AccountUsageResult extends AccountUsageState {
  refresh: () => Promise<void>
}

type PickerAccounts = Pick<ModelPickerState, 'providerAccounts' | 'resolvedProjectId' | 'choice'>

const NO_ACCOUNTS: AccountUsageState['accounts'] = {}

/**
 * Returns the usage of an agent's accounts in a project. Only Claude and Codex have such accounts, so nothing is
 * requested for other agents.
 */
export function useAccountUsage(projectId?: string | null, provider?: string | null): AccountUsageResult {
  const { pairing, command } = useConnection()
  const enabled = Boolean(projectId) && (provider === 'claude' || provider === 'codex')
  const key = enabled ? [pairing?.desktop.fingerprint, projectId, provider].join('\n') : null
  const [latest, setLatest] = useState<{ key: string; state: AccountUsageState } | null>(null)
  const loaderRef = useRef<AccountUsageLoader | null>(null)

  useEffect(() => {
    if (key === null || !projectId || !provider) return
    const request = (refresh: boolean) =>
      command('accounts.usage', { projectId, provider, ...(refresh && { refresh }) })
    const loader = new AccountUsageLoader(request, state => setLatest({ key, state }))
    loaderRef.current = loader
    void loader.fetchUsage(false)
    return () => {
      loader.close()
      loaderRef.current = null
    }
  }, [key, projectId, provider, command])

  const refresh = useStableCallback(async () => loaderRef.current?.fetchUsage(true))
  const state = latest?.key === key ? latest?.state : undefined
  useRetryOnReconnect(Boolean(state?.error), () => void loaderRef.current?.fetchUsage(false))
  return { ...(state ?? { accounts: NO_ACCOUNTS, error: null, refreshing: enabled }), refresh }
}

/** The usage of the accounts in a model picker. Without accounts, nothing is requested. */
export function useModelPickerAccountUsage({ providerAccounts, resolvedProjectId, choice }: PickerAccounts) {
  return useAccountUsage(providerAccounts.length > 0 ? resolvedProjectId : null, choice?.harness)
}

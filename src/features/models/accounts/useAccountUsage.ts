// How much the accounts of a chat's agent have used, while a picker shows them.
import { useEffect, useRef, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useWhenBack } from '@/features/connection/useWhenBack'
import { useStableCallback } from '@/ui/useStableCallback'
import type { ModelPickerState } from '../picker/useModelPicker'
import { AccountUsageReads, type AccountUsageState } from './accountUsageReads'

export interface AccountUsageView extends AccountUsageState {
  refresh: () => Promise<void>
}

type PickerAccounts = Pick<ModelPickerState, 'providerAccounts' | 'resolvedProjectId' | 'choice'>

const NO_ACCOUNTS: AccountUsageState['accounts'] = {}

/** Only Claude and Codex have accounts to ask for, and only within a project. */
export function useAccountUsage(projectId?: string | null, provider?: string | null): AccountUsageView {
  const { pairing, command } = useConnection()
  const enabled = Boolean(projectId) && (provider === 'claude' || provider === 'codex')
  const key = enabled ? [pairing?.desktop.fingerprint, projectId, provider].join('\n') : null
  const [shown, setShown] = useState<{ key: string; state: AccountUsageState } | null>(null)
  const reads = useRef<AccountUsageReads | null>(null)

  useEffect(() => {
    if (key === null || !projectId || !provider) return
    const ask = (refresh: boolean) =>
      command('accounts.usage', { projectId, provider, ...(refresh && { refresh }) })
    const own = new AccountUsageReads(ask, state => setShown({ key, state }))
    reads.current = own
    void own.fetch(false)
    return () => {
      own.close()
      reads.current = null
    }
  }, [key, projectId, provider, command])

  const refresh = useStableCallback(async () => reads.current?.fetch(true))
  const state = shown?.key === key ? shown?.state : undefined
  useWhenBack(Boolean(state?.error), () => void reads.current?.fetch(false))
  return { ...(state ?? { accounts: NO_ACCOUNTS, error: null, refreshing: enabled }), refresh }
}

/** Of the accounts that a picker offers; nothing is asked while there are none. */
export function usePickerUsage({ providerAccounts, resolvedProjectId, choice }: PickerAccounts) {
  return useAccountUsage(providerAccounts.length > 0 ? resolvedProjectId : null, choice?.harness)
}

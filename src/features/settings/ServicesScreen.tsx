// Lists the agents on the computer and their status. The user can switch each of them on or off.

import { useState } from 'react'
import { View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useConnection } from '@/features/connection/useConnection'
import { usePolledQuery } from '@/features/connection/usePolledQuery'
import { t } from '@/i18n'
import { harnessOf } from '@/tarn/agentProviders'
import { type ServiceRow, type ServiceState, serviceRows } from '@/tarn/usage/providerServices'
import { ProviderLogo } from '@/ui/artwork/ProviderLogo'
import { tell } from '@/ui/dialogs/dialogQueue'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { SettingsCard, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import type { Palette } from '@/ui/theme/theme'
import { usePullToRefresh } from '@/ui/usePullToRefresh'
import { SettingsDetailRow } from './SettingsDetailRow'

/**
 * Turns the polled list of providers into one row per agent, with a switch that sends a command to
 * the computer. The command's answer replaces the polled data through setData, so the new status
 * shows without waiting for the next poll. The order of the rows is frozen at each press and
 * released by pulling to refresh. Until the first data arrives, the page shows placeholders or the
 * error; later errors appear below the rows that are already there.
 */
const DOT_COLORS: Readonly<Record<ServiceState, keyof Palette>> = {
  ready: 'additions',
  signIn: 'caution',
  checking: 'caution',
  problem: 'deletions',
  missing: 'faint',
  off: 'faint',
}

export function ServicesScreen() {
  const { data, error, loading, refresh, setData } = usePolledQuery('account.providers', {})
  /**
   * The agents in the order that they had when the user last pressed a switch. Keeps the rows in place, so that a second
   * press hits the same switch. A row's `id` can change meanwhile, because it belongs to one of the agent's accounts.
   */
  const [frozenOrder, setFrozenOrder] = useState<readonly string[]>([])
  // An empty order lets the rows return to the order of serviceRows, as the user has asked for a
  // fresh list.
  const pull = usePullToRefresh(() => {
    setFrozenOrder([])
    return refresh({ refresh: true })
  })
  const { command } = useConnection()
  // Providers with a command under way. A set is needed because several agents can be switched at
  // the same time.
  const [changingProviders, setChangingProviders] = useState<ReadonlySet<string>>(new Set())

  // With an empty frozenOrder, indexOf gives -1 for both sides, the difference is 0, and the
  // stable sort keeps the order of serviceRows. With codex and claudeAgent frozen in this order,
  // claudeAgent against codex gives 1 - 0 = 1, so codex stays first. A provider that is not in the
  // frozen order gets -1 and moves to the top.
  const rows = serviceRows(data?.providers ?? []).sort(
    (one, other) => frozenOrder.indexOf(one.provider) - frozenOrder.indexOf(other.provider),
  )
  const setEnabled = async ({ provider }: ServiceRow, enabled: boolean) => {
    if (changingProviders.has(provider)) return
    // Must happen before the command, while rows still has the order that the user sees.
    setFrozenOrder(rows.map(row => row.provider))
    // Built from the latest set, so that a change to another provider that is still running keeps
    // its entry.
    setChangingProviders(now => new Set(now).add(provider))
    try {
      setData(await command('account.setProviderEnabled', { provider, enabled }))
    } catch (failure) {
      tell(t('Could not change the provider'), failure)
    }
    // Also reached after a failure, because the catch above handles it. Otherwise the switch would
    // stay disabled.
    setChangingProviders(now => new Set([...now].filter(each => each !== provider)))
  }
  return (
    <SettingsPage {...pull}>
      {!data && error && <MissingContentNotice reason={error} onRetry={refresh} />}
      {!data && !error && loading && (
        <View style={{ gap: 8 }}>
          {['a', 'b', 'c'].map(key => (
            <SkeletonCard key={key} hasAvatar lines={2} />
          ))}
        </View>
      )}
      {rows.length > 0 && (
        <SettingsCard>
          {rows.map(row => (
            <SettingsDetailRow
              key={row.provider}
              icon={<ProviderLogo harness={harnessOf(row.provider)} size={20} />}
              title={row.name}
              dotColor={DOT_COLORS[row.state]}
              detail={row.detail}
            >
              <TarnSwitch
                accessibilityLabel={t('{name}, on', { name: row.name })}
                value={row.enabled}
                disabled={changingProviders.has(row.provider)}
                onValueChange={on => void setEnabled(row, on)}
              />
            </SettingsDetailRow>
          ))}
        </SettingsCard>
      )}
      {data && error && <SettingsNote tone="error">{error}</SettingsNote>}
    </SettingsPage>
  )
}

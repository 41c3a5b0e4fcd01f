// The agents on the computer: which can be used, and which are switched off.

import { useState } from 'react'
import { View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { useConnection } from '@/features/connection/useConnection'
import { useReading } from '@/features/connection/useReading'
import { t } from '@/i18n'
import { harnessOf } from '@/tarn/agentProviders'
import { type ServiceRow, type ServiceState, serviceRows } from '@/tarn/usage/services'
import { ProviderLogo } from '@/ui/artwork/ProviderLogo'
import { tell } from '@/ui/dialogs/dialogQueue'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { SettingsCard, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { SkeletonCard } from '@/ui/skeleton/Skeleton'
import type { Palette } from '@/ui/theme/theme'
import { usePull } from '@/ui/usePull'
import { DetailRow } from './DetailRow'

const DOTS: Readonly<Record<ServiceState, keyof Palette>> = {
  ready: 'additions',
  signIn: 'caution',
  checking: 'caution',
  problem: 'deletions',
  missing: 'faint',
  off: 'faint',
}

export function ServicesScreen() {
  const { data, error, loading, refresh, set } = useReading('account.providers', {})
  /** As they stood when a switch was pressed: whoever thinks again finds it there, and not another one. */
  const [places, hold] = useState<readonly string[]>([])
  const pull = usePull(() => {
    hold([])
    return refresh({ refresh: true })
  })
  const { command } = useConnection()
  const [changing, setChanging] = useState<ReadonlySet<string>>(new Set())

  const rows = serviceRows(data?.providers ?? []).sort(
    (one, other) => places.indexOf(one.id) - places.indexOf(other.id),
  )
  const enable = async ({ id, provider }: ServiceRow, enabled: boolean) => {
    if (changing.has(id)) return
    hold(rows.map(row => row.id))
    setChanging(now => new Set(now).add(id))
    try {
      set(await command('account.setProviderEnabled', { provider, enabled }))
    } catch (failure) {
      tell(t('Could not change the provider'), failure)
    }
    setChanging(now => new Set([...now].filter(each => each !== id)))
  }
  return (
    <SettingsPage {...pull}>
      {!data && error && <Missing reason={error} onRetry={refresh} />}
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
            <DetailRow
              key={row.id}
              icon={<ProviderLogo harness={harnessOf(row.provider)} size={20} />}
              title={row.name}
              dot={DOTS[row.state]}
              detail={row.detail}
            >
              <TarnSwitch
                accessibilityLabel={t('{name}, on', { name: row.name })}
                value={row.enabled}
                disabled={changing.has(row.id)}
                onValueChange={on => void enable(row, on)}
              />
            </DetailRow>
          ))}
        </SettingsCard>
      )}
      {data && error && <SettingsNote tone="error">{error}</SettingsNote>}
    </SettingsPage>
  )
}

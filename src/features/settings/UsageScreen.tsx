// What is used of every account's limits.
import { Stack } from 'expo-router'
import { useRemote } from '@/features/connection/useRemote'
import { RefreshButton } from '@/features/usage/RefreshButton'
import { UsageMetersBody } from '@/features/usage/UsageMetersBody'
import { useT } from '@/i18n'
import { shouldShowUsageCard, usageCards } from '@/tarn/usage/usageRows'
import { SettingsPage } from '@/ui/settings/SettingsPage'

export function UsageScreen() {
  const t = useT()
  const { data, error, loading, refresh } = useRemote('account.usage')
  const again = () => void refresh({ refresh: true })
  const cards = usageCards((data?.snapshots ?? []).filter(shouldShowUsageCard))
  return (
    <>
      <Stack.Screen
        options={{ headerRight: () => <RefreshButton label={t('Refresh')} busy={loading} onPress={again} /> }}
      />
      <SettingsPage refreshing={loading && data !== null} onRefresh={again}>
        <UsageMetersBody
          showResetSection
          cards={cards}
          tarnState={data?.tarnState}
          loading={loading}
          error={error}
        />
      </SettingsPage>
    </>
  )
}

// What is used of every account's limits.

import { Stack } from 'expo-router'
import { useState } from 'react'
import { useRemote } from '@/features/connection/useRemote'
import { useModelCatalog } from '@/features/models/catalog/useModelCatalog'
import { NO_PROJECT_ID } from '@/features/sessions/chatPlace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { MeterSheet, type SelectedMeter } from '@/features/usage/MeterDetail'
import { RefreshButton } from '@/features/usage/RefreshButton'
import { UsageMetersBody } from '@/features/usage/UsageMetersBody'
import { useT } from '@/i18n'
import { managedModelCount } from '@/tarn/models/modelCatalog'
import { shouldShowUsageCard, usageCards } from '@/tarn/usage/usageRows'
import { haptics } from '@/ui/haptics'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { useMinute } from '@/ui/time/useMinute'
import { usePull } from '@/ui/usePull'

export function UsageScreen() {
  const t = useT()
  const { data, error, loading, refresh } = useRemote('account.usage')
  const { catalog } = useModelCatalog(useInWorkspace(({ projects }) => projects[0]?.id ?? NO_PROJECT_ID))
  const [selected, setSelected] = useState<SelectedMeter | null>(null)
  const again = () => refresh({ refresh: true })
  const pull = usePull(again)
  const againByButton = () => {
    haptics.selection()
    void again()
  }
  const cards = usageCards((data?.snapshots ?? []).filter(shouldShowUsageCard), useMinute())
  return (
    <>
      <Stack.Screen
        options={androidBackHeader(
          t('Usage and limits'),
          <RefreshButton label={t('Refresh')} busy={loading} onPress={againByButton} />,
        )}
      />
      <SettingsPage {...pull}>
        <UsageMetersBody
          showResetSection
          cards={cards}
          tarnState={data?.tarnState}
          tarnModelCount={catalog ? managedModelCount(catalog) : undefined}
          loading={loading && data === null}
          error={error}
          onRetry={again}
          onSelectMeter={(meter, groupTitle) => setSelected({ meter, groupTitle })}
        />
      </SettingsPage>
      <MeterSheet selected={selected} cards={cards} onClose={() => setSelected(null)} />
    </>
  )
}

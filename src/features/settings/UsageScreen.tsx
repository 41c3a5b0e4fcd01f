// Shows how much of each account's usage limits has been used.

import { Stack } from 'expo-router'
import { useState } from 'react'
import { useRemote } from '@/features/connection/useRemote'
import { useModelCatalog } from '@/features/models/catalog/useModelCatalog'
import { NO_PROJECT_ID } from '@/features/sessions/chatProject'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { RefreshButton } from '@/features/usage/RefreshButton'
import { type SelectedUsageMeter, UsageMeterSheet } from '@/features/usage/UsageMeterDetail'
import { UsageMetersBody } from '@/features/usage/UsageMetersBody'
import { useT } from '@/i18n'
import { countTarnManagedModels } from '@/tarn/models/modelCatalog'
import { shouldShowUsageCard, usageCards } from '@/tarn/usage/accountUsageRows'
import { haptics } from '@/ui/haptics'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { usePullToRefresh } from '@/ui/usePullToRefresh'

/**
 * Fetches the usage snapshots, turns them into cards and shows them with a sheet for the meter
 * that the user presses. Pulling down, the header button and the retry after an error share
 * refreshUsage. The loading state reaches the body just while there is no data, so a later refresh
 * leaves the cards in place and shows on the button instead.
 */
export function UsageScreen() {
  const t = useT()
  const { data, error, loading, refresh } = useRemote('account.usage')
  // The catalog serves only to count the models that Tarn manages. It is read for the first
  // project in the workspace, or for NO_PROJECT_ID if there is none. Until it has loaded, the
  // count is undefined rather than 0.
  const { catalog } = useModelCatalog(
    useWorkspaceSelector(({ projects }) => projects[0]?.id ?? NO_PROJECT_ID),
  )
  // The pressed meter with the title of its group. Null means that no meter is selected, and
  // closing the sheet sets it back to that.
  const [selected, setSelected] = useState<SelectedUsageMeter | null>(null)
  const refreshUsage = () => refresh({ refresh: true })
  const pull = usePullToRefresh(refreshUsage)
  const onPressRefresh = () => {
    haptics.selection()
    void refreshUsage()
  }
  // Snapshots that should not be shown are removed before the cards are built, so the sheet, which
  // gets the same cards, does not see them either. Missing data gives an empty list.
  const cards = usageCards((data?.snapshots ?? []).filter(shouldShowUsageCard), useComputerTime())
  return (
    <>
      <Stack.Screen
        options={androidBackHeader(
          t('Usage and limits'),
          <RefreshButton label={t('Refresh')} busy={loading} onPress={onPressRefresh} />,
        )}
      />
      <SettingsPage {...pull}>
        <UsageMetersBody
          showResetSection
          cards={cards}
          tarnState={data?.tarnState}
          tarnModelCount={catalog ? countTarnManagedModels(catalog) : undefined}
          loading={loading && data === null}
          error={error}
          onRetry={refreshUsage}
          onSelectMeter={(meter, groupTitle) => setSelected({ meter, groupTitle })}
        />
      </SettingsPage>
      <UsageMeterSheet selected={selected} cards={cards} onClose={() => setSelected(null)} />
    </>
  )
}

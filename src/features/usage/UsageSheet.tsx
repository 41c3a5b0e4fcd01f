// A sheet with the usage of every limit. The data is loaded when the sheet is first opened, and then stays loaded.

import { useState } from 'react'
import { useRemote } from '@/features/connection/useRemote'
import { useT } from '@/i18n'
import { shouldShowUsageCard, type UsageSnapshot, usageCards } from '@/tarn/usage/accountUsageRows'
import type { TarnUsageState } from '@/tarn/usage/tarnAccountStatus'
import { haptics } from '@/ui/haptics'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { RefreshButton } from './RefreshButton'
import type { UsageMeter } from './UsageMeterCard'
import { type SelectedUsageMeter, UsageMeterDetail } from './UsageMeterDetail'
import { UsageMetersBody } from './UsageMetersBody'
import { translateUsageLabel } from './usageLabels'

interface UsageSheetBaseProps {
  open: boolean
  onClose: () => void
  contextMeter?: UsageMeter
  /**
   * If given, it takes precedence over the state that the computer reports.
   */
  tarnState?: TarnUsageState
  tarnModelCount?: number
  warning?: string | null
}

interface UsageSheetProps extends UsageSheetBaseProps {
  /** If missing, the sheet requests the data from the computer. */
  snapshots?: readonly UsageSnapshot[]
}

export function UsageSheet({ snapshots, ...sheetProps }: UsageSheetProps) {
  // Starts as true if the sheet is mounted open, so that its content is there in the first render.
  const [wasOpened, setWasOpened] = useState(sheetProps.open)
  // Setting state during rendering makes React render again at once, and the check for `wasOpened`
  // keeps this from looping. It is never set back to false, so closing keeps the sheet mounted
  // along with its data.
  if (sheetProps.open && !wasOpened) setWasOpened(true)
  if (!wasOpened) return null
  // An empty list counts as given, so nothing is requested then.
  return snapshots ? (
    <UsageSheetView {...sheetProps} snapshots={snapshots} />
  ) : (
    <RemoteUsageSheet {...sheetProps} />
  )
}

/**
 * Until the first answer arrives the list is empty, and `UsageSheetView` tells from `loading` and
 * `error` whether that means no usage.
 */
export function RemoteUsageSheet(sheetProps: UsageSheetBaseProps) {
  const { data, error, loading, refresh } = useRemote('account.usage')
  return (
    <UsageSheetView
      {...sheetProps}
      snapshots={data?.snapshots ?? []}
      tarnState={sheetProps.tarnState ?? data?.tarnState}
      loading={loading}
      error={error}
      onRefresh={() => void refresh({ refresh: true })}
    />
  )
}

interface UsageSheetViewProps extends UsageSheetBaseProps {
  snapshots: readonly UsageSnapshot[]
  loading?: boolean
  error?: string | null
  onRefresh?: () => void
}

export function UsageSheetView(props: UsageSheetViewProps) {
  // What remains in `bodyProps` goes to `UsageMetersBody`, so a prop added to the base type
  // reaches it without a change here.
  const { open, onClose, snapshots, loading = false, error, onRefresh, ...bodyProps } = props
  const t = useT()
  // Holds the meter as it was when pressed. `UsageMeterDetail` looks up its newer data by id in
  // `cards`, so a refresh also changes details that are already open.
  const [selected, setSelected] = useState<SelectedUsageMeter | null>(null)
  // Reset the content when the sheet opens, not when it closes. Otherwise its height would change during the closing
  // animation.
  const [wasOpen, setWasOpen] = useState(open)
  if (wasOpen !== open) {
    setWasOpen(open)
    // Closing from the details and opening again therefore starts with the list.
    if (open) setSelected(null)
  }
  // Filtering comes first, so hidden snapshots affect neither the warning nor the check for a
  // single card in the titles.
  const cards = usageCards(snapshots.filter(shouldShowUsageCard), useComputerTime())
  return (
    <ScrollableSheet
      open={open}
      onClose={onClose}
      maxHeight="86%"
      title={selected?.meter.label ?? translateUsageLabel('usage')}
      headerLeft={
        <BackOrCloseButton back={selected !== null} onPress={selected ? () => setSelected(null) : onClose} />
      }
      headerRight={
        !selected &&
        onRefresh && (
          <RefreshButton
            label={t('Refresh')}
            busy={loading}
            onPress={() => {
              haptics.selection()
              onRefresh()
            }}
          />
        )
      }
      testID="usage-sheet"
    >
      {selected ? (
        <UsageMeterDetail {...selected} cards={cards} />
      ) : (
        <UsageMetersBody
          {...bodyProps}
          cards={cards}
          loading={loading && cards.length === 0}
          error={error}
          onRetry={onRefresh}
          showResetSection
          onSelectMeter={(meter, groupTitle) => setSelected({ meter, groupTitle })}
        />
      )}
    </ScrollableSheet>
  )
}

// The details of a single usage meter, which stands for a limit of an account or for the context of a chat.
import { useT } from '@/i18n'
import type { UsageCard } from '@/tarn/usage/accountUsageRows'
import { Section } from '@/ui/choices/Section'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { type UsageMeter, UsageMeterCard } from './UsageMeterCard'
import { findUpdatedMeter } from './usageLabels'

export interface SelectedUsageMeter {
  meter: UsageMeter
  /** Title of the section in which the user selected the meter. */
  groupTitle?: string
}

interface UsageMeterDetailProps extends SelectedUsageMeter {
  cards: readonly UsageCard[]
}

export function UsageMeterDetail({ meter, groupTitle, cards }: UsageMeterDetailProps) {
  const { onPress: _, detailLines, ...staticMeter } = findUpdatedMeter(meter, cards)
  const card = <UsageMeterCard meters={[staticMeter]} lines={detailLines} />
  return groupTitle ? <Section title={groupTitle}>{card}</Section> : card
}

interface UsageMeterSheetProps {
  selected: SelectedUsageMeter | null
  cards: readonly UsageCard[]
  onClose: () => void
}

/** Shows the details in a sheet of their own, which is open while a meter is selected. */
export function UsageMeterSheet({ selected, cards, onClose }: UsageMeterSheetProps) {
  const t = useT()
  return (
    <ScrollableSheet
      open={selected !== null}
      onClose={onClose}
      maxHeight="70%"
      title={selected?.meter.label || t('Usage details')}
      testID="usage-meter-sheet"
    >
      {selected && <UsageMeterDetail {...selected} cards={cards} />}
    </ScrollableSheet>
  )
}

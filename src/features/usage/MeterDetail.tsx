// One limit by itself, with what else there is to say about it.
import { useT } from '@/i18n'
import type { UsageCard } from '@/tarn/usage/usageRows'
import { Section } from '@/ui/choices/Section'
import { PageSheet } from '@/ui/sheets/PageSheet'
import { type UsageMeter, UsageMeterCard } from './UsageMeterCard'
import { meterNow } from './usageWords'

export interface SelectedMeter {
  meter: UsageMeter
  /** The section that it was chosen in. */
  groupTitle?: string
}

interface MeterDetailProps extends SelectedMeter {
  cards: readonly UsageCard[]
}

export function MeterDetail({ meter, groupTitle, cards }: MeterDetailProps) {
  const { onPress: _, detailLines, ...still } = meterNow(meter, cards)
  const card = <UsageMeterCard meters={[still]} lines={detailLines} />
  return groupTitle ? <Section title={groupTitle}>{card}</Section> : card
}

interface MeterSheetProps {
  selected: SelectedMeter | null
  cards: readonly UsageCard[]
  onClose: () => void
}

/** Open while a meter is selected. */
export function MeterSheet({ selected, cards, onClose }: MeterSheetProps) {
  const t = useT()
  return (
    <PageSheet
      open={selected !== null}
      onClose={onClose}
      maxHeight="70%"
      title={selected?.meter.label || t('Usage details')}
      testID="usage-meter-sheet"
    >
      {selected && <MeterDetail {...selected} cards={cards} />}
    </PageSheet>
  )
}

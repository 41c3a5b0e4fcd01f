// One limit by itself, with what else there is to say about it.
import { useT } from '@/i18n'
import { Section } from '@/ui/choices/Section'
import { PageSheet } from '@/ui/sheets/PageSheet'
import { type UsageMeter, UsageMeterCard } from './UsageMeterCard'

export interface SelectedMeter {
  meter: UsageMeter
  /** The section that it was chosen in. */
  groupTitle?: string
}

export function MeterDetail({ meter, groupTitle }: SelectedMeter) {
  const { onPress: _, detailLines, ...still } = meter
  const card = <UsageMeterCard meters={[still]} lines={detailLines} />
  return groupTitle ? <Section title={groupTitle}>{card}</Section> : card
}

/** Open while a meter is selected. */
export function MeterSheet({ selected, onClose }: { selected: SelectedMeter | null; onClose: () => void }) {
  const t = useT()
  return (
    <PageSheet
      open={selected !== null}
      onClose={onClose}
      maxHeight="70%"
      title={selected?.meter.label || t('Usage details')}
      testID="usage-meter-sheet"
    >
      {selected && <MeterDetail {...selected} />}
    </PageSheet>
  )
}

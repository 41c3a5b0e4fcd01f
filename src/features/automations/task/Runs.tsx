// How a task has been doing. Checks that found nothing that matters are folded away.
import type { AutomationRun } from '@tarn/shared/automations/task'
import { useState } from 'react'
import { View } from 'react-native'
import { useLanguage, useT } from '@/i18n'
import { isRunUnread } from '@/tarn/live/tasks'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { space } from '@/ui/theme/theme'
import { RunRow, type RunRowProps } from '../RunRow'
import { pageWords } from './taskWords'

/**
 * Splits a task's runs into those worth listing and the skipped ones, which stay folded until the
 * user opens them. Each group shows at most this many rows. Unread results are counted over all
 * runs, also those out of sight, and this decides whether the link that marks them all as read is
 * offered.
 */
const MOST_SHOWN = 20

interface RunsProps extends Pick<RunRowProps, 'onPress' | 'onLongPress'> {
  /** Newest first. */
  runs: readonly AutomationRun[]
  /** Absent while that is being done. */
  onReadAll: ((unread: readonly AutomationRun[]) => void) | undefined
}

/**
 * The remaining props are the two press handlers, which are passed on unchanged to each row.
 */
export function Runs({ runs, onReadAll, ...row }: RunsProps) {
  const t = useT()
  const language = useLanguage()
  const [showsFiltered, setShowsFiltered] = useState(false)
  // Filtering keeps the order, so both groups still start with their newest run.
  const listed = runs.filter(({ status }) => status !== 'skipped')
  const filtered = runs.filter(({ status }) => status === 'skipped')
  const count = filtered.length
  // If the only unread run is among the listed rows on screen, opening it is enough and the link
  // stays away. With two unread runs, or with one at position 23 or among the skipped ones, the
  // link appears.
  const unread = runs.filter(isRunUnread)
  // Without it, one that is older than what is shown would be new for ever.
  const isReadByTap = unread.length === 1 && listed.slice(0, MOST_SHOWN).some(isRunUnread)
  // Relies on the runs being sorted newest first: cutting at the limit drops the oldest.
  const rowsOf = (some: readonly AutomationRun[]) =>
    some.slice(0, MOST_SHOWN).map(run => <RunRow key={run.id} run={run} {...row} />)
  return (
    <>
      <View style={{ flexDirection: 'row', alignItems: 'flex-end', justifyContent: 'space-between' }}>
        <SettingsHeading>{t('Runs')}</SettingsHeading>
        {unread.length > 0 && !isReadByTap && (
          <PillButton
            look="link"
            label={t('Mark all as read')}
            disabled={!onReadAll}
            onPress={() => onReadAll?.(unread)}
          />
        )}
      </View>
      {listed.length > 0 ? (
        <SettingsCard inset={RUN_INSET}>{rowsOf(listed)}</SettingsCard>
      ) : (
        <SettingsNote>{t('Has not run yet')}</SettingsNote>
      )}
      {count > 0 && (
        <>
          <SettingsHeading>{pageWords(language, 'filtered', { count })}</SettingsHeading>
          <SettingsCard inset={RUN_INSET}>
            <SettingsRow
              label={pageWords(language, showsFiltered ? 'hideFiltered' : 'showFiltered', { count })}
              showChevron={false}
              onPress={() => {
                haptics.selection()
                setShowsFiltered(!showsFiltered)
              }}
            />
            {showsFiltered && rowsOf(filtered)}
          </SettingsCard>
        </>
      )}
    </>
  )
}

/** Under the words, past the dot. */
const RUN_INSET = space.xl + 14 + space.md

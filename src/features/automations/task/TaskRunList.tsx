// The runs of a task. Checks that found nothing relevant are collapsed.
import type { AutomationRun } from '@tarn/shared/automations/task'
import { useState } from 'react'
import { View } from 'react-native'
import { useLanguage, useT } from '@/i18n'
import { isRunUnread } from '@/tarn/live/automationTasks'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { space } from '@/ui/theme/theme'
import { RunRow, type RunRowProps } from '../RunRow'
import { formatTaskPageText } from './taskTexts'

/**
 * Splits a task's runs into skipped ones and the rest, and puts the skipped ones behind a row that
 * expands them. Unread runs are collected across both groups and decide whether the heading gets a
 * button, which hands exactly those runs to the parent. The runs and the marking as read belong to
 * the parent; the component itself remembers just whether the skipped runs are expanded.
 */
const MAX_SHOWN_RUNS = 20

interface TaskRunListProps extends Pick<RunRowProps, 'onPress' | 'onLongPress'> {
  /** Newest first. */
  runs: readonly AutomationRun[]
  /** Undefined while runs are being marked as read. */
  onMarkAllRead: ((unread: readonly AutomationRun[]) => void) | undefined
}

export function TaskRunList({ runs, onMarkAllRead, ...row }: TaskRunListProps) {
  const t = useT()
  const language = useLanguage()
  const [showsSkipped, setShowsSkipped] = useState(false)
  // Filtering keeps the order of `runs`, so cutting a list off at its start keeps the newest.
  const listedRuns = runs.filter(({ status }) => status !== 'skipped')
  const skippedRuns = runs.filter(({ status }) => status === 'skipped')
  const count = skippedRuns.length
  // Taken from `runs` and not from the listed ones, so that skipped runs and runs beyond the limit
  // count too. A single unread run that was skipped therefore still brings up the button, because
  // its row may be collapsed.
  const unread = runs.filter(isRunUnread)
  // A single unread run needs no button if the user can tap its row. Runs that are too old to be listed have no row.
  const canMarkReadByTap = unread.length === 1 && listedRuns.slice(0, MAX_SHOWN_RUNS).some(isRunUnread)
  // The limit applies to each group separately, so up to 20 listed and 20 skipped runs can be on
  // the page at once.
  const renderRows = (runsToShow: readonly AutomationRun[]) =>
    runsToShow.slice(0, MAX_SHOWN_RUNS).map(run => <RunRow key={run.id} run={run} {...row} />)
  return (
    <>
      <View style={{ flexDirection: 'row', alignItems: 'flex-end', justifyContent: 'space-between' }}>
        <SettingsHeading>{t('Runs')}</SettingsHeading>
        {unread.length > 0 && !canMarkReadByTap && (
          <PillButton
            variant="link"
            label={t('Mark all as read')}
            disabled={!onMarkAllRead}
            onPress={() => onMarkAllRead?.(unread)}
          />
        )}
      </View>
      {listedRuns.length > 0 ? (
        <SettingsCard inset={RUN_TEXT_INSET}>{renderRows(listedRuns)}</SettingsCard>
      ) : (
        <SettingsNote>{t('Has not run yet')}</SettingsNote>
      )}
      {count > 0 && (
        <>
          <SettingsHeading>{formatTaskPageText(language, 'filtered', { count })}</SettingsHeading>
          <SettingsCard inset={RUN_TEXT_INSET}>
            <SettingsRow
              label={formatTaskPageText(language, showsSkipped ? 'hideFiltered' : 'showFiltered', {
                count,
              })}
              showChevron={false}
              onPress={() => {
                haptics.selection()
                setShowsSkipped(!showsSkipped)
              }}
            />
            {showsSkipped && renderRows(skippedRuns)}
          </SettingsCard>
        </>
      )}
    </>
  )
}

/** Left edge of the texts, next to the dot. */
const RUN_TEXT_INSET = space.xl + 14 + space.md

// Rows for the files and notes of a Tarnbot or hub. Tapping a row opens the item.

import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useT } from '@/i18n'
import type { LibraryItem } from '@/tarn/tarnbots/agentLibrary'
import { isUnavailable, type OrUnavailable } from '@/tarn/unavailableResponseParts'
import { SettingsCard, SettingsHeading } from '@/ui/settings/SettingsKit'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { relativeTime } from '@/ui/time/timeLabels'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { openLibraryItem } from './openLibraryItem'

interface TarnbotFileRowsProps {
  tarnbotId: string
  items: readonly LibraryItem[]
  /** The library's folder on the computer. Notes don't need it. */
  root?: string
  /** The items are the Tarnbot's own notes. Their names are shown without ".md". */
  areNotes?: boolean
}

export function TarnbotFileRows({ tarnbotId, items, root = '', areNotes = false }: TarnbotFileRowsProps) {
  const now = useComputerTime()
  return (
    <SettingsCard>
      {items.map(item => (
        <SettingsRow
          key={item.id}
          icon={areNotes ? 'note' : item.isDir ? 'folder' : 'file'}
          label={areNotes ? item.name.replace(/\.md$/, '') : item.name}
          value={item.isDir || !item.updatedAt ? undefined : relativeTime(item.updatedAt, now)}
          onPress={() => openLibraryItem(item, { tarnbotId, root, items })}
        />
      ))}
    </SettingsCard>
  )
}

interface TarnbotNotesProps {
  tarnbotId: string
  notes: OrUnavailable<readonly LibraryItem[]>
  onRetry: () => unknown
}

/** Renders nothing if the Tarnbot has no notes. */
export function TarnbotNotes({ tarnbotId, notes, onRetry }: TarnbotNotesProps) {
  const t = useT()
  if (!isUnavailable(notes) && notes.length === 0) return null
  return (
    <>
      <SettingsHeading>{t('Its notes')}</SettingsHeading>
      {isUnavailable(notes) ? (
        <MissingContentNotice reason={notes.unreadBecause} onRetry={onRetry} />
      ) : (
        <TarnbotFileRows areNotes tarnbotId={tarnbotId} items={notes} />
      )}
    </>
  )
}

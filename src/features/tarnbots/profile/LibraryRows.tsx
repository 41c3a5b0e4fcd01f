// Files and notes that a Tarnbot keeps, as rows that open them.

import { Missing } from '@/features/connection/Missing'
import { useT } from '@/i18n'
import type { LibraryItem } from '@/tarn/tarnbots/libraryItems'
import { isUnread, type OrUnread } from '@/tarn/unread'
import { SettingsCard, SettingsHeading } from '@/ui/settings/SettingsKit'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { relativeTime } from '@/ui/time/timeWords'
import { useMinute } from '@/ui/time/useMinute'
import { openLibraryItem } from './openLibraryItem'

interface LibraryRowsProps {
  tarnbotId: string
  items: readonly LibraryItem[]
  /** The library's folder on the computer. Notes lie in none. */
  root?: string
  /** Its own notes: their names need no ending. */
  notes?: boolean
}

export function LibraryRows({ tarnbotId, items, root = '', notes = false }: LibraryRowsProps) {
  const now = useMinute()
  return (
    <SettingsCard>
      {items.map(item => (
        <SettingsRow
          key={item.id}
          icon={notes ? 'note' : item.isDir ? 'folder' : 'file'}
          label={notes ? item.name.replace(/\.md$/, '') : item.name}
          value={item.isDir || !item.updatedAt ? undefined : relativeTime(item.updatedAt, now)}
          onPress={() => openLibraryItem(item, { tarnbotId, root, items })}
        />
      ))}
    </SettingsCard>
  )
}

interface ItsNotesProps {
  tarnbotId: string
  notes: OrUnread<readonly LibraryItem[]>
  onRetry: () => unknown
}

/** Nothing at all when it keeps none. */
export function ItsNotes({ tarnbotId, notes, onRetry }: ItsNotesProps) {
  const t = useT()
  if (!isUnread(notes) && notes.length === 0) return null
  return (
    <>
      <SettingsHeading>{t('Its notes')}</SettingsHeading>
      {isUnread(notes) ? (
        <Missing reason={notes.unreadBecause} onRetry={onRetry} />
      ) : (
        <LibraryRows notes tarnbotId={tarnbotId} items={notes} />
      )}
    </>
  )
}

// Files and notes that a Tarnbot keeps, as rows that open them.
import type { LibraryItem } from '@/tarn/tarnbots/libraryItems'
import { SettingsCard } from '@/ui/settings/SettingsKit'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { relativeTime } from '@/ui/time/timeWords'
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
  return (
    <SettingsCard>
      {items.map(item => (
        <SettingsRow
          key={item.id}
          icon={notes ? 'note' : item.isDir ? 'folder' : 'file'}
          label={notes ? item.name.replace(/\.md$/, '') : item.name}
          value={item.isDir || !item.updatedAt ? undefined : relativeTime(item.updatedAt)}
          onPress={() => openLibraryItem(item, { tarnbotId, root, items })}
        />
      ))}
    </SettingsCard>
  )
}

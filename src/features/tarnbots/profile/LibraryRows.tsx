// Files and notes that a Tarnbot keeps, as rows that open them.
import { router } from 'expo-router'
import type { LibraryItem } from '@/tarn/tarnbots/libraryItems'
import { SettingsCard } from '@/ui/settings/SettingsKit'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { relativeTime } from '@/ui/time/timeWords'

interface LibraryRowsProps {
  tarnbotId: string
  items: readonly LibraryItem[]
  /** Its own notes: their names need no ending. */
  notes?: boolean
}

export function LibraryRows({ tarnbotId, items, notes = false }: LibraryRowsProps) {
  const open = ({ id: documentId, name: title, path, isDir }: LibraryItem) =>
    isDir
      ? router.push({ pathname: '/tarnbot-profile/[tarnbotId]/library', params: { tarnbotId, path } })
      : router.push({
          pathname: '/tarnbot-profile/[tarnbotId]/document',
          params: { tarnbotId, documentId, title },
        })
  return (
    <SettingsCard>
      {items.map(item => (
        <SettingsRow
          key={item.id}
          icon={notes ? 'note' : item.isDir ? 'folder' : 'file'}
          label={notes ? item.name.replace(/\.md$/, '') : item.name}
          value={item.isDir || !item.updatedAt ? undefined : relativeTime(item.updatedAt)}
          onPress={() => open(item)}
        />
      ))}
    </SettingsCard>
  )
}

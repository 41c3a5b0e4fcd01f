// Menu items for the conversations and groups in the list of Tarnbots.
import { router } from 'expo-router'
import { useConnection, useTarnbotTools } from '@/features/connection/useConnection'
import { useTarnbotPrefs } from '@/features/roster/tarnbotPrefs'
import { useT } from '@/i18n'
import {
  type TarnbotFolder,
  withConversationHidden,
  withFolderMoved,
  withLeadTarnbot,
  withoutFolder,
} from '@/tarn/tarnbots/tarnbotListPreferences'
import type { RosterEntry } from '@/tarn/tarnbots/tarnbotListSections'
import type { ChoiceItem } from '@/ui/menus/menuSections'
import { alertFailure } from '../tarnbotTexts'
import type { FolderSheetMode } from './TarnbotFolderSheet'

/**
 * Turns the state of a conversation or group into menu items whose handlers do the work later. The
 * items read leadId, hiddenKeys and folders as of the current render, while the handlers hand
 * updatePrefs a function that derives new preferences from those it is given. Archiving is the
 * exception: it goes to the computer as a command, and the refresh after it fetches the outcome.
 */
export function useTarnbotRowMenuItems(openFolderSheet: (mode: FolderSheetMode) => void) {
  const t = useT()
  const { command, refresh } = useConnection()
  const hasTools = useTarnbotTools()
  const [{ leadId, hiddenKeys, folders }, updatePrefs] = useTarnbotPrefs()

  const archive = async (tarnbotId: string, isArchived: boolean) => {
    try {
      await command(isArchived ? 'tarnbot.unarchive' : 'tarnbot.archive', { tarnbotId })
    } catch (failure) {
      // Returning here keeps the refresh for successful commands. The failure is handled at this
      // point, so the menu handler can ignore the promise.
      return alertFailure(failure)
    }
    await refresh()
  }

  return {
    forEntry(entry: RosterEntry, isArchived: boolean): ChoiceItem[] {
      const { key } = entry
      const isHidden = hiddenKeys.includes(key)
      const shared: ChoiceItem[] = [
        {
          label: t('Move to conversation group'),
          icon: 'folders',
          onPress: () => openFolderSheet({ kind: 'move', conversationKey: key }),
        },
        {
          label: isHidden ? t('Show assistant') : t('Hide assistant'),
          icon: 'circle',
          onPress: () => updatePrefs(prefs => withConversationHidden(prefs, key, !isHidden)),
        },
      ]
      // The check also narrows the type: entry.tarnbot is read only after rooms have returned with
      // the shared items.
      if (entry.kind === 'room') return shared
      const { id: tarnbotId } = entry.tarnbot
      const isLead = tarnbotId === leadId
      const pinItem: ChoiceItem = {
        label: isLead ? t('Unpin primary assistant') : t('Pin as primary assistant'),
        icon: isLead ? 'unpin' : 'pin',
        // Pressing the item on the Tarnbot that is already primary passes null, which takes the
        // pin away; on another one it passes that one's id.
        onPress: () => updatePrefs(prefs => withLeadTarnbot(prefs, isLead ? null : tarnbotId)),
      }
      const archiveItem: ChoiceItem = {
        label: isArchived ? t('Unarchive') : t('Archive assistant'),
        icon: 'archive',
        onPress: () => void archive(tarnbotId, isArchived),
      }
      if (isArchived) return hasTools ? [...shared, archiveItem] : shared
      const editItem: ChoiceItem = {
        label: t('Edit assistant'),
        icon: 'edit',
        onPress: () => router.push({ pathname: '/tarnbot-profile/[tarnbotId]', params: { tarnbotId } }),
      }
      // Pinning comes first and needs no tools, as it only changes preferences. Archiving and
      // editing are added together when the tools are there.
      return [pinItem, ...shared, ...(hasTools ? [archiveItem, editItem] : [])]
    },

    forFolder(folder: TarnbotFolder): ChoiceItem[] {
      const index = folders.findIndex(({ id }) => id === folder.id)
      // Calling move(-1) while the rows are built only creates the handler; the folder moves when
      // that handler runs. A step of -1 goes towards the start of the list, 1 towards the end.
      const move = (step: number) => () => void updatePrefs(prefs => withFolderMoved(prefs, folder.id, step))
      const rows: (ChoiceItem | false)[] = [
        {
          label: t('Rename conversation group'),
          icon: 'edit',
          onPress: () => openFolderSheet({ kind: 'rename', folder }),
        },
        index > 0 && { label: t('Move up'), icon: 'chevronUpDown', onPress: move(-1) },
        index >= 0 &&
          index < folders.length - 1 && { label: t('Move down'), icon: 'chevronUpDown', onPress: move(1) },
        {
          label: t('Remove group, keep conversations'),
          icon: 'trash',
          destructive: true,
          onPress: () => void updatePrefs(prefs => withoutFolder(prefs, folder.id)),
        },
      ]
      // A move that doesn't apply leaves false in the array, so those are dropped here. A single
      // group has index 0 and length 1, which fails both conditions and leaves only renaming and
      // removing.
      return rows.filter(row => row !== false)
    },
  }
}

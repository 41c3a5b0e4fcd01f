// What can be done with a conversation or a group of the list.
import { router } from 'expo-router'
import { useConnection, useTarnbotTools } from '@/features/connection/useConnection'
import { useTarnbotPrefs } from '@/features/roster/preferences'
import { useT } from '@/i18n'
import {
  type TarnbotFolder,
  withFolderMoved,
  withHidden,
  withLead,
  withoutFolder,
} from '@/tarn/tarnbots/preferences'
import type { RosterEntry } from '@/tarn/tarnbots/roster'
import type { ChoiceItem } from '@/ui/menus/choices'
import { alertFailure } from '../texts'
import type { FolderSheetMode } from './TarnbotFolderSheet'

/**
 * Builds the menu choices for one conversation or one group out of the connection state and the
 * preferences. Building changes nothing: every choice carries a handler that runs on press.
 * Hiding, pinning and group changes pass an updater to change, archiving sends a command and then
 * refreshes, and moving or renaming only asks the caller to open the group sheet.
 */
export function useRowActions(openFolders: (mode: FolderSheetMode) => void) {
  const t = useT()
  const { command, refresh } = useConnection()
  const hasTools = useTarnbotTools()
  const [{ leadId, hiddenKeys, folders }, change] = useTarnbotPrefs()

  const archive = async (tarnbotId: string, isArchived: boolean) => {
    try {
      await command(isArchived ? 'tarnbot.unarchive' : 'tarnbot.archive', { tarnbotId })
    } catch (failure) {
      // A rejected command ends in the alert and skips the refresh below, which is for commands
      // that went through.
      return alertFailure(failure)
    }
    await refresh()
  }

  return {
    ofEntry(entry: RosterEntry, isArchived: boolean): ChoiceItem[] {
      const { key } = entry
      const isHidden = hiddenKeys.includes(key)
      const shared: ChoiceItem[] = [
        {
          label: t('Move to conversation group'),
          icon: 'folders',
          onPress: () => openFolders({ kind: 'move', conversationKey: key }),
        },
        {
          label: isHidden ? t('Show assistant') : t('Hide assistant'),
          icon: 'circle',
          // The target state is fixed when the menu is built, so a press does what the label says
          // instead of flipping whatever is current by then.
          onPress: () => change(prefs => withHidden(prefs, key, !isHidden)),
        },
      ]
      // Rooms must leave here, since the code below reads entry.tarnbot. They get the two shared
      // choices whatever isArchived says.
      if (entry.kind === 'room') return shared
      const { id: tarnbotId } = entry.tarnbot
      const isLead = tarnbotId === leadId
      const lead: ChoiceItem = {
        label: isLead ? t('Unpin primary assistant') : t('Pin as primary assistant'),
        icon: isLead ? 'unpin' : 'pin',
        onPress: () => change(prefs => withLead(prefs, isLead ? null : tarnbotId)),
      }
      const archiving: ChoiceItem = {
        label: isArchived ? t('Unarchive') : t('Archive assistant'),
        icon: 'archive',
        onPress: () => void archive(tarnbotId, isArchived),
      }
      // Archived ones can't be pinned or edited; without the tools, even unarchiving is left out.
      if (isArchived) return hasTools ? [...shared, archiving] : shared
      const edit: ChoiceItem = {
        label: t('Edit assistant'),
        icon: 'edit',
        onPress: () => router.push({ pathname: '/tarnbot-profile/[tarnbotId]', params: { tarnbotId } }),
      }
      return [lead, ...shared, ...(hasTools ? [archiving, edit] : [])]
    },

    ofFolder(folder: TarnbotFolder): ChoiceItem[] {
      // Gives -1 for a group no longer in the preferences, and then neither move is offered. With
      // three groups, place 0 gets only "Move down", 1 gets both and 2 only "Move up".
      const place = folders.findIndex(({ id }) => id === folder.id)
      const move = (step: number) => () => void change(prefs => withFolderMoved(prefs, folder.id, step))
      const rows: (ChoiceItem | false)[] = [
        {
          label: t('Rename conversation group'),
          icon: 'edit',
          onPress: () => openFolders({ kind: 'rename', folder }),
        },
        place > 0 && { label: t('Move up'), icon: 'chevronUpDown', onPress: move(-1) },
        place >= 0 &&
          place < folders.length - 1 && { label: t('Move down'), icon: 'chevronUpDown', onPress: move(1) },
        {
          label: t('Remove group, keep conversations'),
          icon: 'trash',
          destructive: true,
          onPress: () => void change(prefs => withoutFolder(prefs, folder.id)),
        },
      ]
      return rows.filter(row => row !== false)
    },
  }
}

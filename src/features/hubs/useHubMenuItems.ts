// Items that all menus of a hub share: pin, rename, and when to notify the user.

import { useConnection } from '@/features/connection/useConnection'
import {
  type ProjectNotificationMode,
  usePinnedProjectIds,
  useProjectNotificationPrefs,
} from '@/features/projects/preferencesByProject'
import { fieldDraft } from '@/features/sessions/fieldDrafts'
import { type TextKey, useT } from '@/i18n'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { promptText } from '@/ui/dialogs/textPromptState'
import { haptics } from '@/ui/haptics'
import type { IconName } from '@/ui/icons/Icon'
import type { ChoiceItem } from '@/ui/menus/menuSections'

/**
 * The array order is the order in the menu. Exactly the entry whose mode equals the stored one is
 * marked as selected.
 */
const NOTIFICATION_MODES: readonly (readonly [ProjectNotificationMode, TextKey, IconName])[] = [
  ['all', 'Notify: All messages', 'notifications'],
  ['needs-you', 'Notify: Needs me only', 'raisedHand'],
  ['muted', 'Notify: Muted', 'minus'],
]

interface HubMenuItems {
  pin: ChoiceItem
  rename: ChoiceItem
  notifications: ChoiceItem[]
}

/**
 * Pin and notification items act at once through the preferences, while renaming goes through a
 * prompt and a command to the computer.
 */
export function useHubMenuItems(
  { id, name }: { id: string; name: string },
  onRenamed: () => void,
): HubMenuItems {
  const t = useT()
  const { command } = useConnection()
  const { isPinned, togglePinned } = usePinnedProjectIds()
  const { modeOf, setMode } = useProjectNotificationPrefs()

  const rename = async () => {
    // The key contains the hub's id, so that drafts of different hubs stay apart.
    const draft = fieldDraft(`hub name:${id}`)
    const newName = await promptText({
      title: t('Rename project'),
      initial: name,
      confirm: t('Save'),
      placeholder: t('Project name'),
      draft,
    })
    // If the hub is called "Season" and the answer is "Season" or empty, there is nothing to send.
    if (!newName || newName === name) return
    try {
      await command('projectHubs.configure', { hubId: id, name: newName })
      // The draft gives up the answer only once the command has succeeded. If the command throws,
      // control jumps to the `catch` before this line.
      draft.removeAnswer(newName)
    } catch (failure) {
      return reportFailure(t('Couldn’t rename project'), failure)
    }
    // Reached only after a successful rename, since the `catch` returns.
    haptics.success()
    onRenamed()
  }
  // Returns a handler rather than running the action, so the haptics and the action both wait for
  // the press.
  const withHaptics = (action: () => void) => () => {
    haptics.selection()
    action()
  }
  return {
    pin: {
      label: isPinned(id) ? t('Unpin project') : t('Pin project'),
      icon: isPinned(id) ? 'unpin' : 'pin',
      onPress: withHaptics(() => togglePinned(id)),
    },
    rename: { label: t('Rename'), icon: 'edit', onPress: () => void rename() },
    notifications: NOTIFICATION_MODES.map(([mode, label, icon]) => ({
      label: t(label),
      icon,
      selected: modeOf(id) === mode,
      onPress: withHaptics(() => setMode(id, mode)),
    })),
  }
}

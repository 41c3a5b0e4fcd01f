// What every menu of a hub offers: its pin, its name, and how much it may ask for attention.

import { useConnection } from '@/features/connection/useConnection'
import {
  type ProjectNotificationMode,
  usePinnedProjectIds,
  useProjectNotificationPrefs,
} from '@/features/projects/projectPreferences'
import { keptText } from '@/features/sessions/keptFields'
import { type TextKey, useT } from '@/i18n'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { promptText } from '@/ui/dialogs/promptState'
import { haptics } from '@/ui/haptics'
import type { IconName } from '@/ui/icons/Icon'
import type { ChoiceItem } from '@/ui/menus/choices'

/**
 * The menu shows the modes in this order. Each entry holds the mode to store, the key of its label
 * and its icon.
 */
const MODES: readonly (readonly [ProjectNotificationMode, TextKey, IconName])[] = [
  ['all', 'Notify: All messages', 'notifications'],
  ['needs-you', 'Notify: Needs me only', 'raisedHand'],
  ['muted', 'Notify: Muted', 'minus'],
]

interface HubMenu {
  pin: ChoiceItem
  rename: ChoiceItem
  notifications: ChoiceItem[]
}

/**
 * `name` fills the prompt and is what the answer is compared with. `onRenamed` runs only after the
 * computer has accepted a new name.
 */
export function useHubMenu({ id, name }: { id: string; name: string }, onRenamed: () => void): HubMenu {
  const t = useT()
  const { command } = useConnection()
  const { isPinned, togglePinned } = usePinnedProjectIds()
  const { modeOf, setMode } = useProjectNotificationPrefs()

  const rename = async () => {
    const words = keptText(`hub name:${id}`)
    const wanted = await promptText({
      title: t('Rename project'),
      initial: name,
      confirm: t('Save'),
      placeholder: t('Project name'),
      words,
    })
    // An empty answer or the same name ends here, without a command, haptics or a call of
    // `onRenamed`.
    if (!wanted || wanted === name) return
    try {
      await command('projectHubs.configure', { hubId: id, name: wanted })
      // Comes after the awaited command, so that a rejected rename skips it and the words aren't
      // taken from the kept text.
      words.takeAnswer(wanted)
    } catch (failure) {
      // Returning here keeps a failed rename from reaching the success haptics and `onRenamed`.
      return reportFailure(t('Couldn’t rename project'), failure)
    }
    haptics.success()
    onRenamed()
  }
  // Wraps the pin and notification actions. Renaming doesn't use it, because its haptics must wait
  // for the result of the command.
  const choosing = (act: () => void) => () => {
    haptics.selection()
    act()
  }
  return {
    pin: {
      label: isPinned(id) ? t('Unpin project') : t('Pin project'),
      icon: isPinned(id) ? 'unpin' : 'pin',
      onPress: choosing(() => togglePinned(id)),
    },
    rename: { label: t('Rename'), icon: 'edit', onPress: () => void rename() },
    notifications: MODES.map(([mode, label, icon]) => ({
      label: t(label),
      icon,
      selected: modeOf(id) === mode,
      onPress: choosing(() => setMode(id, mode)),
    })),
  }
}

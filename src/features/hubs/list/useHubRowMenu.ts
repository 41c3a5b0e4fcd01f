// Menu of a row in the hub list.
import { router } from 'expo-router'
import { useConnection } from '@/features/connection/useConnection'
import { useT } from '@/i18n'
import type { Hub } from '@/tarn/hubs/hubProjects'
import { ask, reportFailure, tell } from '@/ui/dialogs/dialogQueue'
import { promptText } from '@/ui/dialogs/textPromptState'
import { haptics } from '@/ui/haptics'
import type { ChoiceSection } from '@/ui/menus/menuSections'
import { isHubNameTyped, useDeleteHub } from '../useDeleteHub'
import { useHubMenuItems } from '../useHubMenuItems'

/**
 * Builds the menu in three sections: common actions, notifications, and the actions that archive
 * or delete. `onChanged` is called after a successful action so that the list can show the result.
 */
export function useHubRowMenu(hub: Hub, onChanged: () => Promise<void>): ChoiceSection[] {
  const t = useT()
  const { command } = useConnection()
  const deleteHub = useDeleteHub()
  const { id: hubId, name, archivedAt } = hub
  const { pin, rename, notifications } = useHubMenuItems(hub, onChanged)

  // Runs one request for the menu. A failure is reported under `errorTitle` and returns early,
  // which skips both the success haptic and `onChanged`.
  const run = async (errorTitle: string, action: () => Promise<unknown>) => {
    try {
      await action()
    } catch (failure) {
      return reportFailure(errorTitle, failure)
    }
    haptics.success()
    onChanged()
  }
  // Chooses the command from the hub as last rendered: with an `archivedAt` it unarchives, with
  // null it archives.
  const toggleArchive = () =>
    run(t('Action failed'), () =>
      command(archivedAt ? 'projectHubs.unarchive' : 'projectHubs.archive', { hubId }),
    )
  // Deleting takes two steps, a confirmation and then typing the name. No request is sent unless
  // both succeed.
  const remove = async () => {
    const isConfirmed = await ask({
      title: t('Delete project?'),
      message: t('Deleting “{name}” permanently removes this project coordinator.', { name }),
      confirm: t('Continue'),
      destructive: true,
    })
    if (!isConfirmed) return
    const typedName = await promptText({
      title: t('Type “{name}” to confirm', { name }),
      placeholder: name,
      confirm: t('Delete'),
    })
    // Null ends the process silently. An empty text is not null, so it continues to the name check
    // below.
    if (typedName === null) return
    // A mismatch shows a message and ends here. To try again, the user has to start from the menu.
    if (!isHubNameTyped(typedName, name))
      return tell(t('Name mismatch'), t('Type the exact project name to delete it.'))
    await run(t('Couldn’t delete project'), () => deleteHub(hub, onChanged))
  }

  return [
    [
      pin,
      rename,
      {
        label: t('Overview & settings'),
        icon: 'settings',
        onPress() {
          haptics.selection()
          router.push({ pathname: '/hubs/[hubId]', params: { hubId } })
        },
      },
    ],
    notifications,
    [
      {
        label: archivedAt ? t('Unarchive project') : t('Archive project'),
        icon: 'archive',
        onPress: () => void toggleArchive(),
      },
      { label: t('Delete project'), icon: 'trash', destructive: true, onPress: () => void remove() },
    ],
  ]
}

// Lets the user choose the projects in which a Tarnbot may act.
import { View } from 'react-native'
import { useOffline } from '@/features/connection/useConnectionLine'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import { useT } from '@/i18n'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { ProjectTile } from '@/ui/projects/ProjectTile'
import { SettingsCard, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { useTarnbot } from '../useTarnbot'
import { disabledWhileOfflineProps } from './disabledWhileOfflineProps'
import { MissingTarnbotPage } from './ProfilePlaceholders'

/**
 * Lists all projects of the workspace and marks those linked to the Tarnbot. A tap sends a change
 * for that one project through editTarnbot, and the marks are read from the Tarnbot's projectIds,
 * with no selection kept on this page. While offline, the list stays readable but is dimmed and
 * ignores touches, and the note below says why.
 */
export function TarnbotProjectsScreen() {
  const t = useT()
  const { tarnbotId = '' } = useRouteParams<{ tarnbotId?: string }>()
  const tarnbot = useTarnbot(tarnbotId)
  const { allProjects, editTarnbot } = useWorkspace()
  const offline = useOffline()
  // Placed after the hooks, which must run on every render. Below this line, toggle can rely on
  // the Tarnbot being present.
  if (!tarnbot) return <MissingTarnbotPage />
  const toggle = (projectId: string, isLinked: boolean) => {
    haptics.selection()
    // Sends only the difference, not the whole list: tapping a linked project removes it, tapping
    // another adds it.
    const change = isLinked ? { removeProject: projectId } : { addProject: projectId }
    // The edit isn't awaited, so a failure has to be caught here to reach the user.
    editTarnbot(tarnbot, change).catch(failure => reportFailure(t('Couldn’t save'), failure))
  }
  return (
    <SettingsPage>
      <View {...disabledWhileOfflineProps(offline)}>
        <SettingsCard>
          {allProjects.map(({ id, name, color }) => {
            // Read during rendering and passed to toggle, so a tap reverses the state the user
            // saw.
            const isLinked = tarnbot.projectIds.includes(id)
            return (
              <SettingsRow
                key={id}
                icon={<ProjectTile name={name} color={color} />}
                label={name}
                showChevron={false}
                selected={isLinked}
                onPress={() => toggle(id, isLinked)}
              />
            )
          })}
        </SettingsCard>
      </View>
      <SettingsNote>
        {offline
          ? t("Connect to your computer to change this Tarnbot's projects.")
          : t('Can act only in checked projects.')}
      </SettingsNote>
    </SettingsPage>
  )
}

// Lets the user hide projects and Tarnbots on this phone. They stay on the computer.
import type { ReactElement } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { useT } from '@/i18n'
import { NOTHING_HIDDEN, withProjectShown, withTarnbotShown } from '@/tarn/pairing/hiddenWorkspaceItems'
import { haptics } from '@/ui/haptics'
import { ProjectTile } from '@/ui/projects/ProjectTile'
import { SettingsCard, SettingsHeading, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { SettingsSwitchRow } from '@/ui/settings/SettingsSwitchRow'

/**
 * Draws a switch for each project and each Tarnbot in the catalog, which is on while the item's id
 * is absent from the matching list of hidden ids. A press goes through select, and the selection
 * that comes back from useConnection decides how the switches look. Without a stored selection,
 * NOTHING_HIDDEN applies, so that everything counts as shown.
 */
export function ProjectAndTarnbotVisibilityScreen() {
  const t = useT()
  const { catalog, selection, select } = useConnection()
  const currentSelection = selection ?? NOTHING_HIDDEN
  // Projects with a container are left out here. The empty state below looks at this filtered
  // list, so it also appears when the catalog holds nothing but such projects.
  const projects = catalog.projects.filter(({ container }) => !container)

  // Shared by both lists. The hidden ids and withItemShown must belong to the same kind of item,
  // or else a switch would read one list and change the other.
  const row = (
    { id, name }: { id: string; name: string },
    icon: ReactElement,
    hidden: readonly string[],
    withItemShown: typeof withProjectShown,
  ): ReactElement => (
    <SettingsSwitchRow
      key={id}
      icon={icon}
      label={name}
      value={!hidden.includes(id)}
      onChange={on => {
        haptics.selection()
        // The new selection is worked out from the one that select passes in, not from
        // currentSelection, which may be older than the press.
        void select(latest => withItemShown(latest, id, on))
      }}
    />
  )
  return (
    <SettingsPage>
      <SettingsHeading first>{t('Projects')}</SettingsHeading>
      {projects.length > 0 ? (
        <SettingsCard>
          {projects.map(project =>
            row(
              project,
              <ProjectTile name={project.name} color={project.color ?? ''} size={22} />,
              currentSelection.hiddenProjectIds,
              withProjectShown,
            ),
          )}
        </SettingsCard>
      ) : (
        <>
          <SettingsNote>{t('No projects yet')}</SettingsNote>
          <SettingsNote>{t('Projects are the folders that you open in Tarn on your computer.')}</SettingsNote>
        </>
      )}
      {catalog.tarnbots.length > 0 && (
        <>
          <SettingsHeading>Tarnbot</SettingsHeading>
          <SettingsCard>
            {catalog.tarnbots.map(tarnbot =>
              row(
                tarnbot,
                <TarnbotAvatar icon={tarnbot.mascot} color={tarnbot.color} size={26} />,
                currentSelection.hiddenTarnbotIds,
                withTarnbotShown,
              ),
            )}
          </SettingsCard>
        </>
      )}
    </SettingsPage>
  )
}

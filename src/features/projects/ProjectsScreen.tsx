// Lists the computer's projects. The user opens one, or picks the project for the next chat.
import { Stack, useRouter } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { useContext, useState } from 'react'
import { View } from 'react-native'
import { WhenListsSynced } from '@/features/connection/WhenListsSynced'
import { homeProject, NO_PROJECT_ID } from '@/features/sessions/chatProject'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { type TextKey, useT } from '@/i18n'
import { normalizeForSearch } from '@/i18n/normalizeForSearch'
import type { Project } from '@/tarn/adapter/workspaceCatalog'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { pickProject } from '@/ui/projects/newChatProject'
import { ProjectTile } from '@/ui/projects/ProjectTile'
import { SearchField } from '@/ui/search/SearchField'
import { androidBackHeader, tabPageHeaderOptions } from '@/ui/settings/androidBackHeader'
import { SettingsCard, SettingsNote } from '@/ui/settings/SettingsKit'
import {
  SETTINGS_PAGE_COLUMN_STYLE,
  SettingsPage,
  SettingsRow,
  type SettingsRowProps,
} from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { centeredSquareStyle, radii, space, themedStyles, useColors } from '@/ui/theme/theme'

/**
 * Texts for an empty list, each with an optional hint. `found`: no project matches the search. `shown`: all projects
 * are hidden on this phone. `there`: the computer has no projects.
 */
const EMPTY_TEXTS: Readonly<Record<'found' | 'shown' | 'there', readonly [none: TextKey, where?: TextKey]>> =
  {
    found: ['No projects match.'],
    shown: ['All projects are hidden on this phone.', 'Settings → Advanced → Shown on this phone'],
    there: ['No projects yet', 'Projects are the folders that you open in Tarn on your computer.'],
  }

/**
 * Serves two purposes, chosen by the route parameter `pick`. When browsing, a tap opens the
 * project's page. When picking, a tap sets the project for the next chat and leaves the screen.
 * The mode also decides the title, the header, the chevrons, the selection mark and whether "No
 * project" is offered.
 */
export function ProjectsScreen() {
  const t = useT()
  const router = useRouter()
  const { pick, current } = useRouteParams<{ pick?: string; current?: string }>()
  // Route parameters are strings, so only the exact text "1" turns on picking. A missing or
  // different value means browsing.
  const isPicking = pick === '1'
  const projects = useWorkspaceSelector(workspace => workspace.projects)
  // `projects` lacks those hidden on this phone. Looking at `allProjects` as well tells a list
  // that is entirely hidden from a computer without projects.
  const computerHasProjects = useWorkspaceSelector(workspace => workspace.allProjects.length > 0)
  // If no project is found for `current`, the "No project" row is the selected one.
  const currentProjectId = homeProject(projects, current)?.id ?? NO_PROJECT_ID
  // The context has no value outside a screen with a header, and then no space is reserved.
  const headerHeight = useContext(HeaderHeightContext) ?? 0
  const [search, setSearch] = useState('')
  // The search and the names go through the same normalization, otherwise they couldn't be
  // compared. Trimming makes a search of only spaces count as empty, and an empty filter matches
  // every name.
  const filter = normalizeForSearch(search.trim())
  const matchingProjects = projects.filter(({ name }) => normalizeForSearch(name).includes(filter))
  // If there are visible projects, only the search can have emptied the list. With none visible
  // but three on the computer, the text says that all are hidden. With none at all, it explains
  // what projects are. The choice is made at each render but used only when nothing matches.
  const [emptyText, emptyHint] =
    EMPTY_TEXTS[projects.length > 0 ? 'found' : computerHasProjects ? 'shown' : 'there']

  const title = t(isPicking ? 'Start the chat in…' : 'Projects')
  const openOrPickProject = (id: string) => {
    haptics.selection()
    // Pushing keeps this screen in the stack, so going back from the project returns to the list.
    if (!isPicking) {
      router.push({ pathname: '/projects/[projectId]', params: { projectId: id } })
      return
    }
    // Picking the project that is already current sets nothing, but still leaves the screen like
    // any other choice.
    if (id !== currentProjectId) pickProject(id)
    leaveScreen()
  }
  // "No project" has no name that a search could match, so it disappears as soon as the user types
  // a search.
  const showsNoProjectRow = isPicking && !filter
  return (
    <>
      <Stack.Screen
        options={{ title, ...(isPicking ? androidBackHeader(title) : tabPageHeaderOptions(title)) }}
      />
      <View style={[SETTINGS_PAGE_COLUMN_STYLE, { paddingTop: headerHeight + space.lg }]}>
        <SearchField value={search} onChangeText={setSearch} placeholder={t('Search projects')} />
      </View>
      <SettingsPage top={space.lg} searchText={search}>
        {(showsNoProjectRow || matchingProjects.length > 0) && (
          <SettingsCard>
            {showsNoProjectRow && (
              <SettingsRow
                icon={<NoProjectTile />}
                label={t('No project')}
                selected={currentProjectId === NO_PROJECT_ID}
                showChevron={false}
                onPress={() => openOrPickProject(NO_PROJECT_ID)}
              />
            )}
            {matchingProjects.map(project => (
              <ProjectRow
                key={project.id}
                project={project}
                onPress={() => openOrPickProject(project.id)}
                showChevron={!isPicking}
                selected={isPicking ? currentProjectId === project.id : undefined}
              />
            ))}
          </SettingsCard>
        )}
        {matchingProjects.length === 0 && (
          <WhenListsSynced>
            <AppText tone="muted" style={{ paddingTop: space.xl }}>
              {t(emptyText)}
            </AppText>
            {emptyHint && <SettingsNote>{t(emptyHint)}</SettingsNote>}
          </WhenListsSynced>
        )}
      </SettingsPage>
    </>
  )
}

/**
 * Only these props are left to the caller, because they depend on the mode. The icon, label and
 * value come from the project itself.
 */
interface ProjectRowProps extends Pick<SettingsRowProps, 'onPress' | 'showChevron' | 'selected'> {
  project: Project
}

function ProjectRow({ project, ...row }: ProjectRowProps) {
  const { name, color, branch, busy } = project
  return (
    <SettingsRow
      {...row}
      icon={<ProjectTile name={name} color={color} size={TILE_SIZE} active={busy} />}
      label={name}
      value={branch}
    />
  )
}

/**
 * Stands in for a project's tile and has the same size, so that the label of "No project" lines up
 * with the names below it.
 */
function NoProjectTile() {
  const { muted } = useColors()
  return (
    <View style={useStyles().noProject}>
      <Icon name="chat" size={14} color={muted} />
    </View>
  )
}

/**
 * Shared by both kinds of tile. The components above read it only when they render, after the
 * module has been evaluated.
 */
const TILE_SIZE = 24

const useStyles = themedStyles(colors => ({
  noProject: {
    ...centeredSquareStyle(TILE_SIZE),
    borderRadius: radii.row,
    backgroundColor: colors.fillSecondary,
  },
}))

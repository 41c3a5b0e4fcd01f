// The computer's projects: to look into one, or to choose where the next chat starts.
import { Stack, useRouter } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { useContext, useState } from 'react'
import { View } from 'react-native'
import { OnceTold } from '@/features/connection/OnceTold'
import { homeProject, NO_PROJECT_ID } from '@/features/sessions/chatPlace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { type TextKey, useT } from '@/i18n'
import { asSearched } from '@/i18n/asSearched'
import type { Project } from '@/tarn/adapter/records'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { ProjectTile } from '@/ui/projects/ProjectTile'
import { pickProject } from '@/ui/projects/projectPick'
import { SearchField } from '@/ui/search/SearchField'
import { androidBackHeader, tabHeader } from '@/ui/settings/androidBackHeader'
import { SettingsCard, SettingsNote } from '@/ui/settings/SettingsKit'
import { PAGE_COLUMN, SettingsPage, SettingsRow, type SettingsRowProps } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { radii, space, square, themedStyles, useColors } from '@/ui/theme/theme'

/** Why none is listed, and where there are some. */
const NONE: Readonly<Record<'found' | 'shown' | 'there', readonly [none: TextKey, where?: TextKey]>> = {
  found: ['No projects match.'],
  shown: ['All projects are hidden on this phone.', 'Settings → Advanced → Shown on this phone'],
  there: ['No projects yet', 'Projects are the folders that you open in Tarn on your computer.'],
}

export function ProjectsScreen() {
  const t = useT()
  const router = useRouter()
  const { pick, current } = useAddressParams<{ pick?: string; current?: string }>()
  const picking = pick === '1'
  const projects = useInWorkspace(workspace => workspace.projects)
  const hasAny = useInWorkspace(workspace => workspace.allProjects.length > 0)
  const chosen = homeProject(projects, current)?.id ?? NO_PROJECT_ID
  const headerHeight = useContext(HeaderHeightContext) ?? 0
  const [search, setSearch] = useState('')
  const filter = asSearched(search.trim())
  const listed = projects.filter(({ name }) => asSearched(name).includes(filter))
  const [none, where] = NONE[projects.length > 0 ? 'found' : hasAny ? 'shown' : 'there']

  const title = t(picking ? 'Start the chat in…' : 'Projects')
  const choose = (id: string) => {
    haptics.selection()
    if (!picking) {
      router.push({ pathname: '/projects/[projectId]', params: { projectId: id } })
      return
    }
    if (id !== chosen) pickProject(id)
    leaveScreen()
  }
  const offersNone = picking && !filter
  return (
    <>
      <Stack.Screen options={{ title, ...(picking ? androidBackHeader(title) : tabHeader(title)) }} />
      <View style={[PAGE_COLUMN, { paddingTop: headerHeight + space.lg }]}>
        <SearchField value={search} onChangeText={setSearch} placeholder={t('Search projects')} />
      </View>
      <SettingsPage top={space.lg}>
        {(offersNone || listed.length > 0) && (
          <SettingsCard>
            {offersNone && (
              <SettingsRow
                icon={<NoProjectTile />}
                label={t('No project')}
                chosen={chosen === NO_PROJECT_ID}
                showChevron={false}
                onPress={() => choose(NO_PROJECT_ID)}
              />
            )}
            {listed.map(project => (
              <ProjectRow
                key={project.id}
                project={project}
                onPress={() => choose(project.id)}
                showChevron={!picking}
                chosen={picking ? chosen === project.id : undefined}
              />
            ))}
          </SettingsCard>
        )}
        {listed.length === 0 && (
          <OnceTold>
            <AppText tone="muted" style={{ paddingTop: space.xl }}>
              {t(none)}
            </AppText>
            {where && <SettingsNote>{t(where)}</SettingsNote>}
          </OnceTold>
        )}
      </SettingsPage>
    </>
  )
}

interface ProjectRowProps extends Pick<SettingsRowProps, 'onPress' | 'showChevron' | 'chosen'> {
  project: Project
}

function ProjectRow({ project, ...row }: ProjectRowProps) {
  const { name, color, branch, busy } = project
  return (
    <SettingsRow
      {...row}
      icon={<ProjectTile name={name} color={color} size={TILE} active={busy} />}
      label={name}
      value={branch}
    />
  )
}

function NoProjectTile() {
  const { muted } = useColors()
  return (
    <View style={useStyles().noProject}>
      <Icon name="chat" size={14} color={muted} />
    </View>
  )
}

const TILE = 24

const useStyles = themedStyles(colors => ({
  noProject: { ...square(TILE), borderRadius: radii.row, backgroundColor: colors.fillSecondary },
}))

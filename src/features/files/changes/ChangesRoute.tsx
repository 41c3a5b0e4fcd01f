// The route "/changes": the uncommitted changes in a project, or in one of its worktrees.
import { Redirect, router, Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use } from 'react'
import { usePolledQuery } from '@/features/connection/usePolledQuery'
import { chatPlace } from '@/features/sessions/chatProject'
import { UnknownProjectRedirect } from '@/features/sessions/UnknownProjectRedirect'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { SheetLayout } from '@/features/shell/frame/sessionScreenLayout'
import { useT } from '@/i18n'
import type { Project } from '@/tarn/adapter/workspaceCatalog'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { CodeHeaderTitle, HeaderBlur, HeaderButton } from '@/ui/navigation/headerComponents'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { useColors } from '@/ui/theme/theme'
import { ChangesView } from './ChangesView'

/**
 * Resolves the project from the route parameters before anything is fetched, then shows its
 * uncommitted changes in a sheet. An id that matches no project ends in a redirect, and so does a
 * project with `container` set, so polling starts only for a project that passed both checks. The
 * screen runs one poll and shares its result between the header title and the list below.
 */
export function ChangesRoute() {
  const { projectId = '', worktreePath } = useRouteParams<Record<string, string>>()
  const projects = useWorkspaceSelector(workspace => workspace.routeProjects)
  const project = chatPlace(projects, projectId)
  if (!project) return <UnknownProjectRedirect redirectTo="/" />
  if (project.container) return <Redirect href="/" />
  return <ChangesScreen project={project} worktreePath={worktreePath} />
}

function ChangesScreen({ project, worktreePath }: { project: Project; worktreePath?: string }) {
  const t = useT()
  const { paper } = useColors()
  const headerHeight = use(HeaderHeightContext) ?? 0
  // The `worktreePath` key is left out when the path is missing or empty. The same object serves
  // as the query input and as the parameters of the file browser, so both point at the same
  // folder.
  const folder = { projectId: project.id, ...(worktreePath && { worktreePath }) }
  const changes = usePolledQuery('project.changes', folder)
  return (
    <SheetLayout top={headerHeight}>
      <Stack.Screen
        options={{
          headerTitleAlign: 'center',
          // Uses `||` rather than `??` so that an empty branch name also falls through, first to
          // the branch stored with the project and then to the project name.
          headerTitle: () => (
            <CodeHeaderTitle name={t('Changes')}>
              {changes.data?.branch || project.branch || project.name}
            </CodeHeaderTitle>
          ),
          headerLeft: () => <BackOrCloseButton onPress={leaveScreen} />,
          headerRight: () => (
            <HeaderButton
              icon="explorer"
              label={t('Browse files')}
              onPress={() => router.push({ pathname: '/files', params: folder })}
            />
          ),
        }}
      />
      <ChangesView folder={folder} changes={changes} />
      <HeaderBlur color={paper} />
    </SheetLayout>
  )
}

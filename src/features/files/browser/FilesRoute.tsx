// The route "/files": the files of a project, or of one of its worktrees.
import { Redirect, Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use } from 'react'
import { chatPlace } from '@/features/sessions/chatProject'
import { UnknownProjectRedirect } from '@/features/sessions/UnknownProjectRedirect'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { SheetLayout } from '@/features/shell/frame/sessionScreenLayout'
import { useT } from '@/i18n'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { CodeHeaderTitle, HeaderBlur } from '@/ui/navigation/headerComponents'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { useColors } from '@/ui/theme/theme'
import { FilesView } from './FilesView'

/**
 * Resolves the route's project, redirects if there is none to show, and otherwise mounts the file
 * browser under a native header.
 */
export function FilesRoute() {
  const t = useT()
  const { paper } = useColors()
  // The context has no value where no header provides one. The layout then starts at 0.
  const header = use(HeaderHeightContext) ?? 0
  // A missing projectId becomes an empty string, so the lookup below still gets a string. A
  // missing worktreePath stays undefined and means the project's own folder.
  const { projectId = '', worktreePath } = useRouteParams<Record<string, string>>()
  const projects = useWorkspaceSelector(workspace => workspace.routeProjects)
  const project = chatPlace(projects, projectId)
  if (!project) return <UnknownProjectRedirect redirectTo="/" />
  // This check reads the found project, so it has to follow the redirect above.
  if (project.container) return <Redirect href="/" />
  // The key of FilesView combines project and worktree. Changing either one mounts a new view, so
  // typed search text doesn't carry over to another folder.
  return (
    <SheetLayout top={header}>
      <Stack.Screen
        options={{
          headerTitleAlign: 'center',
          headerTitle: () => <CodeHeaderTitle name={t('Files')}>{project.name}</CodeHeaderTitle>,
          headerLeft: () => <BackOrCloseButton onPress={leaveScreen} />,
        }}
      />
      <FilesView
        key={`${project.id} ${worktreePath}`}
        projectId={project.id}
        {...(worktreePath && { worktreePath })}
      />
      <HeaderBlur color={paper} />
    </SheetLayout>
  )
}

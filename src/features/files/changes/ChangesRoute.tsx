// The address of what is changed in a project, or in a copy of it.
import { Redirect, router, Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use } from 'react'
import { useReading } from '@/features/connection/useReading'
import { chatPlace } from '@/features/sessions/chatPlace'
import { UnknownPlace } from '@/features/sessions/UnknownPlace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { SheetLayout } from '@/features/shell/frame/sessionLayout'
import { useT } from '@/i18n'
import type { Project } from '@/tarn/adapter/records'
import { CodeHeaderTitle, HeaderBlur, HeaderButton } from '@/ui/navigation/headerPieces'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { useColors } from '@/ui/theme/theme'
import { ChangesView } from './ChangesView'

export function ChangesRoute() {
  const { projectId = '', worktreePath } = useAddressParams<Record<string, string>>()
  const projects = useInWorkspace(workspace => workspace.routeProjects)
  const project = chatPlace(projects, projectId)
  if (!project) return <UnknownPlace instead="/" />
  if (project.container) return <Redirect href="/" />
  return <Changes project={project} worktreePath={worktreePath} />
}

function Changes({ project, worktreePath }: { project: Project; worktreePath?: string }) {
  const t = useT()
  const { paper } = useColors()
  const header = use(HeaderHeightContext) ?? 0
  const folder = { projectId: project.id, ...(worktreePath && { worktreePath }) }
  const changes = useReading('project.changes', folder)
  return (
    <SheetLayout top={header}>
      <Stack.Screen
        options={{
          headerTitleAlign: 'center',
          headerTitle: () => (
            <CodeHeaderTitle name={t('Changes')}>
              {changes.data?.branch || project.branch || project.name}
            </CodeHeaderTitle>
          ),
          headerLeft: () => <LeaveButton onPress={leaveScreen} />,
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

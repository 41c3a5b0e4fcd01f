// The address of a project's files, or of those in a copy of it.
import { Redirect, Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use } from 'react'
import { chatPlace } from '@/features/sessions/chatPlace'
import { UnknownPlace } from '@/features/sessions/UnknownPlace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { SheetLayout } from '@/features/shell/frame/sessionLayout'
import { useT } from '@/i18n'
import { CodeHeaderTitle, HeaderBlur } from '@/ui/navigation/headerPieces'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { useColors } from '@/ui/theme/theme'
import { FilesView } from './FilesView'

export function FilesRoute() {
  const t = useT()
  const { paper } = useColors()
  const header = use(HeaderHeightContext) ?? 0
  const { projectId = '', worktreePath } = useAddressParams<Record<string, string>>()
  const projects = useInWorkspace(workspace => workspace.routeProjects)
  const project = chatPlace(projects, projectId)
  if (!project) return <UnknownPlace instead="/" />
  if (project.container) return <Redirect href="/" />
  return (
    <SheetLayout top={header}>
      <Stack.Screen
        options={{
          headerTitleAlign: 'center',
          headerTitle: () => <CodeHeaderTitle name={t('Files')}>{project.name}</CodeHeaderTitle>,
          headerLeft: () => <LeaveButton onPress={leaveScreen} />,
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

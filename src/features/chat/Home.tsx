// The address of the chat home, which says where the next chat will work.
import { useLocalSearchParams, useNavigation, useRouter } from 'expo-router'
import { useEffect } from 'react'
import { homeProject, NO_PROJECT_ID } from '@/features/sessions/chatPlace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { onProjectPick } from '@/ui/projects/projectPick'
import type { RouteParams } from './navigate'
import { NewChatScreen } from './screen/NewChatScreen'

export function Home() {
  const router = useRouter()
  const navigation = useNavigation<{ setParams(params: RouteParams): void }>()
  const { projectId, copy, copyName } = useLocalSearchParams<Record<string, string>>()
  const projects = useInWorkspace(workspace => workspace.projects)
  const project = homeProject(projects, projectId)
  useEffect(
    () =>
      onProjectPick(id => {
        const picked = id === NO_PROJECT_ID ? undefined : id
        // The picker still lies on top, and the router would change its address instead of this one. A copy of one
        // project is none of another.
        navigation.setParams({ projectId: picked, copy: undefined, copyName: undefined })
      }),
    [navigation],
  )
  const pickProject = () => {
    const current = project && { current: project.id }
    router.push({ pathname: '/projects', params: { pick: '1', ...current } })
  }
  return (
    <NewChatScreen
      project={project}
      copy={project && copy}
      copyName={project && copyName}
      onPickProject={pickProject}
    />
  )
}

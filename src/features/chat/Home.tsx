// The address of the chat home, which says where the next chat will work.
import { useLocalSearchParams, useNavigation, useRouter } from 'expo-router'
import { useEffect } from 'react'
import { homeProject, NO_PROJECT_ID } from '@/features/sessions/chatPlace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { usePostFirstPaint } from '@/features/shell/stack/usePostFirstPaint'
import { onProjectPick } from '@/ui/projects/projectPick'
import type { RouteParams } from './navigate'
import { NewChatScreen } from './screen/NewChatScreen'

interface HomeProps {
  /** Brings what the screen of a chat needs, so that the first one opens at once. */
  loadChats: () => Promise<unknown>
}

export function Home({ loadChats }: HomeProps) {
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
  const painted = usePostFirstPaint()
  useEffect(() => {
    // Without it, the first chat tries again.
    if (painted) loadChats().catch(() => {})
  }, [painted, loadChats])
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

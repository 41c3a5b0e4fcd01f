// The address of the chat home, which says where the next chat will work.
import { useNavigation, useRouter } from 'expo-router'
import { useEffect } from 'react'
import { homeProject, NO_PROJECT_ID } from '@/features/sessions/chatPlace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { onProjectPick } from '@/ui/projects/projectPick'
import type { NewChatPlace } from './home/workspaceCues'
import { useProjectWorktrees } from './menu/useProjectWorktrees'
import type { RouteParams } from './navigate'
import { NewChatScreen } from './screen/NewChatScreen'

export function Home() {
  const router = useRouter()
  const navigation = useNavigation<{ setParams(params: RouteParams): void }>()
  const { projectId, copy: asked } = useAddressParams<Record<string, string>>()
  const projects = useInWorkspace(workspace => workspace.projects)
  const project = homeProject(projects, projectId)
  const copy = useCopy(project?.id ?? '', asked)
  useEffect(
    () =>
      onProjectPick(id => {
        const picked = id === NO_PROJECT_ID ? undefined : id
        // The picker still lies on top, and the router would change its address instead of this one. A copy of one
        // project is none of another.
        navigation.setParams({ projectId: picked, copy: undefined })
      }),
    [navigation],
  )
  const pickProject = () => {
    const current = project && { current: project.id }
    router.push({ pathname: '/projects', params: { pick: '1', ...current } })
  }
  return <NewChatScreen project={project} {...(project && copy)} onPickProject={pickProject} />
}

/**
 * An address may name any folder. It counts when the computer lists it as a copy of the project, under that name. Until
 * the list is there it stands under its path, and a message waits for the same list.
 */
function useCopy(projectId: string, asked = ''): Pick<NewChatPlace, 'copy' | 'copyName'> {
  const path = asked === 'new' ? '' : asked
  const { worktrees, complete } = useProjectWorktrees(projectId, path !== '' && projectId !== '')
  if (!path) return asked === 'new' ? { copy: 'new' } : {}
  const found = worktrees.find(worktree => worktree.path === path)
  if (found) return { copy: path, copyName: found.name }
  return complete ? {} : { copy: path }
}

// The address of the chat home, which remembers where the next chat will work.
import { useLocalSearchParams, useRouter } from 'expo-router'
import { useEffect } from 'react'
import { homeProject, NO_PROJECT_ID, noProject } from '@/features/sessions/chatPlace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { onProjectPick } from '@/ui/projects/projectPick'
import type { CopyChoice } from './screen/chatPlaces'
import { NewChatScreen } from './screen/NewChatScreen'

export function Home() {
  const router = useRouter()
  const { projectId, copy, copyName } = useLocalSearchParams<Record<string, string>>()
  const projects = useInWorkspace(workspace => workspace.projects)
  const project = homeProject(projects, projectId)
  const current = project && { current: project.id }
  useEffect(
    () =>
      onProjectPick(id =>
        router.setParams({
          projectId: id === NO_PROJECT_ID ? undefined : id,
          copy: undefined,
          copyName: undefined,
        }),
      ),
    [router],
  )
  return (
    <NewChatScreen
      project={project ?? noProject()}
      copy={copyChoice(project && copy, copyName)}
      onPickProject={() => router.push({ pathname: '/projects', params: { pick: '1', ...current } })}
    />
  )
}

function copyChoice(copy?: string, copyName = copy ?? ''): CopyChoice {
  if (!copy) return { mode: 'current' }
  return copy === 'new' ? { mode: 'new' } : { mode: 'existing', path: copy, name: copyName }
}

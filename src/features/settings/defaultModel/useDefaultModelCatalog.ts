// What new chats can start with: in the project that the page was opened for, else in the first one, else as at home.
import { useModelCatalog } from '@/features/models/catalog/useModelCatalog'
import { homeProject, NO_PROJECT_ID } from '@/features/sessions/chatPlace'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { useRouteParams } from '@/ui/navigation/useRouteParams'

export function useDefaultModelCatalog() {
  const { projectId } = useRouteParams<{ projectId?: string }>()
  /** Only this one's default is that of the chats that are meant. */
  const project = useWorkspaceSelector(({ projects }) => homeProject(projects, projectId))
  const first = useWorkspaceSelector(({ projects }) => projects[0])
  return { project, ...useModelCatalog((project ?? first)?.id ?? NO_PROJECT_ID) }
}

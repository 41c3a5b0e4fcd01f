// What new chats can start with: in the project that the page was opened for, else in the first one, else as at home.
import { useModelCatalog } from '@/features/models/catalog/useModelCatalog'
import { homeProject, NO_PROJECT_ID } from '@/features/sessions/chatPlace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { useAddressParams } from '@/ui/navigation/useAddressParams'

export function useProjectCatalog() {
  const { projectId } = useAddressParams<{ projectId?: string }>()
  /** Only this one's default is that of the chats that are meant. */
  const project = useInWorkspace(({ projects }) => homeProject(projects, projectId))
  const first = useInWorkspace(({ projects }) => projects[0])
  return { project, ...useModelCatalog((project ?? first)?.id ?? NO_PROJECT_ID) }
}

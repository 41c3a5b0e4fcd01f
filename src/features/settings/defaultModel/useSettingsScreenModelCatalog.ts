// Returns the models that new chats can use: those of the project for which the settings were opened, or else those of
// the first project.
import { useModelCatalog } from '@/features/models/catalog/useModelCatalog'
import { homeProject, NO_PROJECT_ID } from '@/features/sessions/chatProject'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { useRouteParams } from '@/ui/navigation/useRouteParams'

export function useSettingsScreenModelCatalog() {
  const { projectId } = useRouteParams<{ projectId?: string }>()
  /**
   * The project for which the settings were opened, if any. The first project is used only for its list of models,
   * because its default model applies only to its own chats.
   */
  const project = useWorkspaceSelector(({ projects }) => homeProject(projects, projectId))
  const firstProject = useWorkspaceSelector(({ projects }) => projects[0])
  return { project, ...useModelCatalog((project ?? firstProject)?.id ?? NO_PROJECT_ID) }
}

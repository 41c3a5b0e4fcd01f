// Route of a project page. The parameter is the project's id or its folder path.
import { UnknownProjectRedirect } from '@/features/sessions/UnknownProjectRedirect'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { projectForRoute } from '@/tarn/projects/projectForRoute'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { ProjectPage } from './ProjectPage'

export function ProjectRoute() {
  const { projectId } = useRouteParams<{ projectId: string }>()
  const projects = useWorkspaceSelector(workspace => workspace.projects)
  const project = projectForRoute(projects, projectId)
  return project ? <ProjectPage project={project} /> : <UnknownProjectRedirect redirectTo="/projects" />
}

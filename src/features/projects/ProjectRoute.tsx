// The page of one project, named by its id or by its folder.
import { UnknownPlace } from '@/features/sessions/UnknownPlace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { projectForRoute } from '@/tarn/projects/projectForRoute'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { ProjectPage } from './ProjectPage'

export function ProjectRoute() {
  const { projectId } = useAddressParams<{ projectId: string }>()
  const projects = useInWorkspace(workspace => workspace.projects)
  const project = projectForRoute(projects, projectId)
  return project ? <ProjectPage project={project} /> : <UnknownPlace instead="/projects" />
}

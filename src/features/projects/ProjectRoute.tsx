// The page of one project, named by its id or by its folder.
import { Redirect, useLocalSearchParams } from 'expo-router'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { projectForRoute } from '@/tarn/projects/projectForRoute'
import { ProjectPage } from './ProjectPage'

export function ProjectRoute() {
  const { projectId } = useLocalSearchParams<{ projectId: string }>()
  const projects = useInWorkspace(workspace => workspace.projects)
  const project = projectForRoute(projects, projectId)
  return project ? <ProjectPage project={project} /> : <Redirect href="/projects" />
}

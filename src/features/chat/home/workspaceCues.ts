// The labels under the greeting that say where a new chat will work: project, working copy and branch.
import type { t } from '@/i18n'
import type { Project } from '@/tarn/adapter/workspaceCatalog'

interface WorkspaceCues {
  projectName: string
  projectColor: string
  /** Name of the working copy. */
  modeLabel: string
  /** Only set for the project's own folder. */
  branchLabel?: string
}

export interface FolderForNewChat {
  project?: Project
  /** "new" for a copy that will be created, or the path of an existing copy. Undefined for the project's own folder. */
  copy?: string
  copyName?: string
}

type Translate = typeof t

export function homeWorkspaceCues(
  { project, copy, copyName }: FolderForNewChat,
  t: Translate,
): WorkspaceCues | null {
  const projectName = project?.name.trim()
  if (!project || project.container || !projectName) return null
  const cues = { projectName, projectColor: project.color }
  if (copy === 'new') return { ...cues, modeLabel: t('New copy') }
  // A copy has a branch of its own, which the phone doesn't know.
  if (copy) return { ...cues, modeLabel: copyName || copy }
  const branchLabel = project.branch.trim()
  return { ...cues, modeLabel: t('Local'), ...(branchLabel && { branchLabel }) }
}

export function homeGreetingHeadline(projectName: string | undefined, t: Translate): string {
  const name = projectName?.trim()
  return name ? t('What should we build in {name}?', { name }) : t('What should we build?')
}
